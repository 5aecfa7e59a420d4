/** Pages use this name to recognise the application. */
const PRODUCT = "Electron/45";

export function nameShell(): void {
  const { userAgent } = navigator;
  Object.defineProperty(navigator, "userAgent", {
    configurable: true,
    value: userAgent.replace(/(?= Safari\/|$)/, ` ${PRODUCT}`),
  });
}
