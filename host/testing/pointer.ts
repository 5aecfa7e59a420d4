/**
 * A real pointer. Unlike clicks by the debugging protocol, its clicks don't reach what lies under a
 * drag region.
 */
import { execFileSync } from "node:child_process";
import { openConnection } from "@host/x11/connection";
import type { Locator } from "playwright-core";
import { waitUntil } from "./application";

const inputOnly = 2;

export interface Pointer {
  /** Runs commands of xdotool. */
  use(...steps: (string | number)[]): string;
  /** Moves there and waits until a press would reach the page, or a grip that moves its window. */
  pointAt(place: readonly [x: number, y: number], target: "page" | "grip"): Promise<void>;
  close(): void;
}

/** The centre of an element on the display, for a window without a frame. */
export async function placeOnScreen(target: Locator): Promise<[x: number, y: number]> {
  await target.waitFor();
  return target.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    return [Math.round(screenX + x + width / 2), Math.round(screenY + y + height / 2)];
  });
}

export async function openPointer(display: string): Promise<Pointer> {
  const { client, root, ask } = await openConnection(display);
  const use = (...steps: (string | number)[]) =>
    execFileSync("xdotool", steps.map(String), {
      env: { ...process.env, DISPLAY: display },
      encoding: "utf8",
    });

  /** Covers of windows that have a dialog count, too. */
  async function isOnGrip(): Promise<boolean> {
    let window = root;
    for (let child = root; child !== 0; ) {
      window = child;
      ({ child } = await ask<{ child: number }>("QueryPointer", window));
    }
    return (await ask<{ klass: number }>("GetWindowAttributes", window)).klass === inputOnly;
  }

  return {
    use,
    pointAt: async ([x, y], target) => {
      use("mousemove", x, y);
      await waitUntil(`the ${target}`, async () => (await isOnGrip()) === (target === "grip"));
    },
    close: () => client.terminate(),
  };
}
