/** Environment variables of the program. Pages get them through the page bridge. */

const readRecord = (holder: unknown, name: string): unknown =>
  typeof holder === "object" && holder !== null ? Reflect.get(holder, name) : undefined;

const nodeProcess = readRecord(globalThis, "process");
const bridge = readRecord(globalThis, "localAPI");

const variables = readRecord(nodeProcess, "env") ?? readRecord(bridge, "processEnv");

export function getEnvironmentVariable(name: string): string | undefined {
  const value = readRecord(variables, name);
  return typeof value === "string" ? value : undefined;
}

/** Command-line arguments of this process. */
export function getCommandLine(): readonly string[] {
  const line = readRecord(nodeProcess, "argv") ?? readRecord(bridge, "processArgv");
  return Array.isArray(line) ? line.map(String) : [];
}

/** Versions of the components by name, such as "chrome"; empty without a page bridge. */
export function getComponentVersions(): Readonly<Record<string, string>> {
  const versions = readRecord(bridge, "processVersions");
  return typeof versions === "object" && versions !== null ? { ...versions } : {};
}

export function getProcessorArchitecture(): string | undefined {
  const architecture = readRecord(bridge, "processArch");
  return typeof architecture === "string" ? architecture : undefined;
}
