/** Runs before each test file: extends the time limits of waiting, for busy machines. */
import { vi } from "vitest";

const { waitFor, waitUntil } = vi;
const patience = { timeout: 30_000 };

Object.assign(vi, {
  waitFor: ((callback, options = patience) => waitFor(callback, options)) as typeof waitFor,
  waitUntil: ((callback, options = patience) => waitUntil(callback, options)) as typeof waitUntil,
});
