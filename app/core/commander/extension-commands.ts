/** API of the command registry for extensions. */
import {
  type CallingExtension,
  hasExtensionPermission,
  refuseExtension,
  registerExtensionAPI,
} from "@/utils/extension-runtime";
import { fromExtension, toExtension } from "@/utils/extension-view";
import {
  type CommandContext,
  type CommandHandler,
  executeCommandLine,
  executeCommandWithContext,
  getCommand,
  registerCommand,
  unregisterCommand,
} from ".";

const ownName = (extension: CallingExtension, name: string): string =>
  `extension.${extension.name}.${name}`;

/** Runs a command with an extension's permissions. "~name" is a command of the extension itself. */
function executeForExtension(
  extension: CallingExtension,
  name: unknown,
  context?: CommandContext | null,
  ...args: readonly unknown[]
): Promise<unknown> {
  const details = { command: name, context, args };
  if (typeof name !== "string") {
    throw refuseExtension(extension.name, 'Param "command" must be a string.', details);
  }
  const command = name.startsWith("~") ? ownName(extension, name.slice(1)) : name;
  const api = `commander.executeCommand.${command}`;
  if (!hasExtensionPermission(extension.name, api)) {
    const message = `Call extension api "${api}" failed, because the extension "${extension.name}" has not permission to access the api.`;
    throw refuseExtension(extension.name, message, details);
  }
  const [given, ...values] = [context, ...args].map(fromExtension);
  const answer = executeCommandWithContext(command, Object(given), ...values);
  return answer.then((value) => toExtension(extension.name, value));
}

registerExtensionAPI({
  name: "commander.registerCommand",
  level: 5,
  func(name: string, func: CommandHandler, context?: CommandContext) {
    const { name: extension } = this;
    const handle: CommandHandler = (...call) =>
      Reflect.apply(
        func,
        undefined,
        call.map((value) => toExtension(extension, value)),
      );
    return registerCommand(ownName(this, name), handle, context, { extension });
  },
});

registerExtensionAPI({
  name: "commander.unregisterCommand",
  level: 0,
  func(name: string) {
    const command = ownName(this, name);
    return getCommand(command)?.extension === this.name && unregisterCommand(command);
  },
});

registerExtensionAPI({
  name: "commander.executeCommand",
  level: 6,
  func(name: unknown, ...args: readonly unknown[]) {
    return executeForExtension(this, name, null, ...args);
  },
});

registerExtensionAPI({
  name: "commander.executeCommandLine",
  level: 6,
  func(line: string, context?: CommandContext) {
    return executeCommandLine(line, context, (...call) => executeForExtension(this, ...call));
  },
});

registerExtensionAPI({
  name: "commander.executeCommandWithContext",
  level: 6,
  func(name: unknown, context?: CommandContext, ...args: readonly unknown[]) {
    return executeForExtension(this, name, context, ...args);
  },
});
