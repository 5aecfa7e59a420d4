/** Operations by name: any module runs them without importing their owner. */
import { isExtensionAvailable, registerExtensionAPI } from "@/utils/extension-runtime";
import { briefForLog } from "@/utils/log-brief";
import { isPromise } from "@/utils/promise";
import { parseCommandLine } from "./command-line";

/**
 * What a call is about. Owners of commands add the members they read:
 * `declare module "@/core/commander" { interface CommandContext { chat?: Chat } }`
 */
export interface CommandContext {
  /** The last argument, when that is an object, such as the query of a command line. */
  options?: unknown;
  /** The call comes from a link in content that others wrote: only commands marked for it run. */
  fromContent?: boolean;
  [member: string]: unknown;
}

export interface CommandOptions {
  /** The permission level that extensions need for running the command. */
  readonly apiLevel?: number;
  /** May be run by links in content that others wrote. */
  readonly fromContent?: boolean;
  readonly [note: string]: unknown;
}

/** Arguments are texts when the command was run by a command line, whatever a handler declares. */
export type CommandHandler<Args extends readonly unknown[] = readonly unknown[]> = (
  context: CommandContext,
  ...args: Args
) => unknown;

export interface Command extends CommandOptions {
  readonly name: string;
  readonly func: CommandHandler;
  /** Merged into the context of every call, over what the caller gives. */
  readonly context?: Readonly<Record<string, unknown>> | undefined;
  /** The extension that registered the command. */
  readonly extension?: string;
}

const commands = new Map<string, Command>();

/** False when the name is taken; the first registration stays. */
export function registerCommand<Args extends readonly unknown[]>(
  name: string,
  func: CommandHandler<Args>,
  context?: Readonly<Record<string, unknown>> | null,
  options?: (CommandOptions & { readonly extension?: string }) | null,
): boolean {
  if (commands.has(name)) {
    console.warn(`Command register failed, because the command '${name}' is already registered.`);
    return false;
  }
  const command: Command = {
    ...options,
    name,
    func: func as unknown as CommandHandler,
    context: context ?? undefined,
  };
  commands.set(name, command);
  if (command.apiLevel !== undefined && !command.extension) {
    registerExtensionAPI({
      name: `commander.executeCommand.${name}`,
      type: "host",
      level: command.apiLevel,
    });
  }
  return true;
}

export const unregisterCommand = (name: string): boolean => commands.delete(name);

export const isRegisteredCommand = (name: string): boolean => commands.has(name);

export const getCommand = (name: string): Command | undefined => commands.get(name);

function buildContext(
  command: Command,
  given: CommandContext | null | undefined,
  args: readonly unknown[],
): CommandContext {
  const last = args.at(-1);
  return {
    ...(typeof last === "object" && last !== null && { options: last }),
    ...given,
    ...command.context,
    // No command takes back that others wrote the call.
    ...(given?.fromContent && { fromContent: true }),
  };
}

/**
 * Runs a command. An unknown name *resolves* with an error, an error that the handler returns
 * rejects, and an exception of the handler is thrown at once.
 */
export function executeCommandWithContext(
  name: string,
  context?: CommandContext | null,
  ...args: readonly unknown[]
): Promise<unknown> {
  const command = commands.get(name);
  if (!command || (context?.fromContent && !command.fromContent)) {
    return Promise.resolve(new Error(`Unknown command '${name}'.`));
  }
  if (command.extension && !isExtensionAvailable(command.extension)) {
    throw new Error(
      `Call extension command "${name}" failed, because the extension "${command.extension}" is not available.`,
    );
  }
  const callContext = buildContext(command, context, args);
  const result = command.func(callContext, ...args);
  console.collapse("Command.execute", "redBg", name, "redPale");
  console.log("context", briefForLog(callContext));
  console.log("command", briefForLog(command));
  console.log("params", briefForLog(args));
  console.log("result", briefForLog(result));
  console.log("searchOptions", briefForLog(callContext.options));
  console.groupEnd();
  if (isPromise(result)) return Promise.resolve(result);
  return result instanceof Error ? Promise.reject(result) : Promise.resolve(result);
}

export const executeCommand = (name: string, ...args: readonly unknown[]): Promise<unknown> =>
  executeCommandWithContext(name, null, ...args);

/** How a command of a line is run. */
export type RunCommand = typeof executeCommandWithContext;

/**
 * Runs a command line. A line of several commands, joined by "|", starts them side by side and
 * answers with the list of their answers.
 */
export function executeCommandLine(
  line: string,
  context?: CommandContext | null,
  run: RunCommand = executeCommandWithContext,
): Promise<unknown> {
  const calls = parseCommandLine(line);
  const [only] = calls;
  if (only && calls.length === 1) return run(only.name, context, ...only.args);
  return Promise.all(calls.map(({ name, args }) => run(name, context, ...args)));
}

/** For the developer console. */
Object.assign(globalThis, { $commands: commands, $executeCommand: executeCommand });

export default { executeCommand, executeCommandLine, registerCommand, unregisterCommand };
