import { useCallback, useEffect, useState } from "react";
import { emojiToImage } from "@/components/emoji";
import type { Extension } from "@/exts/base-extension";
import { loadExtensionReadmeFile } from "@/exts/manager";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { toFileAddress } from "@/utils/url-helper";
import MarkdownText from "@/views/common/markdown-text";

/** Returns undefined while the file is being read, and null if there is none. */
export function useReadme(extension: Extension): string | null | undefined {
  const [readme, setReadme] = useState<string | null>();
  useEffect(() => {
    let isCurrent = true;
    setReadme(undefined);
    loadExtensionReadmeFile(extension)
      .catch(() => null)
      .then((text) => {
        if (isCurrent) setReadme(text || null);
      });
    return () => {
      isCurrent = false;
    };
  }, [extension]);
  return readme;
}

/** Has a scheme, or is one of the client's links. */
const WHOLE_ADDRESS = /^(?:[a-z][a-z+.-]*:|[!|@]|\/\/)/i;

/** Pictures are files of the package. Links to its other files lead nowhere, so only their text is kept. */
function resolveFiles(html: string, folder: string): string {
  const { body } = new DOMParser().parseFromString(sanitizeHTML(html), "text/html");
  const isFile = (address: string | null): address is string =>
    address !== null && !WHOLE_ADDRESS.test(address);
  for (const picture of body.querySelectorAll("img")) {
    const address = picture.getAttribute("src");
    if (isFile(address)) picture.src = new URL(address, `${toFileAddress(folder)}/`).href;
  }
  for (const link of body.querySelectorAll("a")) {
    if (isFile(link.getAttribute("href"))) link.replaceWith(...link.childNodes);
  }
  return body.innerHTML;
}

interface ReadmeProps {
  text: string;
  /** The package's folder. */
  folder: string;
}

export default function Readme({ text, folder }: ReadmeProps) {
  const prepare = useCallback((html: string) => emojiToImage(resolveFiles(html, folder)), [folder]);
  return <MarkdownText className="app-extension-readme" text={text} prepare={prepare} />;
}
