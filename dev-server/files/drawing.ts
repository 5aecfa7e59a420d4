import type { Motif } from "@dev-server/company/attachments";
import { mix, pick } from "@dev-server/company/seed";

type Draw = (width: number, height: number, seed: number) => string;

const PALETTES = [
  ["#fde7c8", "#f6b48f", "#c9738a", "#7d5a86", "#463f66"],
  ["#d9f0f2", "#9fd3d8", "#5fa8b4", "#3b7688", "#234a5c"],
  ["#fff3d6", "#ffd58a", "#f2a65a", "#bf6b45", "#6e3f37"],
  ["#e7ecfb", "#b9c6f0", "#8496d9", "#5566b0", "#31407d"],
] as const;

const MOTIFS: Record<Motif, Draw> = {
  hills,
  chart,
  screen,
  plan,
  city,
  desk,
  parrot,
};

export const isMotif = (name: string): name is Motif => Object.hasOwn(MOTIFS, name);

export function drawPicture(motif: Motif, width: number, height: number, seed: number): string {
  return svg(width, height, MOTIFS[motif](width, height, seed));
}

/** A simple portrait. The seed decides hair, skin and shirt. */
export function drawPortrait(seed: number, isWoman: boolean): string {
  const skin = pick(["#f6d3b5", "#eebf9a", "#d99f76", "#a9714b", "#f9dcc4"], seed, 1);
  const hair = pick(["#2b2522", "#4a342a", "#6e4b33", "#1d1f26", "#a8703d", "#8d8a88"], seed, 2);
  const shirt = pick(["#3f7fbf", "#c2574f", "#4e9a78", "#8465a8", "#d59a3c", "#5d6b7a"], seed, 3);
  const ground = pick(["#dcebf7", "#f6e3dc", "#e0f0e6", "#ece4f4", "#f8eed8", "#e6e9ee"], seed, 4);
  const glasses =
    mix(seed, 5) % 4 === 0
      ? '<g fill="none" stroke="#3a3a44" stroke-width="2.4"><circle cx="55" cy="64" r="8"/><circle cx="77" cy="64" r="8"/><path d="M63 64h6"/></g>'
      : "";
  const long = `<path d="M34 62c-4-34 68-38 64 2 2 22 4 34-2 42H38c-8-10-6-26-4-44z" fill="${hair}"/>`;
  const short = `<path d="M40 60c-6-30 58-32 52 0-4-6-8-12-14-14-12 4-26 4-34 2-2 4-4 8-4 12z" fill="${hair}"/>`;
  const fringe = `<path d="M41 60c-2-34 52-34 50 0-8-4-15-9-19-15-6 8-19 13-31 15z" fill="${hair}"/>`;
  return svg(
    132,
    132,
    `<g transform="translate(-17 -26) scale(1.26)"><rect width="132" height="132" fill="${ground}"/>${isWoman ? long : ""}
    <path d="M18 140c0-30 22-40 48-40s48 10 48 40z" fill="${shirt}"/>
    <path d="M56 84h20v18c-6 8-14 8-20 0z" fill="${skin}" style="filter:brightness(.95)"/>
    <ellipse cx="66" cy="66" rx="23" ry="27" fill="${skin}"/>
    ${isWoman ? fringe : short}
    <circle cx="56" cy="65" r="2.6" fill="#33302f"/><circle cx="76" cy="65" r="2.6" fill="#33302f"/>
    <path d="M58 78c4 5 12 5 16 0" fill="none" stroke="#8c4a3c" stroke-width="2.4" stroke-linecap="round"/>${glasses}</g>`,
  );
}

