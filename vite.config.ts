import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";

const browser = {
  enabled: true,
  headless: true,
  screenshotFailures: false,
  provider: playwright({
    launchOptions: { executablePath: process.env.TAVRIX_BROWSER ?? "/usr/bin/chromium" },
  }),
  instances: [{ browser: "chromium" as const }],
};

const minutes = 60_000;

export default defineConfig({
  plugins: [react()],
  resolve: { tsconfigPaths: true },
  test: {
    silent: "passed-only",
    projects: [
      {
        extends: true,
        test: {
          name: "node",
          include: ["{app,host,dev-server,scripts}/**/*.test.{ts,tsx}"],
          exclude: ["**/*.page.test.*"],
        },
      },
      {
        extends: true,
        test: { name: "page", include: ["app/**/*.page.test.{ts,tsx}"], browser },
      },
      {
        extends: true,
        test: {
          name: "application",
          include: ["tests/e2e/**/*.test.ts"],
          testTimeout: minutes,
          hookTimeout: minutes,
          maxWorkers: 4,
        },
      },
      {
        extends: true,
        test: {
          name: "bench",
          include: ["tests/bench/**/*.bench.ts"],
          exclude: ["**/*.page.bench.ts"],
          testTimeout: 10 * minutes,
          hookTimeout: 10 * minutes,
          fileParallelism: false,
        },
      },
      {
        extends: true,
        test: {
          name: "bench-page",
          include: ["tests/bench/**/*.page.bench.ts"],
          testTimeout: 10 * minutes,
          browser,
        },
      },
    ],
  },
});
