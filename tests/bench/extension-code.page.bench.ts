/*
 * Runs one CPU-heavy function twice, once evaluated as the code of an extension and once as an
 * ordinary script element, and compares their times. Both are built from the same source text, so
 * a difference comes from the way the code is evaluated.
 */
import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { connectTestExtensions } from "@/exts/testing/connect";
import { evalCodeFromFile } from "@/exts/vext";
import { files } from "@/platform/testing/bridge";
import { compare } from "./ratio";

/** Uses names of the language in each step: with a slow lookup it would take many times as long. */
const code = `"use strict";
function count() {
  const words = new Map();
  for (let step = 0; step < 1_000_000; step += 1) {
    const word = String(Math.floor(step / 3) % 1000);
    words.set(word, (words.get(word) ?? 0) + Number(word));
  }
  return Array.from(words.values()).reduce((sum, value) => sum + value, 0);
}
`;

test("a loop in extension code against a plain script", async () => {
  connectTestExtensions()("loop", { buildIn: {} });
  files.set("/loop.js", new TextEncoder().encode(`${code} module.exports = count;`));
  const own = evalCodeFromFile("loop", "/loop.js") as () => number;
  const script = document.createElement("script");
  // The function around the code keeps count out of the global scope, and only countPlainly is
  // visible outside.
  script.textContent = `(() => { ${code} window.countPlainly = count; })();`;
  document.head.append(script);
  const plain = Reflect.get(window, "countPlainly") as () => number;
  // Equal results show that both did the same work before their times are compared.
  expect(own()).toBe(plain());
  await compare({
    name: "a loop in extension code against a plain script",
    baseline: plain,
    subject: own,
    atMost: 1.2,
    rounds: 15,
  });
});
