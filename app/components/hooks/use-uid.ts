import { useState } from "react";
import fuid from "@/utils/fuid";

/** A unique id that stays the same for the life of a component. */
export default function useUid(): string {
  const [id] = useState(fuid);
  return id;
}
