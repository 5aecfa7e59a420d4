import { useState } from "react";
import fuid from "@/utils/fuid";

/** Returns a unique id that doesn't change while the component is mounted. */
export default function useUid(): string {
  const [id] = useState(fuid);
  return id;
}
