/*
 * Turns the progress reports for one file into React state. A report supplies only the fraction;
 * offset, speed and remaining time are read from the peer at that moment. The `listen` argument
 * hides how senders and receivers differ in subscribing, and the function it returns becomes the
 * effect's cleanup.
 */
import { useEffect, useState } from "react";
import type { Stop } from "@/core/events";
import type { FileRTCBase, TransferProgressListener } from "@/core/files/file-rtc-base";

export interface TransferProgress {
  /** Transferred bytes. */
  readonly offset: number;
  /** Bytes per second. */
  readonly speed: number;
  /** In seconds. */
  readonly remainingTime: number;
  readonly percent: number;
}

const read = (peer: FileRTCBase | undefined, id: string, percent: number): TransferProgress => ({
  offset: peer?.getOffset(id) ?? 0,
  speed: peer?.getSpeed(id) ?? 0,
  remainingTime: peer?.getRemainingTime(id) ?? 0,
  percent,
});

/** Returns the progress of a file. The connection may not exist yet. */
export function useTransferProgress<Peer extends FileRTCBase>(
  peer: Peer | undefined,
  id: string,
  listen: (peer: Peer, id: string, listener: TransferProgressListener) => Stop,
): TransferProgress {
  const [progress, setProgress] = useState(() => read(peer, id, 0));
  useEffect(
    () => peer && listen(peer, id, (fraction) => setProgress(read(peer, id, fraction * 100))),
    [peer, id, listen],
  );
  return progress;
}
