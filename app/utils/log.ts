/** Logs version information when a page starts. */
import config from "@/config";
import { ENVIRONMENT_VARIABLES } from "@/constants";
import "./debug";
import {
  getCommandLine,
  getComponentVersions,
  getEnvironmentVariable,
  getProcessorArchitecture,
} from "./environment";
import { maskSecrets } from "./mask-secrets";

const COMPONENTS = ["electron", "node", "chrome", "modules", "v8"];

function describeProgram(): Record<string, string> {
  const { company, license, homepage, bugs } = config.pkg;
  const versions = getComponentVersions();
  const rows: readonly (readonly [string, string | undefined])[] = [
    ["Company", company],
    ["License", license],
    ["Homepage", homepage],
    ["Issues", bugs],
    ...COMPONENTS.map((name) => [name, versions[name]] as const),
    ["arch", getProcessorArchitecture()],
    ...ENVIRONMENT_VARIABLES.map((name) => [`env.${name}`, getEnvironmentVariable(name)] as const),
    ["argv", JSON.stringify(getCommandLine())],
  ];
  return Object.fromEntries(
    rows.flatMap(([name, value]) => (value === undefined ? [] : [[name, maskSecrets(value)]])),
  );
}

console.collapse(
  config.pkg.name,
  ["h1", "pinkBg", "block", "padding: 5px 10px; border-radius: 10px 0 0 10px"],
  config.pkg.version,
  ["h1", "pinkPale", "block", "padding: 5px 10px; border-radius: 0 10px 10px 0"],
);
console.table(describeProgram());
console.groupEnd();
