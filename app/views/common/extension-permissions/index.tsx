import type { HTMLAttributes } from "react";
import { getExtensionAPI, getExtensionAPINameSetByPermissions } from "@/exts/extension-api";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import "./extension-permissions.css";

/** "a.b.c" → "a", "a.b" */
const getParents = (name: string): readonly string[] =>
  [...name.matchAll(/\./g)].map(({ index }) => name.slice(0, index));

/** Returns the names that the list stands for, without those that all extensions may use. */
function expandPermissions(permissions: readonly string[]): readonly string[] {
  const names = getExtensionAPINameSetByPermissions(permissions);
  return [...names].filter(
    (name) =>
      getExtensionAPI(name)?.level !== 0 && !getParents(name).some((parent) => names.has(parent)),
  );
}

interface ExtensionPermissionsProps extends HTMLAttributes<HTMLUListElement> {
  /** Names and patterns, as in a package's manifest. */
  permissions: readonly string[];
}

/** Lists what an extension may do. */
export default function ExtensionPermissions({
  permissions,
  className,
  ...rest
}: ExtensionPermissionsProps) {
  const [lang] = useLang();
  return (
    <ul {...rest} className={classes("app-extension-permissions", className)}>
      {expandPermissions(permissions).map((name) => {
        const text = lang.string(`extApi.${name}`, "");
        return (
          <li key={name}>
            {text} <code>{text ? `(${name})` : name}</code>
          </li>
        );
      })}
    </ul>
  );
}
