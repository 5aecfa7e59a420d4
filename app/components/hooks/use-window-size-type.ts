import { useEffect, useState } from "react";
import { type WindowSizeInfo, windowSizeTypeSubject } from "@/utils/window-size-info";

/** The window's size class; draws the component anew when the class changes, not at every pixel. */
export default function useWindowSizeType(): WindowSizeInfo {
  const [info, setInfo] = useState(() => windowSizeTypeSubject.value);
  useEffect(() => {
    const subscription = windowSizeTypeSubject.subscribe(setInfo);
    return () => subscription.unsubscribe();
  }, []);
  return info;
}
