import { LoginRefused } from "@dev-server/login/refused";
import { Rules } from "./rules";

export interface Arrived {
  account: string;
  device: string;
  method: string;
  params: unknown;
}

/** An invalid request. */
export interface Fault {
  account: string;
  method: string;
  problem: string;
}

const ARRIVALS_KEPT = 10_000;

/** Makes the server misbehave, and records what clients send. */
export class Control {
  readonly rules = new Rules();
  /** Overrides for the server information of every login. */
  serverInfo: Readonly<Record<string, unknown>> = {};
  private readonly nextLogins = new Map<string, Readonly<Record<string, unknown>>>();
  private readonly renewing = new Set<string>();
  private readonly requests: Arrived[] = [];
  private readonly faults: Fault[] = [];
  private refused?: { account?: string; refusal: LoginRefused };

  /** Refuses the logins of one account, or all, until `allowLogins`. */
  refuseLogins(status: number, body = "", account?: string): void {
    this.refused = { account, refusal: new LoginRefused(status, body) };
  }

  allowLogins(): void {
    this.refused = undefined;
  }

  /** Overrides the server information of this person's next login only. */
  setNextServerInfo(account: string, info: Readonly<Record<string, unknown>>): void {
    this.nextLogins.set(account, info);
  }

  serverInfoFor(account: string): Readonly<Record<string, unknown>> {
    const next = this.nextLogins.get(account);
    this.nextLogins.delete(account);
    return { ...this.serverInfo, ...next };
  }

  /** Makes this person's client renew its login token at the next login. */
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

  /** Recent requests, oldest first. */
  arrived(method?: string): readonly Arrived[] {
    return this.requests.filter((request) => method === undefined || request.method === method);
  }

  /** All invalid requests so far. End-to-end tests check that there are none. */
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
