import type { ErrorData } from "@/constants/channel-data";

const members = ["code", "errno", "syscall", "path", "dest"] as const;

/** Returns the members of an error that can be sent to another process. */
export function describeError(error: unknown): ErrorData {
  if (!(error instanceof Error)) return { name: "Error", message: String(error) };
  const data: Record<string, unknown> = { name: error.name, message: error.message };
  for (const member of members) {
    const value: unknown = Reflect.get(error, member);
    if (typeof value === "string" || typeof value === "number") data[member] = value;
  }
  return { name: error.name, message: error.message, ...data };
}

export function rebuildError(data: ErrorData): Error {
  return Object.assign(new Error(data.message), data);
}
