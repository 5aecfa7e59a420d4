import { md5 as digest } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** Returns lower-case hex. Required by the chat server's protocol, not for security. */
export const md5 = (text: string): string => bytesToHex(digest(utf8ToBytes(text)));
