import { createContext } from "react";

/**
 * True in the history window, where messages are read-only: names aren't links, nothing is marked
 * as unread, and full pictures are only loaded on request.
 */
const HistoryWindowContext = createContext(false);

export default HistoryWindowContext;
