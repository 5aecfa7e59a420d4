/** Compares messages that are slow to render with plain text of the same length. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { startClient, stopClients } from "@tests/e2e/harness/client";
import { createGif } from "@tests/gif";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { medianOf, report } from "./ratio";

const CHAT = "1&2";
const ROUNDS = 7;
const WORDS = "What people write on any day, and so on. ";

/**
 * The closing tags use just the first word, without attributes: nest("b id=a", 2) gives <b id=a><b
 * id=a>x</b></b>. Entries can also use this to open two elements and close one.
 */
const nest = (tag: string, depth: number, inner = "x"): string =>
  `${`<${tag}>`.repeat(depth)}${inner}${`</${tag.split(" ")[0]}>`.repeat(depth)}`;

/**
 * Encoding turns a space into %20 and # into %23, which would otherwise break the address.
 * Parentheses stay as they are and could end the Markdown picture, so the content must not have
 * any.
 */
const drawing = (content: string): string =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="3000">${content}</svg>`)}`;
/**
 * Within a picture the columns are XML, so they need the namespace that the HTML message does
 * without.
 */
const COLUMNS = nest('div style="columns:2" xmlns="http://www.w3.org/1999/xhtml"', 26);
const BLUR = '<filter id="a"><feGaussianBlur stdDeviation="200"/></filter>';
const BLURRED = `${BLUR}${'<rect width="3000" height="3000" filter="url(#a)"/>'.repeat(50)}`;

/**
 * The keys become the names of the tests, and the values are sent with the content type "text".
 * The numbers of repetitions decide how much work a message causes.
 */
const MESSAGES: Readonly<Record<string, string>> = {
  "columns in columns": nest('div style="columns:2"', 26),
  "an SVG picture": `![x](${drawing(`<foreignObject width="9" height="9">${COLUMNS}</foreignObject>`)})`,
  "SVG filters": `<svg width="3000" height="3000">${BLURRED}</svg>`,
  blur: nest('div style="filter:blur(50px);width:5000px;height:5000px"', 50),
  shadows: `<p style="text-shadow:${"0 0 99px red,".repeat(60)}0 0 red">${WORDS.repeat(99)}</p>`,
  "cells over many columns": `<table>${'<tr><td colspan="1000" rowspan="9999">x'.repeat(120)}</table>`,
  "many rows below wide cells": `<table>${"<td colspan=9>x".repeat(300)}${"<tr><td>x".repeat(1000)}</table>`,
  "20,000 columns": `<table><tr>${"<td>".repeat(20_000)}</table>`,
  "rows that are filled up": `|${"a|".repeat(300)}\n|${"-|".repeat(300)}\n${"|\n".repeat(1800)}`,
  "signs of emphasis": "*a_".repeat(10_000),
  "brackets without a gap": "[a]".repeat(7000),
  "text that scrolls": nest("marquee", 250),
  "a giant picture": `![x](${createGif(20_000)})`,
  "a long address that is used 5,000 times": `[a]: http://${"x".repeat(50_000)}\n\n${"[a] ".repeat(5000)}`,
  "details in details": nest("details open><summary", 400),
  "signs without a gap": ".0".repeat(25_000),
};

/**
 * These go out as "plain", and so does the text they are compared with.
 */
const PLAIN_MESSAGES: Readonly<Record<string, string>> = {
  "an invitation without an end": `[${"\\[".repeat(40_000)}`,
  "signs without a gap": "\\_".repeat(25_000),
  "Chinese letters with spaces": "中 ".repeat(25_000),
};

const ROWS = [
  ...Object.entries(MESSAGES).map(([name, text]) => [name, "text", text] as const),
  ...Object.entries(PLAIN_MESSAGES).map(([name, text]) => [name, "plain", text] as const),
];

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  // The parentheses make this an assignment to the variable declared above, which the tests and
  // receive share.
  ({ page } = await startClient(server, "mia", { isQuiet: true }));
  await page.evaluate((gid) => {
    location.hash = `#/chats/recents/${gid}`;
  }, CHAT);
  // Hidden chats may hold messages too, so the wait is for one in the visible chat.
  await page.locator(".app-chat:not(.hidden) .app-message-bubble").first().waitFor();
});
afterAll(async () => {
  await stopClients();
  await server.stop();
});

/** Returns the time in milliseconds until a message is shown and the window responds. */
async function receive(text: string, contentType: string): Promise<number> {
  const start = performance.now();
  // The three fields are taken out, and the rest of the message is what the retraction sends back.
  const {
    date: _,
    id,
    index: __,
    ...message
  } = server.actions.write("tom", CHAT, text, { contentType });
  // The element may exist before it is painted, so this alone doesn't end the measurement.
  await page.waitForFunction((own) => document.getElementById(`message-${own}`), id);
  await page.evaluate(async () => {
    // A window that is busy with layout or painting delays its frames, so three of them in a row
    // add that work to the time.
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  });
  const time = performance.now() - start;
  // Removes the message for the next measurement.
  server.actions.ask("tom", "messageretract", [[{ ...message, deleted: true }]]);
  // The next round must find the chat without this message, or slow content would stay on the page
  // and also burden the plain text.
  await page.locator(`#message-${id} .app-message-bubble`).waitFor({ state: "detached" });
  return time;
}

test.each(ROWS)("%s, as %s", async (name, contentType, text) => {
  // The words have 41 characters. A text of 100 characters takes three repetitions, 123
  // characters, which are cut to 100, so both messages have the same length.
  const plain = WORDS.repeat(Math.ceil(text.length / WORDS.length)).slice(0, text.length);
  const [own, base]: [number[], number[]] = [[], []];
  // Plain and slow messages alternate, and the median of seven rounds ignores a single outlier.
  for (let round = 0; round < ROUNDS; round++) {
    base.push(await receive(plain, contentType));
    own.push(await receive(text, contentType));
  }
  report(`${name}, beside plain words`, medianOf(own) / medianOf(base), 1.5);
});
