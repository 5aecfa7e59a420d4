if (!("shellAPI" in globalThis && "localAPI" in globalThis)) {
  throw new Error("Desktop services can only be loaded in a page of the application.");
}
