import { build } from "esbuild";
import { expect, test } from "vitest";

/** Entries and views that are used by the history window and other child windows. */
const VIEWS = [
  "@/entries/chathistory",
  "@/entries/gallery",
  "@/entries/mindmap",
  "@/entries/texteditor",
  "@/views/chats/chat-list-item",
  "@/views/chats/chat-title",
  "@/views/chats/message-list",
  "@/views/chats/message-view",
  "@/views/common/chat-name-span",
  "@/views/common/member-name-span",
  "@/views/common/use-user-config",
  "@/views/files/file-list-item",
];

/** Pure functions, constants, and modules that each window has its own instance of. */
const HARMLESS = [
  "chathistory-api/index",
  "commander/command-line",
  "commander/index",
  "conference/conference",
  "context-menu-independent/index",
  "context-menu/items",
  "events/index",
  "im/chat-message/kinds",
  "im/chat-message/project-notice",
  "im/chat-message/sort",
  "lang/dates",
  "lang/index",
  "lang/lang-context",
  "profile/member-status",
  "ui/browser-window",
  "ui/content-mark",
];

test("views that two windows share use the common object and import no store, database or socket", async () => {
  const { metafile } = await build({
    stdin: { contents: VIEWS.map((name) => `import "${name}";`).join(""), resolveDir: "app" },
    bundle: true,
    write: false,
    metafile: true,
    format: "esm",
    packages: "external",
    loader: { ".css": "empty" },
  });
  const allowed = new Set(HARMLESS.map((name) => `app/core/${name}.ts`));
  const isAllowed = (file: string): boolean => !file.startsWith("app/core/") || allowed.has(file);
  const forbidden = Object.entries(metafile.inputs).flatMap(([file, { imports }]) =>
    imports
      .filter(({ path }) => isAllowed(file) && !isAllowed(path))
      .map(({ path }) => `${file} imports ${path}`),
  );
  expect(forbidden).toEqual([]);
});
