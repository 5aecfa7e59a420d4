import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import Display from "@/components/display";
import { showModal } from "@/components/modal";
import { fillChathistoryAPI } from "@/core/chathistory-api";
import { executeCommandLine } from "@/core/commander";
import WebviewFrame from "@/views/common/webview-frame";
import WebView from ".";
import PageAlert from "./page-alert";

fillChathistoryAPI({ getCurrentUser: () => null } as never);

const webview = () => stage.querySelector("webview") as HTMLElement;
const isShown = () => webview().checkVisibility({ visibilityProperty: true });
const update = (rest: string) => executeCommandLine(`updateViewStyle/${webview().id}/${rest}`);

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());

test.each([
  ["immediately", true, true],
  ["domReady", false, true],
  ["asked", false, false],
])("a view that shows %s", async (showCondition, atFirst, whenReady) => {
  draw(<WebView src="https://a.example/" showCondition={showCondition} />);
  expect(isShown()).toBe(atFirst);
  Object.assign(webview(), { executeJavaScript: async () => null });
  webview().dispatchEvent(new Event("dom-ready"));
  await expect.poll(isShown).toBe(whenReady);
  await update("null/?show=true");
  await expect.poll(isShown).toBe(true);
  await update("null/?show=false");
  await expect.poll(isShown).toBe(false);
});

test("a view that is never shown by its page appears after a time limit, in its initial size", async () => {
  const style = { width: 50, height: 60 };
  draw(
    <WebView src="https://a.example/" showCondition="asked" maxLoadingTime={50} style={style} />,
  );
  await update(encodeURIComponent('{"height":200}'));
  await expect.poll(isShown).toBe(true);
  const { width, height } = webview().parentElement?.style ?? {};
  expect([width, height]).toEqual(["50px", "200px"]);
});

test("the reason of a failure disappears when the page is loaded after all", async () => {
  draw(<WebView src="https://a.example/" />);
  const members = { isMainFrame: true, errorCode: -324, errorDescription: "ERR_EMPTY_RESPONSE" };
  webview().dispatchEvent(Object.assign(new Event("did-fail-load"), members, { validatedURL: "" }));
  await expect.poll(isShown).toBe(false);
  for (const name of ["did-navigate", "did-finish-load"]) webview().dispatchEvent(new Event(name));
  await expect.poll(isShown).toBe(true);
});

test("Escape closes a message of the page, but not the dialog around the page", async () => {
  const close = vi.fn();
  showModal({ id: "around", content: <PageAlert text="Saved" close={close} /> });
  const findDialog = () => document.querySelector("#around.in");
  await expect.poll(findDialog).not.toBeNull();
  (page.getByRole("alertdialog").getByRole("button").element() as HTMLElement).focus();
  await userEvent.keyboard("{Escape}");
  expect(close).toHaveBeenCalledOnce();
  expect(findDialog()).not.toBeNull();
  Display.remove("around");
});

test("options from links and extensions never give a page access to the system", () => {
  const options = { nodeintegration: true, className: "own" };
  draw(<WebviewFrame src="https://a.example/" options={options} />);
  expect(webview().hasAttribute("nodeintegration")).toBe(false);
  expect(stage.querySelector(".own")).not.toBeNull();
});

test("the address can come from a function, which receives the frame", async () => {
  const findAddress = async (frame: HTMLElement) => `https://a.example/${frame.className}`;
  draw(<WebviewFrame src={findAddress} />);
  await expect
    .poll(() => stage.querySelector("webview")?.getAttribute("src"))
    .toBe("https://a.example/webview-frame");
});
