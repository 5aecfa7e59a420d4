/** Runs requests one after another. Urgent ones don't wait. */
interface Waiting {
  readonly name: string;
  start(hasTurn: boolean): void;
}

export class LoadTurns {
  private readonly line: Waiting[] = [];
  private isTaken = false;

  /** Runs a request when it is its turn, or immediately if it is urgent. */
  async run<Result>(name: string, isUrgent: boolean, load: () => Promise<Result>): Promise<Result> {
    const hasTurn = isUrgent ? false : await this.wait(name);
    try {
      return await load();
    } finally {
      if (hasTurn) this.next();
    }
  }

  /** Starts the waiting requests with this name immediately. */
  hurry(name: string): void {
    for (const waiting of this.line.filter((one) => one.name === name)) {
      this.line.splice(this.line.indexOf(waiting), 1);
      waiting.start(false);
    }
  }

  private wait(name: string): Promise<boolean> {
    if (!this.isTaken) {
      this.isTaken = true;
      return Promise.resolve(true);
    }
    return new Promise((start) => this.line.push({ name, start }));
  }

  private next(): void {
    const waiting = this.line.shift();
    if (waiting) waiting.start(true);
    else this.isTaken = false;
  }
}
