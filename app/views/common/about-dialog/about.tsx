import { useAtomValue } from "jotai";
import type { AnchorHTMLAttributes, HTMLAttributes, ReactNode } from "react";
import replaceable from "@/components/replaceable";
import config from "@/config";
import { getMediaPath } from "@/core/lang";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import isDarkAtom from "@/views/common/is-dark-atom";
import useLang from "@/views/common/use-lang";
import BuildInfo from "./build-info";
import "./about.css";

/** Package name of the original build. Rebranded builds have another one. */
const OWN_NAME = "tavrix";

interface MaybeLinkProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  children: ReactNode;
}

/** Renders plain text if the build has no URL for the link. */
const MaybeLink = ({ href, children, ...rest }: MaybeLinkProps) =>
  href ? (
    <a {...rest} href={href}>
      {children}
    </a>
  ) : (
    <span>{children}</span>
  );

/** Names the original product in rebranded builds. */
export function PoweredInfo({ children, ...rest }: AnchorHTMLAttributes<HTMLAnchorElement>) {
  const [lang] = useLang();
  return (
    <MaybeLink href={config.ui["about.productUrl"]} {...rest}>
      {lang.string("common.poweredBy")} {children}
    </MaybeLink>
  );
}

const isPoweredByShown = (): boolean => {
  const setting = config.ui["app.showPoweredBy"];
  return setting === "auto" ? config.pkg.name !== OWN_NAME : Boolean(setting);
};

/** Version, links and copyright of the client. */
function About({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  const [lang] = useLang();
  const isDark = useAtomValue(isDarkAtom);
  const { ui, pkg } = config;
  const homepage = lang.string("app.homepage", "") || pkg.homepage;
  const isPoweredBy = isPoweredByShown();
  const hasCopyright = pkg.name === OWN_NAME || isPoweredBy;
  return (
    <div {...rest} className={classes("app-about", className)}>
      <img src={getMediaPath(isDark ? "logo-inverse" : "logo")} alt="logo" />
      <BuildInfo />
      {homepage && (
        <a href={homepage}>
          <strong>{homepage}</strong>
        </a>
      )}
      {pkg.license && (
        <MaybeLink href={ui["license.url"]}>{ui["license.fullname"] || pkg.license}</MaybeLink>
      )}
      {hasCopyright && (
        <MaybeLink href={ui["about.makerUrl"]}>
          {lang.format(
            "common.copyrightFormat",
            formatDate(pkg.buildTime, "yyyy"),
            pkg.company || pkg.displayName,
          )}
        </MaybeLink>
      )}
      {ui.about && <div>{ui.about}</div>}
      <footer>
        <MaybeLink href={ui["about.emojiUrl"]}>Emoji icons by Twemoji with CC-BY 4.0</MaybeLink>
        <MaybeLink href={ui["about.conferenceUrl"]}>Meeting base on Jitsi stable-9457-2</MaybeLink>
        {isPoweredBy && <PoweredInfo>{ui["about.productUrl"]}</PoweredInfo>}
      </footer>
    </div>
  );
}

export default replaceable("views/common/About", About);
