import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DisplayLayer, displayGetRef, displayHide, displayShow } from "@/components/display";
import { executeCommandLine } from "@/core/commander";
import { events } from "@/core/events";
import { initUpdateView, onUpdateViewStyle, requestUpdateViewStyle } from ".";

initUpdateView();

const listener = vi.fn();
let subscription: symbol;
beforeEach(() => {
  listener.mockClear();
  subscription = onUpdateViewStyle("a", listener);
});
afterEach(() => events.off(subscription));

const json = (style: object) => encodeURIComponent(JSON.stringify(style));

test.each([
  [`a/${json({ height: 300 })}`, { height: "300px" }, undefined],
  [`a/${json({ width: "50%" })}/`, { width: "50%" }, undefined],
  [`a/?style=${json({ width: 5 })}`, { width: "5px" }, { style: '{"width":5}' }],
  ["a/null/?show=true", null, { show: "true" }],
])("the command line updateViewStyle/%s", async (rest, style, options) => {
  await executeCommandLine(`updateViewStyle/${rest}`);
  expect(listener.mock.calls).toEqual([[style, options]]);
});

test("an invalid style is ignored", () => {
  expect(() => executeCommandLine("updateViewStyle/a/%7B")).toThrow(SyntaxError);
  expect(listener).not.toHaveBeenCalled();
});

test("styles are applied to a layer as soon as it is visible, also after it was hidden", async () => {
  DisplayLayer.defaultProps.animation = "";
  const onShow = () => void requestUpdateViewStyle("layer", { width: 50 });
  const show = () => displayShow({ id: "layer", listenUpdateStyle: true, cache: true, onShow });
  const width = () => document.getElementById("layer")?.style.width;
  show();
  await expect.poll(width).toBe("50px");
  displayHide("layer");
  await expect.poll(() => displayGetRef("layer")?.stageName).toBe("init");
  await requestUpdateViewStyle("layer", { width: 70 });
  expect(width()).toBe("50px");
  show();
  await expect.poll(() => displayGetRef("layer")?.isShow).toBe(true);
  await requestUpdateViewStyle("layer", { width: 90 });
  await expect.poll(width).toBe("90px");
});
