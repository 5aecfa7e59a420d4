/*
 * Checks the values that `readCommandLine` returns for good arguments, and the message of one line
 * that it throws for mistakes.
 */
import { expect, test } from "vitest";
import { readCommandLine } from "./command-line";

test("options are converted to their types", () => {
  // Covers both ways to give a value, with a space and with "=". Port 0 must not be lost as if it
  // were missing.
  const args = ["--port", "0", "--scheme=on", "--version", "7.2.beta", "--upload-limit", "1000"];
  const read = { port: 0, scheme: true, version: "7.2.beta", uploadLimit: 1000 };
  expect(readCommandLine(args)).toEqual(read);
});

test.each([
  [["--people", "50001"], '--people takes a whole number from 0 to 50000, not "50001".'],
  [["--cipher", "yes"], '--cipher takes "on" or "off", not "yes".'],
  [["--version", "new"], '--version takes a version, for instance "8.0", not "new".'],
  [["--colour", "red"], "Unknown option '--colour'. --help lists the options."],
  [["here"], "Unexpected argument 'here'."],
])("%j is rejected with a message in one line", (args, line) => {
  expect(() => readCommandLine(args)).toThrow(line);
  try {
    readCommandLine(args);
  } catch (error) {
    expect(String(error)).not.toContain("\n");
  }
});
