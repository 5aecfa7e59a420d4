/** Types for the parts of the package that its own declarations lack. */
import type { EventEmitter } from "node:events";
import type { Socket } from "node:net";

declare module "@homebridge/dbus-native" {
  export interface Call {
    destination: string;
    path: string;
    interface: string;
    member: string;
    signature?: string;
    body?: unknown[];
  }

  /** Methods have the signatures of their arguments and results, properties their own. */
  export interface InterfaceDescription {
    name: string;
    methods?: Record<string, [takes: string, gives: string]>;
    signals?: Record<string, string[]>;
    properties?: Record<string, string>;
  }

  export interface Bus {
    /** Unique name of this connection; set after the handshake. */
    name?: string;
    connection: EventEmitter & { stream: Socket; end(): void };
    /** Emits signals under the names that `mangle` builds. */
    signals: EventEmitter;
    mangle(path: string, interfaceName: string, member: string): string;
    invoke(
      call: Call,
      callback: (error: { name: string; message: string } | null, ...values: unknown[]) => void,
    ): void;
    exportInterface(object: object, path: string, description: InterfaceDescription): void;
    sendSignal(
      path: string,
      interfaceName: string,
      member: string,
      signature?: string,
      body?: unknown[],
    ): void;
  }

  export function createClient(options: { busAddress: string }): Bus;
}
