/**
 * The id up to which no message is missing. The id of the newest message isn't sufficient, because
 * earlier ones may be missing. The sync point is saved with the messages, and missed messages are
 * requested from there.
 */
export class SyncPoint {
  private point: number | undefined;
  private highest = 0;
  /** This connection has received all missed messages. */
  private isComplete = false;
  /** New messages after the sync point, to recognise duplicates. */
  private readonly arrived = new Set<number>();
  /** Messages that are being sent, with the highest id at that time. */
  private holds = new Map<symbol, number>();

  /** Undefined if the account's database is empty, because then there are no missed messages. */
  get value(): number | undefined {
    return this.point;
  }

  /** Highest id that has arrived, even if earlier ones may be missing. */
  get newest(): number {
    return this.highest;
  }

  /** Called for another account, or after its database was read. */
  reset(point: number | undefined): void {
    this.point = point;
    this.highest = 0;
    this.arrived.clear();
    this.holds.clear();
    this.isComplete = false;
  }

  /** A new connection doesn't move the sync point until it has fetched the missed messages. */
  beginConnection(): void {
    this.isComplete = false;
  }

  /** Called for a message that has arrived, even if earlier ones may be missing. */
  see(id: number): void {
    if (id > this.highest) this.highest = id;
    this.advance();
  }

  /** Called for a new message from the server. Returns false if it has arrived before. */
  arrive(id: number): boolean {
    const isNew = id > (this.point ?? 0) && !this.arrived.has(id);
    if (isNew) this.arrived.add(id);
    this.see(id);
    return isNew;
  }

  /**
   * Called before a message is sent. The sync point doesn't move until the server has replied. If
   * the reply is lost, the message is fetched with the missed ones.
   */
  hold(): symbol {
    const hold = Symbol("message on its way");
    this.holds.set(hold, this.highest);
    return hold;
  }

  release(hold: symbol): void {
    if (this.holds.delete(hold)) this.advance();
  }

  /**
   * Messages that are being sent when the missed ones are requested. Must be passed to `complete`.
   */
  get held(): readonly symbol[] {
    return [...this.holds.keys()];
  }

  /**
   * Called when all missed messages have arrived. They include the held messages that have reached
   * the server.
   */
  complete(held: readonly symbol[]): void {
    this.isComplete = true;
    for (const hold of held) this.holds.delete(hold);
    this.advance();
  }

  private advance(): void {
    if (!this.isComplete || this.highest === 0) return;
    const next = Math.min(this.highest, ...this.holds.values());
    if (next <= (this.point ?? 0)) return;
    this.point = next;
    if (next === this.highest) this.arrived.clear();
    else for (const id of this.arrived) if (id <= next) this.arrived.delete(id);
  }
}
