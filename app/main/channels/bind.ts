/** Registers the handlers of all channels and checks the sender of every call. */
import { app, type IpcMainEvent, type IpcMainInvokeEvent, ipcMain } from "electron";
import type { Reply } from "@/constants/channel-data";
import type { Answer, Arguments, Call, Channel } from "@/constants/channels";
import { describeError } from "@/utils/error-data";
import { type CallingPage, findCaller, findRefusal, type PageOwner } from "./caller";

type Handler<C extends Channel> = (
  page: CallingPage,
  ...args: Arguments<C>
) => Answer<C> | Promise<Answer<C>>;

/** The type requires a handler for every channel of the table. */
export type Handlers<Table> = { readonly [C in keyof Table & Channel]: Handler<C> };

type Event = Pick<IpcMainEvent | IpcMainInvokeEvent, "sender" | "senderFrame">;

export function bindChannels<Table extends Record<string, Call>>(
  application: PageOwner,
  table: Table,
  handlers: Handlers<Table>,
): void {
  for (const [channel, handler] of Object.entries<Handlers<Table>[keyof Handlers<Table>]>(
    handlers,
  )) {
    const call = table[channel];
    if (!call) continue;

    const answer = async (event: Event, args: unknown[]): Promise<Reply> => {
      const caller = findCaller(application, event.sender);
      const refusal = findRefusal(call, caller?.kind ?? null, event.senderFrame, app.getAppPath());
      if (refusal) {
        console.warn(`>> ShellApp: refused "${channel}" (${refusal})`, event.senderFrame?.url);
        return { error: describeError(new Error(`This page may not call "${channel}".`)) };
      }
      try {
        return { value: await Reflect.apply(handler, undefined, [caller, ...args]) };
      } catch (error) {
        return { error: describeError(error) };
      }
    };

    if (call.kind === "async") {
      ipcMain.handle(channel, (event, ...args) => answer(event, args));
      continue;
    }
    ipcMain.on(channel, async (event, ...args) => {
      const reply = await answer(event, args);
      if (call.kind === "sync") event.returnValue = reply;
      else if ("error" in reply) console.error(`>> ShellApp: "${channel}" failed`, reply.error);
    });
  }
}
