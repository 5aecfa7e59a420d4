import { useEffect, useReducer, useRef, useState } from "react";
import Avatar from "@/components/avatar";
import Icon from "@/components/icon";
import { showToast } from "@/components/messager";
import SearchControl from "@/components/search-control";
import { events } from "@/core/events";
import { getThemeExts, onExtensionChange } from "@/exts/exts";
import type { Theme } from "@/exts/theme";
import { isCurrentTheme, searchThemes, setCurrentTheme, type ThemeGroup } from "@/exts/themes";
import { classes } from "@/utils/html-helper";
import skin from "@/utils/skin";
import EmptyNote from "@/views/common/empty-note";
import useLang from "@/views/common/use-lang";
import useIsShown from "@/views/exts/use-is-shown";
import "./themes.css";

interface ThemeCardProps {
  theme: Theme;
  onClick: () => void;
}

function ThemeCard({ theme, onClick }: ThemeCardProps) {
  const [lang] = useLang();
  const isCurrent = isCurrentTheme(theme.id);
  return (
    <button
      type="button"
      className={classes("app-themes-card", { active: isCurrent })}
      aria-pressed={isCurrent}
      style={skin.style(theme.color ?? theme.id, { textTint: false })}
      onClick={onClick}
    >
      <span className="text" title={theme.displayName}>
        {theme.displayName}
      </span>
      {isCurrent && (
        <small>
          <Icon name="check" /> {lang.string("ext.themes.current")}
        </small>
      )}
    </button>
  );
}

interface ThemePackageProps {
  group: Omit<ThemeGroup, "score">;
  choose: (theme: Theme) => void;
}

function ThemePackage({ group, choose }: ThemePackageProps) {
  const { icon, accentColor, displayName, author, authorName, themes } = group;
  return (
    <section>
      <h2>
        <Avatar className="-rounded" size={20} auto={icon} skin={accentColor} />
        <span className="text">{displayName}</span>
        {Boolean(author) && <small className="muted">@{authorName}</small>}
      </h2>
      <div className="app-themes-cards">
        {themes.map((theme, place) => (
          <ThemeCard key={`${theme.id} ${place}`} theme={theme} onClick={() => choose(theme)} />
        ))}
      </div>
    </section>
  );
}

/** Redraws a view when extensions with themes change, but only while somebody sees it. */
function useThemeChanges(isShown: boolean): () => void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!isShown) return;
    redraw();
    const id = onExtensionChange((extensions) => {
      if (extensions.some(({ isTheme }) => isTheme)) redraw();
    });
    return () => events.off(id);
  }, [isShown]);
  return redraw;
}

export interface AppThemesProps {
  className?: string;
}

/** The themes of all extensions, to choose one. */
export default function AppThemes({ className }: AppThemesProps) {
  const [lang] = useLang();
  const view = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState("");
  const redraw = useThemeChanges(useIsShown(view));
  const groups = search ? searchThemes(search) : getThemeExts().filter(({ disabled }) => !disabled);
  const count = groups.reduce((sum, { themes }) => sum + themes.length, 0);

  const choose = (theme: Theme) => {
    const error = setCurrentTheme(theme);
    if (error) showToast(lang.error(error), { type: "danger" });
    redraw();
  };
  return (
    <div ref={view} className={classes("app-themes", className)}>
      <header>
        <span>{lang.format("ext.themes.count.format", count)}</span>
        <SearchControl placeholder={lang.string("common.search")} onSearchChange={setSearch} />
      </header>
      {count > 0 ? (
        <div className="app-themes-packages scrollbar-hover">
          {groups.map((group) => (
            <ThemePackage key={group.name} group={group} choose={choose} />
          ))}
        </div>
      ) : (
        <EmptyNote />
      )}
    </div>
  );
}
