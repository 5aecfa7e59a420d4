/**
 * Registry of commands. Modules run them by name, without importing the module that implements
 * them.
 */
import { isExtensionAvailable, registerExtensionAPI } from "@/utils/extension-runtime";
import { briefForLog } from "@/utils/log-brief";
import { isPromise } from "@/utils/promise";
import { parseCommandLine } from "./command-line";

/**
 * Context of a call. Modules that own commands add the members they need:
 * `declare module "@/core/commander" { interface CommandContext { chat?: Chat } }`
 */
export interface CommandContext {
  /** The last argument if it is an object, for example the query of a command line. */
  options?: unknown;
  /**
   * The call comes from a link in untrusted content, which may only run commands with
   * `fromContent`.
   */
  fromContent?: boolean;
  [member: string]: unknown;
}

/**
 * Arguments of the commands by name. Modules that own commands add them:
 * `declare module "@/core/commander" { interface CommandMap { showChat: [gid: string] } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the modules that own commands
export interface CommandMap {}

export type CommandName = keyof CommandMap;

/**
 * Arguments of a command. Commands that aren't in the map accept any, for example those of
 * extensions.
 */
export type CommandArgs<Name extends string> = Name extends CommandName
  ? CommandMap[Name] extends readonly unknown[]
    ? CommandMap[Name]
    : never
  : readonly unknown[];

/** Links only pass texts, so arguments that accept a number must also accept a text. */
type TakesTexts<Args extends readonly unknown[]> = {
  [Index in keyof Args]-?: number extends Args[Index]
    ? string extends Args[Index]
      ? never
      : false
    : never;
}[number] extends never
  ? boolean
  : false;

export interface CommandOptions<Args extends readonly unknown[] = readonly unknown[]> {
  /** Permission level that extensions need to run the command. */
  readonly apiLevel?: number;
  /**
   * Links in untrusted content may run the command. Its numeric arguments must also accept texts.
   */
  readonly fromContent?: TakesTexts<Args>;
  readonly [note: string]: unknown;
}

export type CommandHandler<Args extends readonly unknown[] = readonly unknown[]> = (
  context: CommandContext,
  ...args: Args
) => unknown;

export interface Command extends CommandOptions {
  readonly name: string;
  readonly func: CommandHandler;
  /** Merged into the context of each call. Overrides the caller's values. */
  readonly context?: Readonly<Record<string, unknown>> | undefined;
  /** Name of the extension that registered the command. */
  readonly extension?: string;
}

const commands = new Map<string, Command>();

/** Returns false if the name is taken. The first registration remains. */
export function registerCommand<Name extends string>(
  name: Name,
  func: CommandHandler<CommandArgs<Name>>,
  context?: Readonly<Record<string, unknown>> | null,
  options?: (CommandOptions<CommandArgs<Name>> & { readonly extension?: string }) | null,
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

export const isRegisteredCommand = (name: CommandName): boolean => commands.has(name);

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
    // The command's own context can't override this.
    ...(given?.fromContent && { fromContent: true }),
  };
}

/**
 * Runs any command with any arguments, for links and extensions. Resolves with an error for an
 * unknown name, rejects if the handler returns an error, and throws if the handler does.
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

/** Runs a command of `CommandMap`. Handles errors like `executeCommandWithContext`. */
export const executeCommand = <Name extends CommandName>(
  name: Name,
  ...args: CommandArgs<Name>
): Promise<unknown> => executeCommandWithContext(name, null, ...args);

/** Otherwise, one click on a link could open thousands of dialogs or browser tabs. */
const MAX_FROM_CONTENT = 10;

/** Function that runs the commands of a line. */
export type RunCommand = typeof executeCommandWithContext;

/**
 * Runs a command line. Several commands, separated by "|", run in parallel and return a list of
 * results. Resolves with an error if untrusted content runs too many at once.
 */
export function executeCommandLine(
  line: string,
  context?: CommandContext | null,
  run: RunCommand = executeCommandWithContext,
): Promise<unknown> {
  const calls = parseCommandLine(line);
  if (context?.fromContent && calls.length > MAX_FROM_CONTENT) {
    return Promise.resolve(new Error("A link can't run so many commands."));
  }
  const [only] = calls;
  if (only && calls.length === 1) return run(only.name, context, ...only.args);
  return Promise.all(calls.map(({ name, args }) => run(name, context, ...args)));
}

/** For the developer console. */
Object.assign(globalThis, { $commands: commands, $executeCommand: executeCommand });

export default { executeCommand, executeCommandLine, registerCommand, unregisterCommand };
