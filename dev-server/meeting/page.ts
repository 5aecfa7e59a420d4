/** Video calls between a few people, in place of a conference server. */
import { holdMeeting } from "./script";

/** The path is the number of the meeting. */
export const MEETING_PATH = /^\/\d+$/;

/**
 * Inserting a function into a template yields its source text, so the browser gets the body of
 * holdMeeting() and calls it at once. The script finds its elements by the ids `tiles`, `mute`,
 * `camera`, `share` and `leave`, which must therefore stay the same in both places. It has to
 * stand after these elements, because it looks up the buttons while the page is still loading.
 * Images without a source are hidden, since each tile starts with one.
 */
export const MEETING_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Meeting</title>
<style>
  html, body { height: 100%; margin: 0; }
  body { display: flex; flex-direction: column; background: #1d2126; color: #fff; font: 14px system-ui; }
  #tiles { flex: 1; min-height: 0; display: grid; gap: 8px; padding: 8px;
    grid-template-columns: repeat(auto-fit, minmax(280px, 1fr)); }
  figure { position: relative; display: grid; place-items: center; min-height: 0; margin: 0;
    background: #333a44; border-radius: 8px; overflow: hidden; }
  figure img { width: 128px; border-radius: 50%; }
  figure img:not([src]) { display: none; }
  video { position: absolute; width: 100%; height: 100%; }
  figcaption { position: absolute; left: 8px; bottom: 8px; padding: 2px 8px; border-radius: 4px;
    background: #0008; }
  footer { display: flex; justify-content: center; gap: 12px; padding: 8px; }
  button { height: 40px; padding: 0 20px; border: 0; border-radius: 20px; font: inherit;
    background: #3f4753; color: #fff; }
  button[aria-pressed="true"] { background: #fff; color: #1d2126; }
  #leave { background: #c62f2f; }
</style>
<main id="tiles"></main>
<footer>
  <button id="mute">Mute</button>
  <button id="camera">Camera off</button>
  <button id="share">Share a screen</button>
  <button id="leave">Leave</button>
</footer>
<script>(${holdMeeting})()</script>
</html>
`;
