/** The server's time. Tests can shift it. */
export class Clock {
  private shifted = 0;

  /** Milliseconds. */
  now(): number {
    return Date.now() + this.shifted;
  }

  seconds(): number {
    return Math.floor(this.now() / 1000);
  }

  shift(milliseconds: number): void {
    this.shifted += milliseconds;
  }
}
