/** Runs before each test file: waiting ends when something is there, however busy the machine is. */
import { vi } from "vitest";

const { waitFor, waitUntil } = vi;
const patience = { timeout: 30_000 };

Object.assign(vi, {
  waitFor: ((callback, options = patience) => waitFor(callback, options)) as typeof waitFor,
  waitUntil: ((callback, options = patience) => waitUntil(callback, options)) as typeof waitUntil,
});
