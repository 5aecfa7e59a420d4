/** The default atom store of the window, for code outside of components. */
import { getDefaultStore } from "jotai";

export const jotaiStore = getDefaultStore();
export default jotaiStore;
