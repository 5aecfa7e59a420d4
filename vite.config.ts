import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";

export default defineConfig({
  plugins: [react()],
  resolve: { tsconfigPaths: true },
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: "node",
          include: ["{app,host,dev-server,scripts,tests/unit}/**/*.test.{ts,tsx}"],
          exclude: ["**/*.page.test.*"],
          environment: "node",
        },
      },
      {
        extends: true,
        test: {
          name: "page",
          include: ["app/**/*.page.test.{ts,tsx}"],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium" },
            }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
    ],
  },
});
