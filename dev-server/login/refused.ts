/** A refused login, with the status and body of the response. */
export class LoginRefused extends Error {
  constructor(
    readonly status: number,
    readonly body: string = "",
  ) {
    super(`login refused with ${status}`);
  }
}
