import { useEffect, useRef } from "react";
import Button from "@/components/button";
import useLang from "@/views/common/use-lang";

export interface PageAlertProps {
  text: string;
  close: () => void;
}

/** Shows a message of an embedded page, over that page only. */
export default function PageAlert({ text, close }: PageAlertProps) {
  const [lang] = useLang();
  const button = useRef<HTMLElement>(null);
  useEffect(() => {
    // Takes the focus only from the page itself, not from a field where somebody is typing.
    const view = button.current?.closest(".webview-holder");
    const active = document.activeElement;
    if (!view || !(view.contains(active) || active?.contains(view))) return undefined;
    button.current?.focus();
    return () => {
      if (active instanceof HTMLElement) active.focus();
    };
  }, []);
  return (
    <div className="webview-alert">
      <div
        role="alertdialog"
        aria-label={text}
        className="webview-alert-box layer"
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault(); // A dialog around the page stays open.
          close();
        }}
      >
        <p className="user-selectable">{text}</p>
        <Button
          ref={button}
          className="primary"
          label={lang.string("common.confirm")}
          onClick={close}
        />
      </div>
    </div>
  );
}
