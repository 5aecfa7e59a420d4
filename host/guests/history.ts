/** The addresses that an embedded page has shown. */
export class GuestHistory {
  #addresses: string[] = [];
  #index = -1;
  /** The step that the next address belongs to. */
  #nextIndex: number | null = null;

  get current(): string {
    return this.#addresses[this.#index] ?? "";
  }

  canGo(steps: number): boolean {
    return this.#addresses[this.#index + steps] !== undefined;
  }

  /** Returns the address of a step back or forward, which becomes current once it is shown. */
  startStep(steps: number): string | null {
    const address = this.#addresses[this.#index + steps];
    if (address === undefined) return null;
    this.#nextIndex = this.#index + steps;
    return address;
  }

  /** Adds an address that is shown now. */
  add(address: string): void {
    if (this.#nextIndex !== null) {
      // The address can differ because of a redirect.
      this.#index = this.#nextIndex;
      this.#nextIndex = null;
      this.#addresses[this.#index] = address;
      return;
    }
    if (address === this.current) return;
    this.#index += 1;
    this.#addresses.splice(this.#index, Number.POSITIVE_INFINITY, address);
  }

  cancelStep(): void {
    this.#nextIndex = null;
  }
}
