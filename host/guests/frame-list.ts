/** The frames that an embedded page holds. */
import type { EngineSession } from "@host/engine/connection";

export interface ListedFrame {
  readonly url: string;
  /** Also known for empty frames, which have the origin of the page that has created them. */
  readonly origin: string;
}

export class FrameList {
  /** By the id of the frame. Frames of other sites have sessions of their own. */
  readonly #sessions = new Map<EngineSession, Map<string, ListedFrame>>();

  get frames(): ListedFrame[] {
    return [...this.#sessions.values()].flatMap((frames) => [...frames.values()]);
  }

  follow(session: EngineSession): void {
    const frames = new Map<string, ListedFrame>();
    this.#sessions.set(session, frames);
    // The frames inside a page that is left aren't reported one by one.
    session.on("Runtime.executionContextsCleared", () => frames.clear());
    session.on("Page.frameNavigated", ({ frame: { id, url } }) =>
      frames.set(id, { url, origin: "" }),
    );
    session.on("Runtime.executionContextCreated", ({ context: { origin, auxData } }) => {
      const url = frames.get(auxData.frameId)?.url ?? "";
      frames.set(auxData.frameId, { url, origin: origin === "://" ? "null" : origin });
    });
    session.on("Page.frameDetached", ({ frameId }) => frames.delete(frameId));
  }

  forget(session: EngineSession): void {
    this.#sessions.delete(session);
  }
}
