/** The folders beside this file, each with the files of one package. */
/// <reference types="vite/client" />
import abbreviationsCode from "./abbreviations/index.js?raw";
import abbreviations from "./abbreviations/package.json?raw";
import checklistCode from "./checklist/index.js?raw";
import checklist from "./checklist/package.json?raw";
import greetingCode from "./greeting/index.js?raw";
import greeting from "./greeting/package.json?raw";
import nightStyle from "./night/night.css?raw";
import night from "./night/package.json?raw";
import clocksCode from "./office-clocks/clocks.js?raw";
import clocksPage from "./office-clocks/index.html?raw";
import clocks from "./office-clocks/package.json?raw";
import paper from "./paper/package.json?raw";
import paperStyle from "./paper/paper.css?raw";
import ticketsCode from "./tickets/index.js?raw";
import tickets from "./tickets/package.json?raw";
import wordCountCode from "./word-count/index.js?raw";
import wordCount from "./word-count/package.json?raw";

/** Contents by file name. */
export type PackageFiles = Readonly<Record<string, string>> & { readonly "package.json": string };

export const ABBREVIATIONS: PackageFiles = {
  "package.json": abbreviations,
  "index.js": abbreviationsCode,
};
export const CHECKLIST: PackageFiles = { "package.json": checklist, "index.js": checklistCode };
export const CLOCKS: PackageFiles = {
  "package.json": clocks,
  "index.html": clocksPage,
  "clocks.js": clocksCode,
};
export const GREETING: PackageFiles = { "package.json": greeting, "index.js": greetingCode };
export const NIGHT: PackageFiles = { "package.json": night, "night.css": nightStyle };
export const PAPER: PackageFiles = { "package.json": paper, "paper.css": paperStyle };
export const TICKETS: PackageFiles = { "package.json": tickets, "index.js": ticketsCode };
export const WORD_COUNT: PackageFiles = { "package.json": wordCount, "index.js": wordCountCode };
