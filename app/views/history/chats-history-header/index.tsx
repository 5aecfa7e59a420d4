/*
 * Draws the controls above the history: a search text, three filters and the download button. It
 * keeps no search state itself; each control reports only its own changed field through
 * onSearchChange, and the owner passes the merged search back in. While messages are being
 * downloaded, the text field and the filters are disabled. A search tip makes the download button
 * smaller and is joined by a progress bar until the progress reaches 100.
 */
import { useCallback } from "react";
import SearchControl from "@/components/search-control";
import SelectBox from "@/components/select-box";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import {
  FILE_TYPES,
  type HistorySearch,
  NO_SEARCH,
  SCOPES,
  TIME_RANGES,
} from "@/views/history/history-search";
import useHistoryFetchingStatus from "@/views/history/use-history-fetching-status";
import DownloadControl from "./download-control";
import "./chats-history-header.css";

export interface ChatsHistoryHeaderProps {
  search?: HistorySearch;
  /** There is no search field if this is undefined. */
  onSearchChange?: (change: Partial<HistorySearch>) => void;
  /** Progress or number of results of the search. */
  searchingTip?: string | undefined;
  /** In percent. */
  searchProgress?: number;
  selectedChat?: string;
  className?: string;
}

/** Delay in milliseconds after the last key press. */
const SEARCH_DELAY = 500;

/** Search field with filters, and a button for downloading missing messages. */
export default function ChatsHistoryHeader({
  search = NO_SEARCH,
  onSearchChange,
  searchingTip,
  searchProgress = 0,
  selectedChat = "",
  className,
}: ChatsHistoryHeaderProps) {
  const [lang] = useLang();
  // Serves two purposes: it disables the search controls here and is passed on in full to
  // DownloadControl.
  const status = useHistoryFetchingStatus();
  // Keeps its identity as long as onSearchChange does, so a render in between doesn't hand
  // SearchControl a new callback while a delayed change may be waiting.
  const changeText = useCallback((text: string) => onSearchChange?.({ text }), [onSearchChange]);
  // The type parameter ties the name of a filter to the values of its choices, so a time range
  // can't be passed for the scope.
  const renderFilter = <Name extends "scope" | "time" | "fileType">(
    name: Name,
    choices: readonly (readonly [
      value: HistorySearch[Name],
      text: Parameters<typeof lang.string>[0],
    ])[],
  ) => (
    <SelectBox
      value={search[name]}
      options={choices.map(([value, text]) => ({ value, label: lang.string(text) }))}
      selectProps={{ disabled: status.fetching }}
      onChange={(chosen) => {
        // The chosen value is looked up among the choices, which gives it back its exact type. A
        // value that isn't among them changes nothing.
        const choice = choices.find(([value]) => value === chosen);
        if (choice) onSearchChange?.({ [name]: choice[0] });
      }}
    />
  );
  return (
    <header className={classes("app-chats-history-header", className)}>
      {onSearchChange && (
        <div className="app-history-search">
          <SearchControl
            autoFocus
            placeholder={lang.string("chats.history.search.placeholder")}
            defaultValue={search.text}
            changeDelay={SEARCH_DELAY}
            disabled={status.fetching}
            onSearchChange={changeText}
          />
          {renderFilter("scope", SCOPES)}
          {renderFilter("time", TIME_RANGES)}
          {renderFilter("fileType", FILE_TYPES)}
        </div>
      )}
      <DownloadControl {...status} selectedChat={selectedChat} isSmall={Boolean(searchingTip)} />
      {searchingTip && (
        <div className="app-history-search-tip" role="status">
          {searchingTip}
          {searchProgress < 100 && (
            <div
              className="progress"
              style={{ "--progress": searchProgress } as React.CSSProperties}
            />
          )}
        </div>
      )}
    </header>
  );
}
