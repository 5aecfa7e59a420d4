import { type MouseEvent, memo, useEffect, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import Spinner from "@/components/spinner";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";

/** Delay in milliseconds before the spinner is shown, because most messages are sent faster. */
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

/** Keeps the focus in the send box. */
const leaveFocus = (event: MouseEvent): void => event.preventDefault();

/** Shows whether the user's own message is being sent or has failed. */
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
  // Ignore the second click of a double click, because the next unsent message has moved under the
  // pointer.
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
