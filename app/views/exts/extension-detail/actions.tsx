import Button from "@/components/button";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { setExtensionDisabled, setExtensionEnabled } from "@/exts/manager";
import { canEnable, canSwitch, openApp, tryUninstallExtension } from "@/exts/ui";
import { isWebAddress } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import useLang from "@/views/common/use-lang";

type Close = () => unknown;

interface Action {
  readonly label: "ext.openApp" | "ext.enable" | "ext.disable" | "ext.uninstall";
  readonly icon: string;
  readonly isOffered: (extension: Extension) => boolean;
  readonly act: (extension: Extension, close: Close) => unknown;
}

const ACTIONS: readonly Action[] = [
  {
    label: "ext.openApp",
    icon: "open-in-app",
    isOffered: (extension) => extension instanceof AppExtension && extension.available,
    act({ name }, close) {
      openApp(name);
      close();
    },
  },
  {
    label: "ext.enable",
    icon: "play-protected-content",
    isOffered: canEnable,
    act: setExtensionEnabled,
  },
  {
    label: "ext.disable",
    icon: "cancel",
    isOffered: (extension) => !extension.disabled && canSwitch(extension),
    act: (extension) => setExtensionDisabled(extension, true),
  },
  {
    label: "ext.uninstall",
    icon: "delete",
    isOffered: ({ isBuildInOrRemote }) => !isBuildInOrRemote,
    act: (extension, close) => tryUninstallExtension(extension, close),
  },
];

/** Returns the web address that a manifest states as a text or as a record with `url`. */
function addressOf(member: unknown): string | undefined {
  const address: unknown = isRecord(member) ? member.url : member;
  if (typeof address !== "string") return undefined;
  // Repositories are often stated as "git+https://…".
  const page = address.replace(/^git\+/, "");
  return isWebAddress(page) ? page : undefined;
}

const repositoryIcon = (address: string): string =>
  /(?:^|\.)github\.com$/.test(new URL(address).hostname) ? "github" : "source-fork";

export default function Actions({ extension, close }: { extension: Extension; close: Close }) {
  const [lang] = useLang();
  const repository = addressOf(extension.repository);
  const links = [
    ["ext.homepage", "home", addressOf(extension.homepage)],
    ["ext.repository", repository && repositoryIcon(repository), repository],
    ["ext.bugs", "bug", addressOf(extension.bugs)],
  ] as const;
  return (
    <div className="app-extension-actions">
      {ACTIONS.filter(({ isOffered }) => isOffered(extension)).map(({ label, icon, act }) => (
        <Button
          key={label}
          className={label === "ext.openApp" ? "primary" : "x-outline"}
          icon={icon}
          label={lang.string(label)}
          onClick={() => act(extension, close)}
        />
      ))}
      {links.map(
        ([label, icon, address]) =>
          address && (
            <Button
              {...CONTENT_MARK}
              key={label}
              className="plain"
              icon={icon}
              label={lang.string(label)}
              url={address}
              target="_blank"
            />
          ),
      )}
    </div>
  );
}
