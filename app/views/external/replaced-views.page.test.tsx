import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import ".";
import { draw, stage } from "@tests/stage";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import replaceable, { ReplaceableViews } from "@/components/replaceable";
import { createUser, emitUserLoginEvent, setCurrentUser } from "@/core/profile";
import { Member } from "@/core/profile/member";
import { triggerUIReady } from "@/core/ui";
import { createExtension } from "@/exts/extension";
import { saveInstalledExtension } from "@/exts/extensions-db";
import { getExt } from "@/exts/exts";
import { setExtensionDisabled } from "@/exts/manager";
import { loadExtensionsModules } from "@/exts/runtime";
import { files } from "@/platform/testing/bridge";
import StatusDot from "@/views/common/status-dot";

interface NoteProps {
  author: Member;
  onSave: (author: Member) => unknown;
}

function OwnNote({ author, onSave }: NoteProps) {
  const [text, setText] = useState("");
  return (
    <label>
      <input placeholder="Note" value={text} onChange={(event) => setText(event.target.value)} />
      <button type="button" onClick={() => onSave(author)}>
        Save “{text}”
      </button>
    </label>
  );
}

const Note = replaceable("views/test/Note", OwnNote);

const CODE = `
  const { createElement: draw } = require("react");
  const { StatusDot } = require("views/common");
  exports.replaceViews = {
    "views/test/Note": ({ OriginalView, ...props }) =>
      draw("section", null,
        draw("b", null, "By " + props.author.realname + (props.author.gid ? " (record)" : "")),
        draw(OriginalView, props),
        draw("button", { onClick: () => props.onSave(props.author) }, "Save for all")),
    "views/common/StatusDot": ({ OriginalView, ...props }) => {
      if (props.status === "busy") throw new Error("No colour for busy");
      return draw("i", null, draw(OriginalView, props), draw(StatusDot, props));
    },
  };`;

async function install(name: string, code: string, more: object = {}) {
  files.set(`/${name}.js`, new TextEncoder().encode(code));
  const manifest = { name, version: "1", type: "plugin", main: `${name}.js`, ...more };
  const extension = createExtension({ ...manifest, usesPermissions: "@L6" }, { localPath: "/" });
  return saveInstalledExtension(extension);
}

test("views that are shown change over with a package, but not while somebody fills in a field", async () => {
  for (const method of ["log", "error"] as const) vi.spyOn(console, method).mockReturnValue();
  const extension = await install("team", CODE);
  const hot = await install("hot", 'exports.replaceViews = { "views/test/Note": () => "hot" }', {
    hot: true,
  });
  const stop = await loadExtensionsModules();
  triggerUIReady();

  const author = new Member({ id: 2, gid: "tom", account: "tom", realname: "Tom" });
  const save = vi.fn();
  draw(
    <ReplaceableViews>
      <Note author={author} onSave={save} />
      <StatusDot status="online" />
      <StatusDot status="busy" />
    </ReplaceableViews>,
  );
  const field = page.getByPlaceholder("Note");
  await field.fill("Call ");
  const user = setCurrentUser(createUser({ server: "https://a.b", account: "mia" }));
  user.permissions = ["@L6"];
  user.status = "online";
  emitUserLoginEvent("login", user, null, false);

  await expect.poll(() => extension.isModuleLoaded).toBe(true);
  await userEvent.keyboard("Jonas back at nine");
  await expect.element(field).toHaveValue("Call Jonas back at nine");
  await userEvent.tab();
  await expect.element(page.getByText("By Tom", { exact: true })).toBeVisible();
  await field.fill("Call at nine");
  await page.getByRole("button", { name: "Save “Call at nine”" }).click();
  await page.getByRole("button", { name: "Save for all" }).click();
  expect(save.mock.calls).toEqual([[author], [author]]);
  expect(stage.querySelectorAll("i > .status-dot")).toHaveLength(2);
  // The view that has failed is the client's own.
  expect(stage.querySelectorAll(".status-busy")).toHaveLength(1);
  expect(extension.getError('replaceViews["views/common/StatusDot"]')).toContain("No colour");
  expect(hot.hasError).toBe(true);

  setExtensionDisabled(extension);
  await expect.element(page.getByText("By Tom", { exact: true })).not.toBeInTheDocument();
  expect(getExt("team")?.disabled).toBe(true);
  stop();
});
