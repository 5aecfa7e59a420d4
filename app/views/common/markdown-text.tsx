import { type HTMLAttributes, memo, useLayoutEffect, useRef } from "react";
import { showPicturesIn } from "@/components/guarded-picture";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes } from "@/utils/html-helper";
import { parse } from "@/utils/markdown";
import { sanitizeHTML } from "@/utils/sanitize-html";
import useLang from "./use-lang";

export interface MarkdownTextProps extends HTMLAttributes<HTMLDivElement> {
  text: string;
  /** Changes the HTML before it is sanitised. */
  prepare?: (html: string) => string;
}

/** Renders untrusted Markdown that isn't part of a message. */
function MarkdownText({ text, prepare, className, ...rest }: MarkdownTextProps) {
  // The hint of the copy buttons is translated.
  useLang();
  const html = prepare ? prepare(parse(text)) : parse(text);
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (element.current ? showPicturesIn(element.current) : undefined), [html]);
  return (
    <div
      {...rest}
      ref={element}
      {...CONTENT_MARK}
      className={classes("markdown-content user-selectable", className)}
      dangerouslySetInnerHTML={{ __html: sanitizeHTML(html) }}
    />
  );
}

export default memo(MarkdownText);
