/**
 * Up to which message everything is here. The id of the newest message doesn't tell: what lies before
 * it may still be missing. It is saved with the messages, and what was missed is asked for from it.
 */
export class SyncPoint {
  private point: number | undefined;
  private highest = 0;
  /** All that this connection had missed has come. */
  private isComplete = false;
  /** News above the point, to tell what comes twice. */
  private readonly arrived = new Set<number>();
  /** Messages on their way to the server, with the highest id of the moment. */
  private holds = new Map<symbol, number>();

  /** Nothing is known of an account whose database is empty: there is nothing to catch up with. */
  get value(): number | undefined {
    return this.point;
  }

  /** For another account, or one whose database has just been read. */
  reset(point: number | undefined): void {
    this.point = point;
    this.highest = 0;
    this.arrived.clear();
    this.holds.clear();
    this.isComplete = false;
  }

  /** Until it has caught up, a new connection doesn't move the point. */
  beginConnection(): void {
    this.isComplete = false;
  }

  /** A message that is here, whatever may be missing before it. */
  see(id: number): void {
    if (id > this.highest) this.highest = id;
    this.advance();
  }

  /** News from the server; false for what had come before. */
  arrive(id: number): boolean {
    const isNew = id > (this.point ?? 0) && !this.arrived.has(id);
    if (isNew) this.arrived.add(id);
    this.see(id);
    return isNew;
  }

  /**
   * A message goes to the server. Until it is answered, the point stays: should the answer get lost,
   * the message is among those that are asked for.
   */
  hold(): symbol {
    const hold = Symbol("message on its way");
    this.holds.set(hold, this.highest);
    return hold;
  }

  release(hold: symbol): void {
    if (this.holds.delete(hold)) this.advance();
  }

  /** To be handed to `complete`: what is on its way when the missed messages are asked for. */
  get held(): readonly symbol[] {
    return [...this.holds.keys()];
  }

  /** All missed messages have come, and with them whatever became of these. */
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
