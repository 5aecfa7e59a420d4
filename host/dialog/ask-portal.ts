/** File dialogs of the desktop portal. */
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { app } from "@host/app";
import { openSessionBus, type Service } from "@host/bus/session-bus";
import { type FileAnswer, type FileQuestion, toPatterns } from "./file-question";

const portal: Service = {
  name: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
  interface: "org.freedesktop.portal.FileChooser",
};
const request = "org.freedesktop.portal.Request";
const pattern = 0;

type Option = [name: string, value: [signature: string, value: unknown]];

/** Paths are null-terminated bytes. */
const toBytes = (path: string) => Buffer.from(`${path}\0`);

function describeOptions(question: FileQuestion, token: string): Option[] {
  const { kind, isMultiple, accept, folder, name, filters } = question;
  const described = filters.map((filter) => [
    filter.name,
    toPatterns(filter).map((text) => [pattern, text]),
  ]);
  const options: (Option | false)[] = [
    ["handle_token", ["s", token]],
    ["modal", ["b", true]],
    accept !== "" && ["accept_label", ["s", accept]],
    isMultiple && ["multiple", ["b", true]],
    kind === "folder" && ["directory", ["b", true]],
    folder !== null && ["current_folder", ["ay", toBytes(folder)]],
    kind === "save" && name !== "" && ["current_name", ["s", name]],
    described.length > 0 && ["filters", ["a(sa(us))", described]],
  ];
  return options.filter((option) => option !== false);
}

function readUris(results: unknown): FileAnswer {
  const entries = new Map(results as [string, [unknown, [unknown]]][]);
  const uris = entries.get("uris")?.[1][0];
  return Array.isArray(uris) ? uris.map((uri) => fileURLToPath(String(uri))) : [];
}

let lastToken = 0;

/** Returns null when the desktop has no portal. */
export async function askPortal(
  question: FileQuestion,
  parent: number | null,
): Promise<FileAnswer | null> {
  const bus = await openSessionBus();
  if (!bus || !(await bus.offers(portal))) return null;
  const token = `tavrix${++lastToken}`;
  // The object path of the response is derived from the sender's name and the token.
  const sender = bus.bus.name?.slice(1).replaceAll(".", "_") ?? "";
  const path = join(portal.path, "request", sender, token);
  let finish: (answer: FileAnswer) => void = () => {};
  const answered = new Promise<FileAnswer>((resolve) => {
    finish = resolve;
  });
  const stop = await bus.onSignal({ path, interface: request }, "Response", (status, results) =>
    finish(status === 0 ? readUris(results) : []),
  );
  try {
    await bus.call(
      portal,
      question.kind === "save" ? "SaveFile" : "OpenFile",
      "ssa{sv}",
      parent === null ? "" : `x11:${parent.toString(16)}`,
      question.title || app.getName(),
      describeOptions(question, token),
    );
    return await answered;
  } catch {
    // The portal has no file chooser.
    return null;
  } finally {
    stop();
  }
}
