/**
 * Inverse discrete cosine transform of an 8 × 8 block, by the algorithm of Arai, Agui and Nakajima.
 */
const weights = [0, 1, 2, 3, 4, 5, 6, 7].map((index) =>
  index === 0 ? 1 : Math.cos((index * Math.PI) / 16) * Math.SQRT2,
);
/** The algorithm's scale factors, divided by eight for both dimensions. */
const scales = Float32Array.from({ length: 64 }, (_, index) => {
  return ((weights[index >> 3] ?? 0) * (weights[index & 7] ?? 0)) / 8;
});
const work = new Float32Array(64);

function transformLine(at: number, step: number) {
  const read = (index: number) => work[at + index * step] ?? 0;
  const sum04 = read(0) + read(4);
  const difference04 = read(0) - read(4);
  const sum26 = read(2) + read(6);
  const difference26 = (read(2) - read(6)) * Math.SQRT2 - sum26;
  const even0 = sum04 + sum26;
  const even3 = sum04 - sum26;
  const even1 = difference04 + difference26;
  const even2 = difference04 - difference26;

  const sum53 = read(5) + read(3);
  const difference53 = read(5) - read(3);
  const sum17 = read(1) + read(7);
  const difference17 = read(1) - read(7);
  const shared = (difference53 + difference17) * 1.847759065;
  const odd0 = sum17 + sum53;
  const odd1 = shared - difference53 * 2.61312593 - odd0;
  const odd2 = (sum17 - sum53) * Math.SQRT2 - odd1;
  const odd3 = shared - difference17 * 1.0823922 - odd2;

  work[at] = even0 + odd0;
  work[at + 7 * step] = even0 - odd0;
  work[at + step] = even1 + odd1;
  work[at + 6 * step] = even1 - odd1;
  work[at + 2 * step] = even2 + odd2;
  work[at + 5 * step] = even2 - odd2;
  work[at + 3 * step] = even3 + odd3;
  work[at + 4 * step] = even3 - odd3;
}

export function transformBlock(
  coefficients: Int16Array,
  from: number,
  quantization: Uint16Array,
  samples: Uint8ClampedArray,
  to: number,
  stride: number,
): void {
  for (let index = 0; index < 64; index++)
    work[index] =
      (coefficients[from + index] ?? 0) * (quantization[index] ?? 0) * (scales[index] ?? 0);
  for (let column = 0; column < 8; column++) transformLine(column, 8);
  for (let row = 0; row < 8; row++) {
    transformLine(row * 8, 1);
    for (let column = 0; column < 8; column++)
      samples[to + row * stride + column] = (work[row * 8 + column] ?? 0) + 128;
  }
}
