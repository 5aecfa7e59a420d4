/** The part of the package that the host uses and that its own types leave out. */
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

  /** Methods with the types of their arguments and answers, properties with theirs. */
  export interface InterfaceDescription {
    name: string;
    methods?: Record<string, [takes: string, gives: string]>;
    signals?: Record<string, string[]>;
    properties?: Record<string, string>;
  }

  export interface Bus {
    /** Given by the bus once it has answered the first greeting. */
    name?: string;
    connection: EventEmitter & { stream: Socket; end(): void };
    /** By path, interface and member, written as `mangle` does. */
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
