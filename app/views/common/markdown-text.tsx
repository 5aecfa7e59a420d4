import { type HTMLAttributes, memo, useLayoutEffect, useRef } from "react";
import { showPicturesIn } from "@/components/guarded-picture";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { classes } from "@/utils/html-helper";
import { parse } from "@/utils/markdown";
import { sanitizeHTML } from "@/utils/sanitize-html";

export interface MarkdownTextProps extends HTMLAttributes<HTMLDivElement> {
  text: string;
}

/** Renders untrusted Markdown that isn't part of a message. */
function MarkdownText({ text, className, ...rest }: MarkdownTextProps) {
  const element = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (element.current ? showPicturesIn(element.current) : undefined), [text]);
  return (
    <div
      {...rest}
      ref={element}
      {...CONTENT_MARK}
      className={classes("markdown-content user-selectable", className)}
      dangerouslySetInnerHTML={{ __html: sanitizeHTML(parse(text)) }}
    />
  );
}

export default memo(MarkdownText);
