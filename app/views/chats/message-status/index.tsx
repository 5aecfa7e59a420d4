import { type MouseEvent, memo, useEffect, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import Spinner from "@/components/spinner";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";

/** Most messages arrive sooner: for them no spinner flashes up. */
const LONG = 100;

export interface MessageStatusProps {
  isSending?: boolean;
  isSendFailed?: boolean;
  className?: string;
  handleResendBtnClick?: () => unknown;
  handleDeleteBtnClick?: () => unknown;
}

function useIsLong(isRunning: boolean): boolean {
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    if (!isRunning) return undefined;
    const timer = setTimeout(() => setLong(true), LONG);
    return () => {
      clearTimeout(timer);
      setLong(false);
    };
  }, [isRunning]);
  return isLong;
}

/** Whoever is writing goes on writing after a click here. */
const leaveFocus = (event: MouseEvent): void => event.preventDefault();

/** Whether one's own message is on its way or didn't get there. */
function MessageStatus({
  isSending = false,
  isSendFailed = false,
  className,
  handleResendBtnClick,
  handleDeleteBtnClick,
}: MessageStatusProps) {
  const [lang] = useLang();
  const isLong = useIsLong(isSending);
  if (!isSending && !isSendFailed) return null;
  if (isSending) {
    return (
      <div
        className={classes("app-message-status is-sending", className, {
          "is-sending-long-time": isLong,
        })}
      >
        <Spinner />
      </div>
    );
  }
  const resend = { onMouseDown: leaveFocus, onClick: handleResendBtnClick };
  // After the first click of two, the next unsent message lies under the pointer.
  const remove = {
    onMouseDown: leaveFocus,
    onClick: ({ detail }: MouseEvent) => detail < 2 && handleDeleteBtnClick?.(),
  };
  return (
    <div className={classes("app-message-status is-send-failed", className)}>
      <Icon name="alert-circle-outline" />
      {lang.string("chat.message.sendFailed")}
      <span className="app-message-status-actions">
        <a {...resend} {...pressable(resend, "button")}>
          <Icon name="refresh" />
          {lang.string("chat.message.resend")}
        </a>
        <a {...remove} {...pressable(remove, "button")}>
          <Icon name="delete" />
          {lang.string("common.delete")}
        </a>
      </span>
    </div>
  );
}

export default memo(MessageStatus);
