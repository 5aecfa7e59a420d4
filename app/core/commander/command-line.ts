export interface CommandCall {
  readonly name: string;
  readonly args: readonly (string | Readonly<Record<string, string>>)[];
}

function parsePiece(line: string): CommandCall {
  const pieces = line.split("/");
  const last = pieces.length > 1 ? pieces.at(-1) : undefined;
  const query = last?.startsWith("?")
    ? [Object.fromEntries(new URLSearchParams(last.slice(1)))]
    : [];
  const [name = "", ...args] = pieces
    .slice(0, pieces.length - query.length)
    .map((piece) => decodeURIComponent(piece));
  return { name, args: [...args, ...query] };
}

/**
 * Parses "name/argument/argument/?key=value|other/…". Splits the line before decoding, so escaped
 * separators stay in their argument. Empty arguments count. Throws an error if an escape is
 * invalid.
 */
export const parseCommandLine = (line: string): readonly CommandCall[] =>
  line.split("|").map(parsePiece);
