import { useEffect, useRef, useState } from "react";
import { showMessager } from "@/components/messager";
import { lang } from "@/core/lang";

export interface Saving {
  readonly isSaving: boolean;
  /** Why the last attempt failed; empty when it didn't. */
  readonly failure: string;
  clearFailure(): void;
  /** Whether the request succeeded. */
  save(request: () => Promise<unknown>): Promise<boolean>;
}

/** Sends what a dialog's form holds. A failure is also told to people who have closed it meanwhile. */
export default function useSaving(vagueFailure: string): Saving {
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState("");
  const isShown = useRef(false);
  const focused = useRef<Element>(null);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  useEffect(() => {
    if (isSaving || failure === "" || document.activeElement !== document.body) return;
    // It was disabled meanwhile.
    if (focused.current instanceof HTMLElement) focused.current.focus();
  }, [isSaving, failure]);
  return {
    isSaving,
    failure,
    clearFailure: () => setFailure(""),
    async save(request) {
      focused.current = document.activeElement;
      setFailure("");
      setSaving(true);
      try {
        await request();
        return true;
      } catch (error) {
        const text = lang.error(error) || vagueFailure;
        if (isShown.current) setFailure(text);
        else showMessager(text, { type: "danger", icon: "alert" });
        return false;
      } finally {
        setSaving(false);
      }
    },
  };
}
