import { type HTMLAttributes, useState } from "react";
import Avatar from "@/components/avatar";
import Heading from "@/components/heading";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import type { Lang } from "@/core/lang";
import type { DisplaySource } from "@/platform/desktop/display-media";
import { classes } from "@/utils/html-helper";
import { moveBetween } from "@/views/common/row-keys";
import "./display-source-selector.css";

export interface DisplaySourceSelectorProps {
  sources: readonly DisplaySource[];
  /** Texts of the window that shows the dialog. It isn't always the main window. */
  Lang: Lang;
  /** Id of the initially selected source. */
  selected?: string | null;
  onSelectChange?: ((id: string) => unknown) | null;
  onDoubleClick?: ((id: string) => unknown) | null;
}

const KINDS = {
  screen: { icon: "monitor", label: "conference.displayType.screen", picture: "laptop" },
  window: { icon: "application", label: "conference.displayType.window", picture: "application" },
} as const;

const SCREEN = "Screen ";

/** Translates the names of screens, which the system returns in English. */
function nameOf({ type, name }: DisplaySource, texts: Lang): string {
  if (type !== "screen") return name;
  if (name === "Entire Screen") return texts.string("conference.entireScreen");
  if (!name.startsWith(SCREEN)) return name;
  return texts.string("conference.screenNamePrefix") + name.slice(SCREEN.length);
}

const moveBetweenSources = moveBetween(".item");

interface SourceItemProps extends HTMLAttributes<HTMLAnchorElement> {
  source: DisplaySource;
  name: string;
}

const SourceItem = ({ source, name, className, ...rest }: SourceItemProps) => (
  <a {...rest} className={classes("item", className)} {...pressable(rest)}>
    <span className="app-display-source-picture">
      {source.thumbnail ? (
        <img src={source.thumbnail} alt={name} draggable={false} />
      ) : (
        <Icon name={KINDS[source.type].picture} size={56} />
      )}
    </span>
    <span className="app-display-source-name">
      {source.appIcon && <Avatar image={source.appIcon} size={24} />}
      <span className="title" title={name}>
        {name}
      </span>
    </span>
  </a>
);

/** List of the screens and windows that can be shared. */
export default function DisplaySourceSelector({
  sources,
  Lang: texts,
  selected = null,
  onSelectChange,
  onDoubleClick,
}: DisplaySourceSelectorProps) {
  const [chosen, setChosen] = useState(selected);
  const choose = (id: string, tell: ((id: string) => unknown) | null | undefined): void => {
    setChosen(id);
    tell?.(id);
  };
  const reached = chosen ?? sources[0]?.id;
  return (
    <div role="radiogroup" className="app-display-sources" onKeyDown={moveBetweenSources}>
      {(["screen", "window"] as const).map((type) => {
        const shown = sources.filter((source) => source.type === type);
        if (shown.length === 0) return null;
        return (
          <section key={type}>
            <Heading type="div" icon={KINDS[type].icon} title={texts.string(KINDS[type].label)} />
            {shown.map((source) => (
              <SourceItem
                key={source.id}
                source={source}
                name={nameOf(source, texts)}
                role="radio"
                aria-checked={source.id === chosen}
                tabIndex={source.id === reached ? 0 : -1}
                className={classes({ active: source.id === chosen })}
                onClick={() => choose(source.id, onSelectChange)}
                onDoubleClick={() => choose(source.id, onDoubleClick)}
              />
            ))}
          </section>
        );
      })}
    </div>
  );
}
