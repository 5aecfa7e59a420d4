/**
 * Draws a PNG for each emoji from its vector file, named by its code points without joiners. Existing
 * pictures aren't drawn again.
 */
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { root } from "./setup.mjs";

const sources = join(root, "node_modules/@discordapp/twemoji");
const target = join(root, "media/twemoji/png");
const SIZE = 72;

/** Removes joiners and leading zeros, in which the file names differ. */
export const plainCodePoints = (name) =>
  name
    .split("-")
    .map((code) => code.replace(/^0+/, ""))
    .filter((code) => code !== "200d" && code !== "fe0f")
    .join("-");

/** Vector files by the emoji's plain code points. */
export async function vectorFiles() {
  const folder = join(sources, "dist/svg");
  const names = await readdir(folder);
  return new Map(
    names.map((name) => [plainCodePoints(name.replace(/\.svg$/, "")), join(folder, name)]),
  );
}

async function currentState() {
  const { version } = JSON.parse(await readFile(join(sources, "package.json"), "utf8"));
  return `twemoji ${version}, ${SIZE} px`;
}

/** @returns {Promise<boolean>} whether anything had to be drawn */
export async function drawEmojiPictures() {
  const stamp = join(target, "drawn.txt");
  const state = await currentState();
  if ((await readFile(stamp, "utf8").catch(() => "")) === state) return false;

  const [{ renderAsync }, { default: toolkit }] = await Promise.all([
    import("@resvg/resvg-js"),
    import("emoji-toolkit"),
  ]);
  const vectors = await vectorFiles();
  const names = [...new Set(Object.values(toolkit.emojiList).map((emoji) => emoji.uc_base))];
  const folder = `${target}.${process.pid}`;
  await mkdir(folder, { recursive: true });
  const drawRest = async () => {
    for (let name = names.pop(); name !== undefined; name = names.pop()) {
      const vector = vectors.get(plainCodePoints(name));
      if (!vector) continue;
      const picture = await renderAsync(await readFile(vector, "utf8"), {
        fitTo: { mode: "width", value: SIZE },
        font: { loadSystemFonts: false },
      });
      await writeFile(join(folder, `${name}.png`), picture.asPng());
    }
  };
  await Promise.all(Array.from({ length: availableParallelism() }, drawRest));
  await writeFile(join(folder, "drawn.txt"), state);
  await rm(target, { recursive: true, force: true });
  await rename(folder, target);
  return true;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await drawEmojiPictures();
