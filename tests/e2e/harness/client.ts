/** Applications in English, each with somebody logged in. */
import type { DevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { type Application, type ApplicationOptions, startApplication } from "./application";
import { logInAs, openMainWindow } from "./main-window";

export interface Client {
  readonly application: Application;
  readonly page: Page;
}

export interface ClientOptions extends ApplicationOptions {
  /**
   * Only log warnings, for measurements. With a debugger attached, logging takes longer than the
   * work itself.
   */
  isQuiet?: boolean;
}

const applications: Application[] = [];

export async function startClient(
  server: DevServer,
  account = "mia",
  { isQuiet = false, config, ...options }: ClientOptions = {},
): Promise<Client> {
  const ui = { defaultLang: "en", ...Object(config?.ui) };
  const application = await startApplication({ ...options, config: { ...config, ui } });
  applications.push(application);
  const page = await openMainWindow(application);
  if (isQuiet) await page.evaluate(() => Reflect.get(window, "$setDebugLogLevel")(2));
  await logInAs(page, server, account);
  return { application, page };
}

/** Ends all clients of the test file. */
export async function stopClients(): Promise<void> {
  for (const application of applications.splice(0)) await application.stop();
}
