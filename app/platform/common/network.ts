/** Every operation on servers that needs neither a user nor the disk. */
export * from "./http";
export * from "./transfer";
