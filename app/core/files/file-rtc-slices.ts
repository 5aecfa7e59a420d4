/** The first message of a file, and all later ones, in bytes. */
const FIRST_SLICE = 163_840;
const SLICE = 81_920;
/** A file is read in blocks: a connection that waited for each slice would often stand still. */
const BLOCK = 51 * SLICE;

/** Cuts a file into messages, and reads the next block while the present one is sent. */
export async function* readSlices(file: Blob): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const read = (start: number): Promise<ArrayBuffer> => {
    const block = file.slice(start, start + BLOCK).arrayBuffer();
    // The loop below hears of a failure when it comes there.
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
