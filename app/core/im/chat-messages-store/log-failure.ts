export function logFailure(what: string, error: unknown, about: unknown): void {
  console.collapse("STORE.ChatMessage", "redBg", what, "redPale");
  console.log("about", about);
  console.log("error", error);
  console.groupEnd();
}
