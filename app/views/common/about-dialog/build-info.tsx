import { type HTMLAttributes, useRef } from "react";
import replaceable from "@/components/replaceable";
import config, { getSpecialVersionName } from "@/config";
import type { Manifest } from "@/config/manifest";
import platform from "@/platform";
import { formatDate } from "@/utils/date-helper";
import { simplifyVersion } from "@/utils/version";

/** Maximum time in milliseconds between two clicks of a sequence. */
const CLICK_PAUSE = 400;
const CLICKS_FOR_TOOLS = 5;

/** Returns the version and build type, for example "v9.0.debug  [debug]". */
export function describeBuild(
  { displayVersion, version, distributeTime, buildVersion, buildTypes }: Manifest,
  specialVersion: string,
): string {
  const marks = Object.entries(buildTypes).flatMap(([name, isOn]) => (isOn ? `[${name}]` : []));
  return [
    `v${displayVersion || simplifyVersion(version)}`,
    distributeTime && ` (${formatDate(distributeTime, "yyyyMMddhhmm")})`,
    buildVersion && `.${buildVersion}`,
    " ",
    specialVersion && ` for ${specialVersion}`,
    " ",
    ...marks,
  ].join("");
}

/** Version of the client. Five quick clicks on it open the developer tools. */
function BuildInfo(props: HTMLAttributes<HTMLDivElement>) {
  const clicks = useRef({ count: 0, time: 0 });
  const countClick = (): void => {
    const now = performance.now();
    const { count, time } = clicks.current;
    clicks.current = { count: now - time < CLICK_PAUSE ? count + 1 : 1, time: now };
    if (clicks.current.count < CLICKS_FOR_TOOLS || !platform.isDesktop) return;
    shellAPI.currentWindow.openDevTools().catch(console.error);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a gesture for those who support the client, no control
    <div title={`build at ${formatDate(config.pkg.buildTime)}`} onClick={countClick} {...props}>
      {describeBuild(config.pkg, getSpecialVersionName())}
    </div>
  );
}

export default replaceable("views/common/BuildInfo", BuildInfo);
