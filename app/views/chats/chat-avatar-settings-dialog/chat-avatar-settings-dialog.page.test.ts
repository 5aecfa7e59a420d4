/*
 * Exercises the dialog for a group's avatar, from typing or choosing a file to the `chatSetAvatar`
 * request. Before each test an account is entered, the socket's `sendAndListen` is replaced by a
 * recorder, and the dialog is opened for a public group. One test covers text with emoji, the
 * other the path of a picture through file check, cropper, upload and request. The second also
 * replaces `fetch` for the backend's address, so that a failed upload can be followed by a
 * successful one.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import type { LangKey } from "@/lang/zh-cn";
import { setDebugLogLevel } from "@/utils/debug";
import { showChatAvatarSettingsDialog } from ".";

setDebugLogLevel(0);

/**
 * The expected upload address contains fields of this account.
 */
let user: User;
let sent: unknown[];

beforeEach(async () => {
  await initLang();
  user = await enter();
  sent = [];
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    if (method === "chatSetAvatar") sent.push(params);
    return true as never;
  });
  // Being public decides the color in the first test: #37C3A4 is where such a group starts.
  list({ gid: "g", public: true });
  showChatAvatarSettingsDialog(getChat("g"));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const dialogs = page.getByRole("dialog");
/**
 * The cropper opens on top of the settings and both have a confirm button, so the search is
 * limited to the last dialog.
 */
const press = (key: LangKey) =>
  dialogs
    .last()
    .getByRole("button", { name: lang.string(key) })
    .click();
const closed = () => expect.poll(() => dialogs.elements()).toEqual([]);

test("a text avatar can contain an emoji; the warning counts visible characters", async () => {
  const warning = dialogs.getByText("文字较多");
  const field = dialogs.getByRole("textbox");
  await expect.element(field).toHaveValue("群");
  // The shortname form, "周会 :rocket:", has 11 characters and would already exceed the limit of 8.
  // No warning may appear here, because the visible text is what counts.
  await userEvent.fill(field, "周会 🚀");
  await expect.element(field).toHaveValue("周会 🚀");
  await expect.element(warning).not.toBeInTheDocument();
  await userEvent.fill(field, "周会 🚀🚀");
  await expect.element(warning).toBeVisible();
  await press("common.confirm");
  await closed();
  // The field shows the emoji themselves, while the request contains their shortnames. The long
  // text is accepted despite the warning.
  const data = { bgColor: "#37C3A4", customText: "周会 :rocket::rocket:" };
  expect(sent).toEqual([["g", { type: "text", data }]]);
});

test("a picture is uploaded, with another attempt after a failure; other files are rejected", async () => {
  user.requestType = "PATH_INFO";
  user.backendURL = "https://a.b/";
  const uploads: unknown[] = [];
  const original = window.fetch;
  vi.spyOn(window, "fetch").mockImplementation(async (address, options) => {
    // Other requests still reach the real `fetch`, because the page may need them.
    if (!String(address).startsWith(user.backendURL ?? "")) return original(address, options);
    const { credentials, headers, body } = options ?? {};
    const file = body instanceof FormData && body.get("imgFile");
    uploads.push([address, credentials, headers, file instanceof File && file.type]);
    // The first upload fails with status 500, and later ones return the ID that the avatar request
    // must contain.
    return uploads.length === 1 ? new Response("", { status: 500 }) : Response.json({ id: 7 });
  });
  // A real encoded picture is needed here, because the file is decoded before it is cropped.
  const canvas = new OffscreenCanvas(30, 20);
  canvas.getContext("2d")?.fillRect(0, 0, 30, 20);
  const picture = new File([await canvas.convertToBlob()], "a.png", { type: "image/png" });

  // The first field is the radio button for pictures, the last one is the file input.
  const fields = dialogs.getByLabelText(
    lang.string("chat.group.settings.groupAvatar.uploadAvatar"),
  );
  await fields.click();
  const choose = (file: File) => userEvent.upload(fields.last(), file);
  // Both the name and the MIME type claim a picture, so only decoding the content can reveal that
  // it is text.
  await choose(new File(["text"], "b.png", { type: "image/png" }));
  await expect.element(page.getByText(lang.error("CANNOT_HANDLE_IMAGE"))).toBeVisible();
  await choose(picture);
  await expect.element(dialogs.getByRole("slider")).toBeEnabled();
  await press("common.confirm");
  // The first confirmation closes the cropper and leaves the settings open; the second one starts
  // the upload.
  await expect.poll(() => dialogs.elements()).toHaveLength(1);
  await press("common.confirm");
  await expect.element(page.getByText(lang.error("HTTP_STATUS_500"))).toBeVisible();
  // A failed upload must not change the avatar.
  expect(sent).toEqual([]);
  // The cropped picture is still held by the dialog, so the next attempt needs no new choice of a
  // file.
  await press("common.confirm");
  await closed();
  const address = `https://a.b/im-authorize-${user.account}-${user.authKeyForServer}-desktop-file_uploadChatAvatar.html.html`;
  const upload = [address, "include", { "X-Requested-With": "XMLHttpRequest" }, "image/png"];
  expect(uploads).toEqual([upload, upload]);
  expect(sent).toEqual([["g", { type: "image", data: { imgId: 7 } }]]);
});
