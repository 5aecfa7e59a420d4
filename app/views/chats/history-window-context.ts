import { createContext } from "react";

/**
 * True in the history window, where messages are only read: names lead nowhere, nothing is marked as
 * unread, and whole pictures are loaded on request.
 */
const HistoryWindowContext = createContext(false);

export default HistoryWindowContext;
