/** Returns the connections that transfer a chat's files. */
import { useEffect, useState } from "react";
import { events } from "@/core/events";
import { fileRTCReceiveManager, fileRTCSendManager } from "@/core/files/file-rtc-managers";
import {
  type FileRTCReceiver,
  RESPONDER_CHANNEL_STATUS_CHANGE_EVENT,
} from "@/core/files/file-rtc-receiver";
import {
  type FileRTCSender,
  INITIATOR_CHANNEL_STATUS_CHANGE_EVENT,
} from "@/core/files/file-rtc-sender";

/**
 * Reads the peer for the first render and again at each status event of this chat. `event` and
 * `find` must keep their identity between renders, or the effect would subscribe anew each time.
 */
function usePeer<Peer>(
  cgid: string,
  event: string,
  find: (cgid: string) => Peer | undefined,
): Peer | undefined {
  const [peer, setPeer] = useState(() => find(cgid));
  useEffect(() => {
    // The peer is wrapped in a function because React would call a bare function value as an
    // updater.
    const update = () => setPeer(() => find(cgid));
    const id = events.on(`${event}.${cgid}`, update);
    // Catches a change that happened between rendering and subscribing. It has to follow the
    // subscription, or a change between the two could be missed.
    update();
    return () => events.off(id);
  }, [cgid, event, find]);
  return peer;
}

/**
 * The manager's method is passed on without its object, so it must work without `this`. The same
 * holds for the receiver below.
 */
export const useRTCSender = (cgid: string): FileRTCSender | undefined =>
  usePeer(cgid, INITIATOR_CHANNEL_STATUS_CHANGE_EVENT, fileRTCSendManager.getRTCSender);

export const useRTCReceiver = (cgid: string): FileRTCReceiver | undefined =>
  usePeer(cgid, RESPONDER_CHANNEL_STATUS_CHANGE_EVENT, fileRTCReceiveManager.getRTCReceiver);
