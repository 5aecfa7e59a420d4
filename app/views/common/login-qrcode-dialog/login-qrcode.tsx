import { QRCodeSVG } from "qrcode.react";
import { useEffect, useEffectEvent, useState } from "react";
import Button from "@/components/button";
import EmojiIcon from "@/components/emoji-icon";
import Icon from "@/components/icon";
import config from "@/config";
import { events } from "@/core/events";
import { getMediaPath } from "@/core/lang";
import { onUserLoginOnOtherDevice } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useLoginCode from "./use-login-code";
import "./login-qrcode.css";

export interface LoginQRCodeProps {
  className?: string;
  onRequestClose?: () => unknown;
}

/** Seconds until the dialog closes after a login with the phone. */
const GOODBYE = 3;
const SECOND = 1000;
const SIZE = 300;
const ICON_SIZE = 40;
/** Width of the empty margin that a QR code needs, in modules. */
const MARGIN = 4;

/** Starts a countdown when the account has logged in on another device. -1 until then. */
function useGoodbye(close: () => unknown): [countdown: number, cancel: () => void] {
  const [countdown, setCountdown] = useState(-1);
  const end = useEffectEvent(close);
  useEffect(() => {
    const id = onUserLoginOnOtherDevice(() => setCountdown(GOODBYE));
    return () => events.off(id);
  }, []);
  useEffect(() => {
    if (countdown < 0) return;
    const timer = setTimeout(() => {
      if (countdown > 0) setCountdown(countdown - 1);
      else end();
    }, SECOND);
    return () => clearTimeout(timer);
  }, [countdown]);
  return [countdown, () => setCountdown(-1)];
}

/** Card with the login QR code. The back shows where to get the mobile app. */
export default function LoginQRCode({ className, onRequestClose }: LoginQRCodeProps) {
  const [lang] = useLang();
  const [isTurned, setTurned] = useState(false);
  const [countdown, cancelGoodbye] = useGoodbye(() => onRequestClose?.());
  const isLeaving = countdown >= 0;
  const { code, isRefused, renew } = useLoginCode(!isTurned && !isLeaving);
  const appAddress = config.ui["mobile.getAppUrl"];
  const icon = { src: getMediaPath("icon"), width: ICON_SIZE, height: ICON_SIZE, excavate: true };
  return (
    <div className={classes("app-login-qrcode", className)}>
      <header>
        <strong>{lang.string(isTurned ? "mobile.download.title" : "mobile.login.title")}</strong>
        <Button
          className="small hint--bottom-left"
          icon="close"
          data-hint={lang.string("common.close")}
          onClick={onRequestClose}
        />
      </header>
      <div className={classes("app-login-qrcode-card", { turned: isTurned })}>
        <div className="front" inert={isTurned}>
          {isRefused && (
            <div className="note">
              <EmojiIcon name=":disappointed_relieved:" />
              {lang.string("qrcode.login.fail")}
              <Button icon="refresh" label={lang.string("qrcode.login.refresh")} onClick={renew} />
            </div>
          )}
          {code && (
            <QRCodeSVG
              value={code}
              level="H"
              size={SIZE}
              marginSize={MARGIN}
              fgColor="#1687a7"
              {...(!isLeaving && { imageSettings: icon })}
            />
          )}
        </div>
        <div className="back" inert={!isTurned}>
          {appAddress ? (
            <QRCodeSVG
              value={appAddress}
              level="H"
              size={SIZE}
              marginSize={MARGIN}
              fgColor="#e97878"
            />
          ) : (
            <div className="note">{lang.string("qrcode.login.fail")}</div>
          )}
        </div>
        {isLeaving && (
          <div className="goodbye note" role="status">
            <Icon name="check-circle" />
            <strong>{lang.format("mobile.logined.tip", countdown)}</strong>
          </div>
        )}
      </div>
      <Button
        type="a"
        btnClass=""
        onClick={() => {
          cancelGoodbye();
          setTurned(!isTurned);
        }}
      >
        {lang.string(isTurned ? "mobile.login.tip" : "mobile.download.tip")}
      </Button>
    </div>
  );
}
