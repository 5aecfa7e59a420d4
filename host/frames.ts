/**
 * Frames from other origins inside the application's pages: embedded pages, meetings, and the frames
 * inside them. Each has its own debugging session and is prepared before its first script runs.
 */
import { readFileSync } from "node:fs";
import type { EngineSession } from "./engine/connection";
import { type FrameReport, REPORT, WORLD } from "./frame/reports";
import type { WindowRequest } from "./page-contents";

export interface FrameOwner {
  readonly isEmbeddedPage: boolean;
  /** Sends further commands before the frame's first script runs. */
  prepareFrame(frame: EngineSession): void;
  handleFrameRemoved(frame: EngineSession): void;
  handleReport(report: FrameReport): void;
  handleWindowRequest(request: WindowRequest): void;
}

let script: string | null = null;

function readScript(): string {
  script ??= readFileSync(new URL("./host-frame.js", import.meta.url), "utf8");
  return script;
}

function prepare(frame: EngineSession, owner: FrameOwner): void {
  // A frame can be removed at any time; its commands then fail.
  const ignore = () => {};
  frame.on("Runtime.bindingCalled", ({ name, payload }) => {
    if (name === REPORT) owner.handleReport(JSON.parse(payload));
  });
  frame.on("Page.windowOpen", ({ url, windowName, windowFeatures }) => {
    // The browser lists the parts of a whole window unless the script has asked for a small one.
    const isTab = windowFeatures.includes("toolbar");
    owner.handleWindowRequest({
      url,
      frameName: windowName === "_blank" ? "" : windowName,
      features: isTab ? "" : windowFeatures.join(),
      disposition: isTab ? "foreground-tab" : "new-window",
    });
  });
  frame.send("Page.enable").catch(ignore);
  // Without it, calls of the binding aren't reported.
  frame.send("Runtime.enable").catch(ignore);
  frame.send("Runtime.addBinding", { name: REPORT, executionContextName: WORLD }).catch(ignore);
  frame
    .send("Page.addScriptToEvaluateOnNewDocument", {
      source: `var isEmbeddedPage = ${owner.isEmbeddedPage};${readScript()}`,
      worldName: WORLD,
      runImmediately: true,
    })
    .catch(ignore);
  owner.prepareFrame(frame);
  followFrames(frame, () => owner);
  frame.send("Runtime.runIfWaitingForDebugger").catch(ignore);
}

/** Prepares all present and future frames of a page or frame. */
export function followFrames(
  parent: EngineSession,
  findOwner: (frameId: string) => FrameOwner,
): void {
  const owners = new Map<string, FrameOwner>();
  parent.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    if (targetInfo.type === "worker") {
      // Workers wait for the debugger, too, even if it isn't interested in them.
      parent
        .child(sessionId)
        .send("Runtime.runIfWaitingForDebugger")
        .catch(() => {});
      return;
    }
    const owner = findOwner(targetInfo.targetId);
    owners.set(sessionId, owner);
    prepare(parent.child(sessionId), owner);
  });
  parent.on("Target.detachedFromTarget", ({ sessionId }) => {
    owners.get(sessionId)?.handleFrameRemoved(parent.child(sessionId));
    owners.delete(sessionId);
    parent.forgetChild(sessionId);
  });
  parent
    .send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "iframe" }, { type: "worker" }],
    })
    .catch(() => {});
}
