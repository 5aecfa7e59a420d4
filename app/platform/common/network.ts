/** Network operations that depend on neither an account nor the file system. */
export * from "./http";
export * from "./transfer";
