import { useEffect, useState } from "react";
import { type WindowSizeInfo, windowSizeTypeSubject } from "@/utils/window-size-info";

/** Returns the window's size class. Only rerenders when the class changes. */
export default function useWindowSizeType(): WindowSizeInfo {
  const [info, setInfo] = useState(() => windowSizeTypeSubject.value);
  useEffect(() => {
    const subscription = windowSizeTypeSubject.subscribe(setInfo);
    return () => subscription.unsubscribe();
  }, []);
  return info;
}
