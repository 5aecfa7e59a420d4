import { type MouseEvent, type ReactNode, useEffect, useState, useSyncExternalStore } from "react";
import Button from "@/components/button";
import { classes } from "@/utils/html-helper";
import { ListenerSet } from "@/utils/listener-set";
import type { ModalAction } from "./actions";

export type ActionHandler = (action: ModalAction, event: MouseEvent<HTMLElement>) => unknown;

/** Disabled button types by dialog id. */
const disabledTypes = new Map<string, ReadonlyMap<string, boolean>>();
const changes = new ListenerSet<[]>();

const subscribe = (listener: () => void): (() => void) => {
  const { unsubscribe } = changes.add(listener);
  return unsubscribe;
};

/** Disables or enables the buttons of a type while their dialog is open. */
export function disableModalAction(dialogID: string, type: string, isDisabled = true): void {
  const before = disabledTypes.get(dialogID);
  if (before?.get(type) === isDisabled) return;
  disabledTypes.set(dialogID, new Map(before).set(type, isDisabled));
  changes.call();
}

/** Longer actions show a loading state. In milliseconds. */
const PATIENCE = 300;

interface ModalFooterProps {
  dialogID: string;
  actions: readonly ModalAction[];
  press: ActionHandler;
  children?: ReactNode;
}

export default function ModalFooter({ dialogID, actions, press, children }: ModalFooterProps) {
  const disabled = useSyncExternalStore(subscribe, () => disabledTypes.get(dialogID));
  useEffect(() => () => void disabledTypes.delete(dialogID), [dialogID]);
  const [running, setRunning] = useState<ModalAction | null>(null);
  const run = async (action: ModalAction, event: MouseEvent<HTMLElement>): Promise<void> => {
    const timer = setTimeout(setRunning, PATIENCE, action);
    try {
      await press(action, event);
    } finally {
      clearTimeout(timer);
      setRunning(null);
    }
  };
  return (
    <div className="footer toolbar -relative">
      {children}
      {actions.map((action, index) => (
        <Button
          key={action.id ?? `${action.type}-${index}`}
          className={classes("-rounded", action.className, `action-${action.type}`)}
          icon={action === running ? "loading spin" : null}
          label={action.label}
          title={typeof action.label === "string" ? action.label : undefined}
          disabled={
            action === running || (disabled?.get(action.type ?? "") ?? action.disabled ?? false)
          }
          onClick={(event) => run(action, event)}
        />
      ))}
    </div>
  );
}
