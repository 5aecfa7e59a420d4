/**
 * Commands that users can send in a chat to get technical information, for example for support. The
 * client itself replies.
 */
import config, { getSpecialVersionName } from "@/config";
import type { ChatMessage } from "@/core/im/chat-message";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import platform from "@/platform";
import { formatDate } from "@/utils/date-helper";

const KEY_WIDTH = 14;

const readPlatform = (name: "env.os" | "env.arch"): string | undefined =>
  platform.has(name) ? String(platform.access(name)) : undefined;

function describeVersion(): string {
  const { pkg } = config;
  const special = getSpecialVersionName();
  return [
    `${pkg.name} ${pkg.version}`,
    pkg.buildVersion && `.${pkg.buildVersion}`,
    special && ` for ${special}`,
    pageEnvironment.HOT && "(HOT)",
  ]
    .filter(Boolean)
    .join("");
}

function reportVersion(): string {
  const { buildTime, commit } = config.pkg;
  const arch = readPlatform("env.arch");
  const facts: Readonly<Record<string, string | undefined>> = {
    version: describeVersion(),
    serverVersion: getCurrentUser()?.serverVersion ?? "",
    buildTime: buildTime ? formatDate(buildTime, "yyyy-MM-dd hh:mm") : "",
    commit,
    lang: lang.name ?? "",
    platform: String(platform.access("displayName")),
    os: readPlatform("env.os") ?? "",
    ...(arch !== undefined && { arch }),
  };
  return Object.entries(facts)
    .map(([key, value]) => `${key.padEnd(KEY_WIDTH)}= '${value}';`)
    .join("\n");
}

function reportDataPath(): string | undefined {
  const { identify } = getCurrentUser() ?? {};
  if (!identify || !platform.has("os.createUserDataPath")) return undefined;
  return `$$dataPath = '${platform.call("os.createUserDataPath", identify, "", "")}';`;
}

const fence = (text: string, mark: string): string => `\`\`\`${mark}\n${text}\n\`\`\``;

/** Replaces the command by the reply. */
export function answerLocalCommand(message: ChatMessage): void {
  const command = message.getCommand();
  if (!command) return;
  const isVersion = command.action === "version";
  const report = isVersion ? reportVersion() : reportDataPath();
  if (report === undefined) return;
  const mark = isVersion ? "js:$$version" : "";
  message.content = message.isMarkdownTextContent ? fence(report, mark) : report;
}
