import { type Ref, useImperativeHandle, useState } from "react";
import Button from "@/components/button";
import FloatingPopover from "@/components/floating-popover";
import useLang from "@/views/common/use-lang";
import YesNoChoice, { WebLinkChoice } from "./yes-no-choice";
import "./conference-form.css";

export interface ConferenceSettings {
  /** Members of the chat who aren't invited can see the meeting, too. */
  readonly isPublic: boolean;
  /** The meeting can't be joined with a web link. */
  readonly isInner: boolean;
}

/** Additional settings for the meeting of a group. */
export default function ConferenceMoreSettings({ ref }: { ref?: Ref<ConferenceSettings> }) {
  const [lang] = useLang();
  const [isPublic, setPublic] = useState(true);
  const [isInner, setInner] = useState(false);
  useImperativeHandle(ref, () => ({ isPublic, isInner }), [isPublic, isInner]);
  const label = lang.string("common.more.settings");
  return (
    <FloatingPopover
      referenceClassName="app-conference-more"
      floatingClassName="app-conference-settings"
      referenceNode={<Button icon="cog-outline" label={label} />}
      floatingNode={
        <>
          <header>
            <strong>{label}</strong>
            <Button
              className="btn-icon small"
              icon="close"
              data-action="close"
              aria-label={lang.string("common.close")}
            />
          </header>
          <YesNoChoice
            label={lang.string("conference.settings.private")}
            isYes={isPublic}
            onChange={setPublic}
          />
          <WebLinkChoice isInner={isInner} onChange={setInner} />
        </>
      }
    />
  );
}
