/** Passes messages between the pages of a meeting, which connect to each other by WebRTC. */
import { randomUUID } from "node:crypto";
import { isAnswering } from "@dev-server/people/replies";
import type { Store } from "@dev-server/store/store";
import type { WebSocket } from "ws";
import { z } from "zod";

export interface Guest {
  readonly id: string;
  readonly name: string;
  readonly picture?: string;
}

const signal = z.object({
  enter: z.object({ name: z.string(), password: z.string() }).optional(),
  /** Id of the guest who receives the fields below. */
  to: z.string().optional(),
  description: z.custom<RTCSessionDescriptionInit | null>().optional(),
  candidate: z.custom<RTCIceCandidateInit>().optional(),
});

/** Message from a page. */
export type Signal = z.input<typeof signal>;

/** Message to a page. */
export interface News extends Pick<Signal, "description" | "candidate"> {
  readonly from?: Guest;
  /** The password is wrong, or the meeting doesn't exist. */
  readonly refusal?: true;
  /** The page has joined the meeting. These guests were there before. */
  readonly others?: readonly Guest[];
  /** Simulated people, who have no page. */
  readonly extras?: readonly Guest[];
  readonly left?: string;
}

type Room = Map<string, { readonly guest: Guest; readonly tell: (news: News) => void }>;

export class Rooms {
  private readonly rooms = new Map<string, Room>();

  constructor(private readonly store: Store) {}

  connect(number: string, socket: WebSocket): void {
    const room: Room = this.rooms.get(number) ?? new Map();
    this.rooms.set(number, room);
    const id = `guest-${randomUUID()}`;
    const tell = (news: News) => socket.send(JSON.stringify(news));
    socket.on("message", (frame) => {
      const { enter, to = "", ...offer } = readSignal(String(frame));
      const own = room.get(id);
      if (own) room.get(to)?.tell({ from: own.guest, ...offer });
      else if (enter) {
        if (!this.mayEnter(number, enter.password)) return tell({ refusal: true });
        tell({ others: Array.from(room.values(), ({ guest }) => guest) });
        tell({ extras: this.findExtras(number) });
        room.set(id, { guest: { id, name: enter.name }, tell });
      }
    });
    socket.on("error", () => socket.terminate());
    socket.on("close", () => {
      if (room.delete(id)) for (const other of room.values()) other.tell({ left: id });
    });
  }

  /** Tells the pages which simulated people take part. */
  update(number: string): void {
    const extras = this.findExtras(number);
    for (const { tell } of this.rooms.get(number)?.values() ?? []) tell({ extras });
  }

  private mayEnter(number: string, given: string): boolean {
    const { status = "closed", password } = this.store.conference(number) ?? {};
    return status !== "closed" && (!password || password === given);
  }

  private findExtras(number: string): Guest[] {
    return (this.store.conference(number)?.participants ?? []).flatMap((id) => {
      const person = this.store.person(id);
      if (!person || !isAnswering(person.account)) return [];
      return [{ id: `extra-${id}`, name: person.realname, picture: person.avatar }];
    });
  }
}

function readSignal(text: string): Signal {
  try {
    return signal.parse(JSON.parse(text));
  } catch {
    return {};
  }
}
