import { LoginRefused } from "@dev-server/login/refused";
import { Rules } from "./rules";

export interface Arrived {
  account: string;
  device: string;
  method: string;
  params: unknown;
}

/** Something that a client got wrong. */
export interface Fault {
  account: string;
  method: string;
  problem: string;
}

const ARRIVALS_KEPT = 10_000;

/** How the server is told to misbehave, and what it noted of its clients. */
export class Control {
  readonly rules = new Rules();
  /** Laid over the server information of every login. */
  serverInfo: Readonly<Record<string, unknown>> = {};
  private readonly renewing = new Set<string>();
  private readonly requests: Arrived[] = [];
  private readonly faults: Fault[] = [];
  private refused?: { account?: string; refusal: LoginRefused };

  /** Refuses logins with this HTTP status until `allowLogins`, everybody's or one person's. */
  refuseLogins(status: number, body = "", account?: string): void {
    this.refused = { account, refusal: new LoginRefused(status, body) };
  }

  allowLogins(): void {
    this.refused = undefined;
  }

  /** Asks this person's client for a new login token at its next login. */
  askForRenewal(account: string): void {
    this.renewing.add(account);
  }

  wantsRenewal(account: string): boolean {
    return this.renewing.delete(account);
  }

  loginRefusal(account: string): LoginRefused | undefined {
    const { refused } = this;
    return refused && (refused.account ?? account) === account ? refused.refusal : undefined;
  }

  /** The newest requests, oldest first. */
  arrived(method?: string): readonly Arrived[] {
    return this.requests.filter((request) => method === undefined || request.method === method);
  }

  /** What clients got wrong; an end-to-end test ends by asking that this is empty. */
  wrong(): readonly Fault[] {
    return this.faults;
  }

  forget(): void {
    this.requests.length = 0;
    this.faults.length = 0;
  }

  noteRequest(request: Arrived): void {
    this.requests.push(request);
    if (this.requests.length >= 2 * ARRIVALS_KEPT) this.requests.splice(0, ARRIVALS_KEPT);
  }

  noteFault(fault: Fault): void {
    this.faults.push(fault);
  }
}
