import { useState } from "react";
import Image, { type ImageProps } from "@/components/image";
import useReconnect from "./use-reconnect";

/** Loads its picture again after a reconnect, if that has failed. Needs a `key` for each address. */
export default function ReloadedImage(props: ImageProps) {
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setFailed] = useState(false);
  useReconnect(hasFailed, () => {
    setFailed(false);
    setAttempt(attempt + 1);
  });
  return <Image key={attempt} {...props} onError={() => setFailed(true)} />;
}
