/** By this name pages tell a window of the application from a browser's. */
const PRODUCT = "Electron/45";

export function nameShell(): void {
  const { userAgent } = navigator;
  Object.defineProperty(navigator, "userAgent", {
    configurable: true,
    value: userAgent.replace(/(?= Safari\/|$)/, ` ${PRODUCT}`),
  });
}
