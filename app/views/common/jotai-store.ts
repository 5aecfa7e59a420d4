/** The window's one store of atoms: components use it by themselves, everything else through this. */
import { getDefaultStore } from "jotai";

export const jotaiStore = getDefaultStore();
export default jotaiStore;
