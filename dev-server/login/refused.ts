/** Why somebody may not log in, as the HTTP answer says it. */
export class LoginRefused extends Error {
  constructor(
    readonly status: number,
    readonly body: string = "",
  ) {
    super(`login refused with ${status}`);
  }
}
