/** The frames that an embedded page, or a page of the application, holds. */
import type { EngineSession } from "@host/engine/connection";

export interface ListedFrame {
  readonly url: string;
  /** Also known for empty frames, which have the origin of the page that has created them. */
  readonly origin: string;
}

/** By the id of the frame. */
interface SessionFrames {
  readonly frames: Map<string, ListedFrame>;
  /** The ids of the frames around those inside the page. */
  readonly parents: Map<string, string>;
}

export class FrameList {
  /** Frames of other sites have sessions of their own. */
  readonly #sessions = new Map<EngineSession, SessionFrames>();

  get frames(): ListedFrame[] {
    return [...this.#sessions.values()].flatMap(({ frames }) => [...frames.values()]);
  }

  /** Returns the addresses in a frame and in those around it, or none if the frame isn't listed. */
  listAround(frameId: string): string[] {
    const sessions = [...this.#sessions.values()];
    const parent = sessions.find(({ parents }) => parents.has(frameId))?.parents.get(frameId);
    const around = parent === undefined ? [] : this.listAround(parent);
    const frame = sessions.find(({ frames }) => frames.has(frameId))?.frames.get(frameId);
    // A new frame has the origin of the page that has created it.
    const own = frame ? frame.origin || frame.url : around[0];
    return own === undefined ? [] : [own, ...around];
  }

  follow(session: EngineSession): void {
    const frames = new Map<string, ListedFrame>();
    const parents = new Map<string, string>();
    this.#sessions.set(session, { frames, parents });
    // The frames inside a page that is left aren't reported one by one.
    session.on("Runtime.executionContextsCleared", () => {
      frames.clear();
      parents.clear();
    });
    session.on("Page.frameAttached", ({ frameId, parentFrameId }) =>
      parents.set(frameId, parentFrameId),
    );
    session.on("Page.frameNavigated", ({ frame: { id, url, unreachableUrl } }) =>
      frames.set(id, { url: unreachableUrl ?? url, origin: "" }),
    );
    session.on("Runtime.executionContextCreated", ({ context: { origin, auxData } }) => {
      const url = frames.get(auxData.frameId)?.url ?? "";
      frames.set(auxData.frameId, { url, origin: origin === "://" ? "null" : origin });
    });
    session.on("Page.frameDetached", ({ frameId, reason }) => {
      frames.delete(frameId);
      // Otherwise the frame goes on in a session of its own.
      if (reason !== "swap") parents.delete(frameId);
    });
  }

  forget(session: EngineSession): void {
    this.#sessions.delete(session);
  }
}
