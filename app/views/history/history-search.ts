/** Search text and filters of the history. */
import type { SearchScope } from "./chats-history-menu/sections";

/** Time ranges as supported by `getTimeBeforeDesc`. An empty text means no limit. */
export const TIME_RANGES = [
  ["oneWeek", "time.oneWeek"],
  ["oneMonth", "time.oneMonth"],
  ["threeMonth", "time.threeMonth"],
  ["halfYear", "time.halfYear"],
  ["oneYear", "time.oneYear"],
  ["", "time.all"],
] as const;

export const SCOPES = [
  ["choosed", "chats.history.search.type.choosed"],
  ["contacts", "chats.history.search.type.contacts"],
  ["groups", "chats.history.search.type.groups"],
  ["", "chats.history.search.type.all"],
] as const satisfies readonly (readonly [SearchScope, string])[];

/** The values are added to the search words. */
export const FILE_TYPES = [
  ["", "chats.history.search.filetype.all"],
  ["[image]", "chats.history.search.filetype.image"],
  ["[file]", "chats.history.search.filetype.file"],
] as const;

export interface HistorySearch {
  /** Text as typed by the user. */
  readonly text: string;
  readonly time: (typeof TIME_RANGES)[number][0];
  readonly scope: SearchScope;
  readonly fileType: (typeof FILE_TYPES)[number][0];
}

export const NO_SEARCH: HistorySearch = {
  text: "",
  time: "oneMonth",
  scope: "choosed",
  fileType: "",
};

/** Returns the search words. Empty if there is no search. */
export const getSearchKeys = ({ text, fileType }: HistorySearch): string =>
  `${text.trim()} ${fileType}`.trim();
