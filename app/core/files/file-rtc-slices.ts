/** Size of a file's first message and of all later ones, in bytes. */
const FIRST_SLICE = 163_840;
const SLICE = 81_920;
/**
 * Files are read in large blocks, because reading each slice separately would slow down the
 * transfer.
 */
const BLOCK = 51 * SLICE;

/** Splits a file into messages. Reads the next block while the current one is being sent. */
export async function* readSlices(file: Blob): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const read = (start: number): Promise<ArrayBuffer> => {
    const block = file.slice(start, start + BLOCK).arrayBuffer();
    // Prevents an unhandled rejection. The loop below gets the error when it awaits the block.
    block.catch(() => {});
    return block;
  };
  let next = read(0);
  for (let start = 0; start === 0 || start < file.size; start += BLOCK) {
    const block = await next;
    if (start + BLOCK < file.size) next = read(start + BLOCK);
    let offset = 0;
    do {
      const length = start + offset === 0 ? FIRST_SLICE : SLICE;
      yield new Uint8Array(block, offset, Math.min(length, block.byteLength - offset));
      offset += length;
    } while (offset < block.byteLength);
  }
}
