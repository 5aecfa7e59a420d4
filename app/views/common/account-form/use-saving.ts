import { useEffect, useRef, useState } from "react";
import { showToast } from "@/components/messager";
import { lang } from "@/core/lang";

export interface Saving {
  readonly isSaving: boolean;
  /** Error message of the last attempt. Empty if there was none. */
  readonly failure: string;
  clearFailure(): void;
  /** Returns whether the request succeeded. */
  save(request: () => Promise<unknown>): Promise<boolean>;
}

/**
 * Sends the data of a form. If the form was closed in the meantime, an error is shown as a toast.
 */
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
    const { current: field } = focused;
    if (isSaving || failure === "" || !document.activeElement?.contains(field)) return;
    // Return the focus to the element, which was disabled while saving.
    if (field instanceof HTMLElement) field.focus();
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
        else showToast(text, { type: "danger", icon: "alert" });
        return false;
      } finally {
        setSaving(false);
      }
    },
  };
}
