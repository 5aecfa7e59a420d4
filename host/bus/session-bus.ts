/**
 * A D-Bus session connection. Many desktops have no session bus, and none of its services is
 * guaranteed.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { Bus, InterfaceDescription } from "@homebridge/dbus-native";

export interface Service {
  name: string;
  path: string;
  interface: string;
}

const itself: Service = {
  name: "org.freedesktop.DBus",
  path: "/org/freedesktop/DBus",
  interface: "org.freedesktop.DBus",
};
const patience = 5000;

function findAddress(): string | null {
  const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: folder } = process.env;
  if (address) return address;
  const socket = folder && join(folder, "bus");
  return socket && existsSync(socket) ? `unix:path=${socket}` : null;
}

export class SessionBus {
  #isOpen = true;

  private constructor(readonly bus: Bus) {
    const close = () => {
      this.#isOpen = false;
    };
    bus.connection.on("error", close);
    bus.connection.on("end", close);
    // The connection doesn't keep the process running.
    bus.connection.stream.unref();
  }

  /** Returns null when there is no session bus. */
  static async connect(address = findAddress()): Promise<SessionBus | null> {
    if (!address || address === "disabled:") return null;
    // Loaded when it is needed, because it would delay the first window.
    const { default: dbus } = await import("@homebridge/dbus-native");
    try {
      const bus = dbus.createClient({ busAddress: address });
      const isThere = await new Promise<boolean>((resolve) => {
        bus.connection.once("connect", () => resolve(true));
        bus.connection.once("error", () => resolve(false));
        bus.connection.once("end", () => resolve(false));
      });
      return isThere ? new SessionBus(bus) : null;
    } catch {
      // The address has an unsupported transport.
      return null;
    }
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  /** Calls a method. Several return values are returned as a list. */
  call(service: Service, member: string, signature = "", ...body: unknown[]): Promise<unknown> {
    const { name: destination, path, interface: interfaceName } = service;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => reject(new Error(`${destination} gives no answer to ${member}.`)),
        patience,
      );
      const call = { destination, path, interface: interfaceName, member };
      this.bus.invoke(signature ? { ...call, signature, body } : call, (error, ...values) => {
        clearTimeout(timer);
        if (error) reject(new Error(`${error.name}: ${error.message}`));
        else resolve(values.length > 1 ? values : values[0]);
      });
    });
  }

  /** Whether a service is running or can be activated. */
  async offers({ name }: Pick<Service, "name">): Promise<boolean> {
    if (await this.call(itself, "NameHasOwner", "s", name)) return true;
    const names = await this.call(itself, "ListActivatableNames");
    return Array.isArray(names) && names.includes(name);
  }

  requestName(name: string): Promise<unknown> {
    return this.call(itself, "RequestName", "su", name, 0);
  }

  /** Subscribes to a signal and returns the function that unsubscribes. */
  async onSignal(
    { path, interface: interfaceName }: Pick<Service, "path" | "interface">,
    member: string,
    listener: (...values: unknown[]) => void,
  ): Promise<() => void> {
    const rule = `type='signal',path='${path}',interface='${interfaceName}',member='${member}'`;
    const event = this.bus.mangle(path, interfaceName, member);
    // A reply that arrives together with the signal must reach its caller first.
    const receive = (values: unknown[] = []) => void setImmediate(listener, ...values);
    this.bus.signals.on(event, receive);
    await this.call(itself, "AddMatch", "s", rule);
    return () => {
      this.bus.signals.off(event, receive);
      if (this.#isOpen) this.call(itself, "RemoveMatch", "s", rule).catch(() => {});
    };
  }

  /** Calls the listener whenever the service starts. */
  onStart({ name }: Pick<Service, "name">, listener: () => void): Promise<() => void> {
    return this.onSignal(itself, "NameOwnerChanged", (changed, _before, now) => {
      if (changed === name && now !== "") listener();
    });
  }

  offer(path: string, object: object, description: InterfaceDescription): void {
    this.bus.exportInterface(object, path, description);
  }

  tell(path: string, interfaceName: string, member: string, signature = "", ...body: unknown[]) {
    if (this.#isOpen) this.bus.sendSignal(path, interfaceName, member, signature, body);
  }

  close(): void {
    this.#isOpen = false;
    this.bus.connection.end();
  }
}

let shared: Promise<SessionBus | null> | null = null;

/** Returns the shared connection, and reconnects if it was lost. */
export async function openSessionBus(): Promise<SessionBus | null> {
  const bus = await shared;
  if (!bus?.isOpen) shared = SessionBus.connect();
  return (await shared) ?? null;
}
