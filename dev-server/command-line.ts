/*
 * Turns command-line arguments into server options and writes the help text, both from one table.
 * Node's `parseArgs` splits the arguments into texts, then the reader of each given option
 * converts its text or throws. Options that aren't given stay out of the result; the defaults are
 * only used for the help.
 */
import { parseArgs } from "node:util";
import { DEFAULTS, type ServerOptions, StartRefused } from "./options";

interface Known {
  key: keyof ServerOptions;
  /**
   * Throws `BadOption` with a phrase that fits after "takes", because `readCommandLine` builds the
   * sentence around it.
   */
  read: (text: string) => string | number | boolean;
  help: string;
}

/**
 * Lets `readCommandLine` tell a rejected value from an unexpected error, which it passes on
 * unchanged.
 */
class BadOption extends StartRefused {}

const text = (value: string) => value;
/**
 * Both limits are allowed. Empty text needs its own check, since `Number("")` is 0 and would pass
 * as a valid number.
 */
const upTo =
  (most: number, least = 0) =>
  (value: string) => {
    const number = Number(value);
    if (value === "" || !Number.isInteger(number) || number < least || number > most) {
      throw new BadOption(`a whole number from ${least} to ${most}`);
    }
    return number;
  };
/**
 * Needs two numbers, then takes further parts of word characters: "7.2.beta" passes, "8" doesn't.
 */
const version = (value: string) => {
  if (!/^\d+\.\d+(\.\w+)*$/.test(value)) throw new BadOption('a version, for instance "8.0"');
  return value;
};
const onOff = (value: string) => {
  if (value !== "on" && value !== "off") throw new BadOption('"on" or "off"');
  return value === "on";
};

const OPTIONS: Readonly<Record<string, Known>> = {
  port: { key: "port", read: upTo(65_535), help: "where to listen; 0 takes any free port" },
  data: {
    key: "data",
    read: text,
    help: "folder that keeps what changes; else it ends with the run",
  },
  seed: { key: "seed", read: upTo(2 ** 31 - 1), help: "another number, another company" },
  people: { key: "people", read: upTo(50_000), help: "how many people" },
  chats: { key: "chats", read: upTo(5_000), help: "how many chats; Mia is in most of them" },
  groups: { key: "groups", read: upTo(5_000), help: "how many groups, most of them without Mia" },
  messages: { key: "messages", read: upTo(1_000_000), help: "how many messages" },
  password: { key: "password", read: text, help: "everybody's password" },
  version: { key: "version", read: version, help: "the server version that clients are told" },
  cipher: { key: "cipher", read: onOff, help: "whether the socket is encrypted" },
  scheme: { key: "scheme", read: onOff, help: "whether messages travel in their compact form" },
  backend: {
    key: "backend",
    read: text,
    help: '"krm", or "quibb" for the office suite with its todos',
  },
  conference: {
    key: "conference",
    read: text,
    help: 'domain of a conference server in place of the own page, or "off"',
  },
  "upload-limit": { key: "uploadLimit", read: upTo(2 ** 40), help: "largest upload in bytes" },
  control: {
    key: "control",
    read: onOff,
    help: "whether tests may steer it over a second address",
  },
  hostile: { key: "hostile", read: onOff, help: "whether a group attacks the client" },
};

/** Parses the command line. A mistake throws `StartRefused` with a message of one line. */
export function readCommandLine(args: readonly string[]): Partial<ServerOptions> {
  // On/off options are declared as strings too, so `--cipher` without a value is an error and
  // doesn't mean "on".
  const options = Object.fromEntries(
    Object.keys(OPTIONS).map((name) => [name, { type: "string" as const }]),
  );
  const { values } = parse(args, options);
  const chosen: Partial<Record<keyof ServerOptions, unknown>> = {};
  for (const [name, value] of Object.entries(values)) {
    const known = OPTIONS[name];
    if (!known || typeof value !== "string") continue;
    try {
      chosen[known.key] = known.read(value);
    } catch (error) {
      if (!(error instanceof BadOption)) throw error;
      // For `--people 50001` the reader throws "a whole number from 0 to 50000", which becomes
      // "--people takes a whole number from 0 to 50000, not "50001"."
      throw new BadOption(`--${name} takes ${error.message}, not "${value}".`);
    }
  }
  return chosen as Partial<ServerOptions>;
}

export function help(): string {
  const lines = Object.entries(OPTIONS).map(([name, { key, help }]) => {
    const standard = DEFAULTS[key as keyof typeof DEFAULTS];
    const shown = typeof standard === "boolean" ? (standard ? "on" : "off") : standard;
    // The padding must exceed the longest name, "upload-limit" with 12 letters, to keep a gap
    // before the help. An empty default is left out.
    return `  --${name.padEnd(14)}${help}${shown === "" ? "" : ` (${shown})`}`;
  });
  return ["The development chat server.", "", ...lines].join("\n");
}

function parse(args: readonly string[], options: Record<string, { type: "string" }>) {
  try {
    return parseArgs({ args: [...args], options, allowPositionals: false });
  } catch (error) {
    // Node's message can go on with a hint that starts with "To specify". The hint is cut together
    // with the full stop before it, as one is added here.
    const [line = ""] = String((error as Error).message).split("\n");
    throw new BadOption(`${line.replace(/\.? To specify.*/, "")}. --help lists the options.`);
  }
}
