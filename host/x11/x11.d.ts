/** Types for the parts of the `x11` package that the host uses. */
declare module "x11" {
  export type Callback<T> = (error: Error | null, value: T) => boolean | undefined;

  /** The event's name determines which members are set. */
  export interface XEvent {
    type: number;
    name: string;
    seq: number;
    wid: number;
    wid1: number;
    parent: number;
    atom: number;
    state: number;
    detail: number;
    mode: number;
    time: number;
    keycode: number;
    buttons: number;
    x: number;
    y: number;
    rootx: number;
    rooty: number;
    width: number;
    height: number;
    overrideRedirect: boolean;
    requestor: number;
    selection: number;
    target: number;
    property: number;
    owner: number;
    rawData: Buffer;
  }

  export interface Property {
    type: number;
    data: Buffer;
    bytesAfter: number;
  }

  /** Every protocol request is a method. If it has a reply, the last argument is a callback. */
  export interface XClient {
    eventMask: Record<string, number>;
    on(name: "event", listener: (event: XEvent) => void): void;
    on(name: "error", listener: (error: Error & { longMessage?: string }) => void): void;
    on(name: "end", listener: () => void): void;
    AllocID(): number;
    ReleaseID(id: number): void;
    require(name: string, callback: Callback<unknown>): void;
    terminate(): void;
    // More than a hundred requests, each with its own arguments.
    // biome-ignore lint/suspicious/noExplicitAny: arguments differ from request to request
    [request: string]: any;
  }

  export interface Display {
    client: XClient;
    screen: { root: number; root_visual: number; root_depth: number }[];
    min_keycode: number;
    max_keycode: number;
  }

  const x11: {
    createClient(options: object, callback: (error: Error | null, display: Display) => void): void;
    eventMask: Record<string, number>;
  };
  export default x11;
}
