/** Assigns each new page of the browser to a window, and closes pages that no window expects. */
import { once } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import { app } from "./app";
import { BrowserWindow, type BrowserWindowOptions } from "./browser-window";
import { engine, type NewPage } from "./engine/engine";
import { expectedPages } from "./expected-pages";
import { followDownloads } from "./guests/downloads";
import { hostCalls, type MessageEvent } from "./ipc-main";
import type { WindowRequest } from "./page-contents";
import { followRequests } from "./request-headers";
import type { WebContents } from "./web-contents";

interface AllowedChild {
  opener: WebContents;
  request: WindowRequest;
  options: BrowserWindowOptions;
}
const allowedChildren: AllowedChild[] = [];

const PATIENCE = 500;

hostCalls.on("host:open-window", (event: MessageEvent, request: WindowRequest) => {
  const { sender } = event;
  const answer = sender.requestWindow(request);
  if (answer.action === "allow")
    allowedChildren.push({
      opener: sender,
      request,
      options: answer.overrideBrowserWindowOptions ?? {},
    });
  event.returnValue = answer.action === "allow";
});

async function closeStranger({ target, session }: NewPage) {
  // The frame that has opened the page may share its process, and would go on waiting with it.
  await session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  await engine.browser.send("Target.closeTarget", { targetId: target.targetId });
}

engine.setHandlers({
  onStart: (browser) => {
    followRequests(browser);
    followDownloads(browser);
  },
  onPage: (page) => {
    const { target } = page;
    const child = allowedChildren.findIndex(({ opener }) => opener.targetId === target.openerId);
    if (child >= 0) {
      for (const allowed of allowedChildren.splice(child, 1)) openChild(allowed, page);
      return;
    }
    if (expectedPages.deliver(page)) return;
    console.warn(">> Closed a browser window that isn't ours.");
    closeStranger(page).catch(() => {});
  },
  onLost: (message) => {
    const reason = process.env.DISPLAY ? message : "There is no display: DISPLAY isn't set.";
    console.error(`Tavrix can't show its windows any more. ${reason}`);
    app.exit(1);
  },
});

function openChild({ opener, request, options }: AllowedChild, page: NewPage) {
  const window = new BrowserWindow(options);
  // Pictures and frames in the page can take for ever.
  const drawn = once(window.webContents, "dom-ready").then(() =>
    Promise.race([once(window, "ready-to-show"), sleep(PATIENCE)]),
  );
  window.attach(page, request.url, drawn).catch((error) => console.error("A child window:", error));
  opener.emit("did-create-window", window, {
    ...request,
    options,
    referrer: { url: "", policy: "default" },
  });
}