function svg(width: number, height: number, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`;
}

const rect = (x: number, y: number, w: number, h: number, fill: string, round = 0) =>
  `<rect x="${x.toFixed(1)}" y="${y.toFixed(1)}" width="${w.toFixed(1)}" height="${h.toFixed(1)}" rx="${round}" fill="${fill}"/>`;

/** A pseudo-random number from 0 to 1. */
const chance = (...parts: number[]) => mix(...parts) / 2 ** 32;

function hills(width: number, height: number, seed: number): string {
  const colours = pick(PALETTES, seed, 1);
  const sun = `<circle cx="${width * (0.2 + chance(seed, 2) * 0.6)}" cy="${height * 0.3}" r="${height * 0.09}" fill="#fff" opacity=".85"/>`;
  const ranges = colours.slice(1).map((colour, range) => {
    const base = height * (0.42 + range * 0.15);
    const points = Array.from({ length: 41 }, (_, at) => {
      const x = (width * at) / 40;
      const wave = Math.sin(at * (0.28 + range * 0.06) + chance(seed, range) * 9);
      const rough = chance(seed, range, at) * height * 0.03;
      return `${x.toFixed(1)},${(base - wave * height * 0.07 - rough).toFixed(1)}`;
    });
    return `<polygon points="0,${height} ${points.join(" ")} ${width},${height}" fill="${colour}"/>`;
  });
  return rect(0, 0, width, height, colours[0]) + sun + ranges.join("");
}

function chart(width: number, height: number, seed: number): string {
  const colours = pick(PALETTES, seed, 1);
  const left = width * 0.08;
  const bottom = height * 0.86;
  const step = (width * 0.86) / 12;
  const lines = [0, 1, 2, 3, 4].map((line) =>
    rect(left, bottom - line * height * 0.17, width * 0.86, 1.5, "#e3e7ec"),
  );
  const values = Array.from({ length: 12 }, (_, at) => 0.2 + at * 0.035 + chance(seed, at) * 0.3);
  const bars = values.map((value, at) => {
    const high = value * height * 0.9;
    return rect(left + at * step + step * 0.2, bottom - high, step * 0.6, high, colours[2], 4);
  });
  const points = values.map(
    (value, at) => `${left + (at + 0.5) * step},${bottom - (value * 0.6 + 0.25) * height * 0.8}`,
  );
  return [
    rect(0, 0, width, height, "#ffffff"),
    rect(left, height * 0.06, width * 0.26, height * 0.035, "#3a4250", 4),
    rect(left, height * 0.115, width * 0.16, height * 0.02, "#b6bec9", 3),
    ...lines,
    ...bars,
    `<polyline points="${points.join(" ")}" fill="none" stroke="${colours[4]}" stroke-width="${height * 0.007}" stroke-linejoin="round"/>`,
  ].join("");
}

function screen(width: number, height: number, seed: number): string {
  const [, light, middle, strong] = pick(PALETTES, seed, 1);
  const rows = Array.from({ length: 9 }, (_, at) => {
    const y = height * (0.13 + at * 0.092);
    const shade = at === 2 ? light : "#ffffff";
    return [
      rect(width * 0.055, y, width * 0.24, height * 0.08, shade, 6),
      `<circle cx="${width * 0.08}" cy="${y + height * 0.04}" r="${height * 0.024}" fill="${at % 3 ? middle : strong}"/>`,
      rect(
        width * 0.105,
        y + height * 0.022,
        width * (0.07 + chance(seed, at) * 0.09),
        height * 0.014,
        "#4b5563",
        3,
      ),
      rect(
        width * 0.105,
        y + height * 0.047,
        width * (0.1 + chance(seed, at, 2) * 0.07),
        height * 0.01,
        "#c3c9d2",
        3,
      ),
    ].join("");
  });
  const bubbles = Array.from({ length: 7 }, (_, at) => {
    const wide = width * (0.16 + chance(seed, at, 5) * 0.24);
    const own = mix(seed, at, 6) % 3 === 0;
    const x = own ? width * 0.96 - wide : width * 0.34;
    return rect(x, height * (0.14 + at * 0.105), wide, height * 0.08, own ? light : "#eef1f5", 10);
  });
  return [
    rect(0, 0, width, height, "#f7f8fa"),
    rect(0, 0, width * 0.045, height, strong),
    rect(width * 0.3, 0, width * 0.7, height, "#ffffff"),
    rect(width * 0.34, height * 0.04, width * 0.18, height * 0.03, "#2f3744", 4),
    ...rows,
    ...bubbles,
    rect(width * 0.32, height * 0.89, width * 0.66, height * 0.08, "#f1f3f6", 8),
  ].join("");
}

function plan(width: number, height: number, seed: number): string {
  const colours = pick(PALETTES, seed, 1);
  const places = [
    [0.08, 0.4],
    [0.36, 0.14],
    [0.36, 0.66],
    [0.66, 0.4],
  ] as const;
  const boxes = places.map(([x, y], at) => {
    const colour = colours[1 + (at % 2)] ?? colours[1];
    return (
      rect(width * x, height * y, width * 0.2, height * 0.18, colour, 12) +
      rect(width * (x + 0.03), height * (y + 0.05), width * 0.12, height * 0.025, "#ffffff", 4) +
      rect(width * (x + 0.03), height * (y + 0.1), width * 0.08, height * 0.018, "#ffffff", 4)
    );
  });
  const line = (from: number, to: number) => {
    const [a, b] = [places[from] ?? places[0], places[to] ?? places[0]];
    const [x, y] = [width * (a[0] + 0.2), height * (a[1] + 0.09)];
    const [u, v] = [width * b[0], height * (b[1] + 0.09)];
    return `<path d="M${x} ${y}C${(x + u) / 2} ${y} ${(x + u) / 2} ${v} ${u} ${v}" fill="none" stroke="${colours[4]}" stroke-width="${height * 0.008}"/><circle cx="${u}" cy="${v}" r="${height * 0.014}" fill="${colours[4]}"/>`;
  };
  const lines = [line(0, 1), line(0, 2), line(1, 3), line(2, 3)];
  return rect(0, 0, width, height, "#fcfcfa") + lines.join("") + boxes.join("");
}

function city(width: number, height: number, seed: number): string {
  const [sky, , middle, dark, darkest] = pick(PALETTES, seed, 1);
  const houses = Array.from({ length: 16 }, (_, at) => {
    const wide = width / 15;
    const high = height * (0.25 + chance(seed, at) * 0.5);
    const x = at * wide - wide * 0.3;
    const windows = Array.from({ length: Math.floor(high / (height * 0.06)) * 3 }, (_, n) => {
      const lit = mix(seed, at, n) % 3 === 0 ? "#ffe9a8" : dark;
      const left = x + wide * (0.16 + (n % 3) * 0.25);
      const top = height - high + height * (0.03 + Math.floor(n / 3) * 0.055);
      return rect(left, top, wide * 0.15, height * 0.028, lit);
    });
    return rect(x, height - high, wide * 0.92, high, darkest) + windows.join("");
  });
  const moon = `<circle cx="${width * 0.8}" cy="${height * 0.16}" r="${height * 0.06}" fill="#fff" opacity=".9"/>`;
  return (
    rect(0, 0, width, height, middle) +
    rect(0, 0, width, height * 0.35, sky) +
    moon +
    houses.join("")
  );
}

function desk(width: number, height: number, seed: number): string {
  const [pale, light, middle, dark, darkest] = pick(PALETTES, seed, 1);
  const mug = width * (0.12 + chance(seed, 2) * 0.1);
  return [
    rect(0, 0, width, height, pale),
    rect(0, height * 0.7, width, height * 0.3, dark),
    rect(width * 0.32, height * 0.2, width * 0.4, height * 0.42, darkest, 12),
    rect(width * 0.34, height * 0.225, width * 0.36, height * 0.365, light, 4),
    rect(width * 0.5, height * 0.62, width * 0.04, height * 0.08, darkest),
    rect(width * 0.44, height * 0.69, width * 0.16, height * 0.02, darkest, 4),
    rect(mug, height * 0.6, width * 0.07, height * 0.12, "#ffffff", 6),
    `<circle cx="${mug + width * 0.075}" cy="${height * 0.655}" r="${height * 0.03}" fill="none" stroke="#fff" stroke-width="${height * 0.012}"/>`,
    `<path d="M${width * 0.84} ${height * 0.7}v-${height * 0.2}c-${width * 0.08} -${height * 0.05} -${width * 0.05} -${height * 0.2} 0 -${height * 0.24}c${width * 0.05} ${height * 0.04} ${width * 0.08} ${height * 0.19} 0 ${height * 0.24}" fill="${middle}" stroke="${darkest}" stroke-width="3"/>`,
    rect(width * 0.81, height * 0.66, width * 0.06, height * 0.08, "#c9764f", 4),
  ].join("");
}

/** A green parrot on a window sill. */
function parrot(width: number, height: number, seed: number): string {
  const [sky, light, middle, , dark] = pick(PALETTES, seed, 1);
  const scale = Math.min(width / 120, height / 90);
  const bird = [
    '<path d="M56 44c-8 14-10 30-6 42l6-2c2-12 6-26 12-34z" fill="#2f8f4e"/>',
    '<ellipse cx="64" cy="42" rx="13" ry="20" fill="#47b35f" transform="rotate(14 64 42)"/>',
    '<path d="M58 34c-8 8-10 22-5 32 8-6 13-18 12-30z" fill="#2f8f4e"/>',
    '<circle cx="71" cy="22" r="10.5" fill="#5cc873"/><path d="M63 15c4-6 12-6 16-1-5 3-11 4-16 1z" fill="#e0484a"/>',
    '<path d="M80 18c7 1 8 8 4 13-1-4-3-6-6-7z" fill="#f2b33d"/>',
    '<circle cx="74" cy="20" r="3.4" fill="#fff"/><circle cx="74.6" cy="20.2" r="1.7" fill="#222"/>',
    '<path d="M62 61v6m6-7v6" stroke="#c98a2b" stroke-width="2.4" stroke-linecap="round"/>',
  ];
  return [
    rect(0, 0, width, height, sky),
    `<circle cx="${width * 0.2}" cy="${height * 0.24}" r="${height * 0.08}" fill="#fff"/>`,
    rect(0, height * 0.5, width * 0.18, height * 0.5, light),
    rect(width * 0.2, height * 0.38, width * 0.12, height * 0.62, middle),
    rect(width * 0.8, height * 0.44, width * 0.2, height * 0.56, light),
    rect(0, height * 0.74, width, height * 0.26, "#f4efe6"),
    rect(0, height * 0.74, width, height * 0.03, dark),
    `<g transform="translate(${width * 0.5 - 64 * scale} ${height * 0.74 - 66 * scale}) scale(${scale})">${bird.join("")}</g>`,
  ].join("");
}
