import { md5 as digest } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** In lower-case hex. Chat servers ask for it; it protects nothing by itself. */
export const md5 = (text: string): string => bytesToHex(digest(utf8ToBytes(text)));
