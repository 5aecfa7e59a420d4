/**
 * Decides which API entries an extension may use: those that its package requests, if both the
 * user's server and this installation allow them.
 */
import config from "@/config";
import { getCurrentUser } from "@/core/profile";
import {
  getAllAPINameList,
  getExtensionAPICount,
  getExtensionAPINameSetByPermissions,
  isRemovedByPermissions,
} from "@/exts/extension-api";
import { type CheckedExtension, getExtsRuntime } from "@/exts/exts-runtime";

type Names = ReadonlySet<string>;
/** Null grants everything. */
export type PermissionList = readonly string[] | null;

/** The screenshot helper works without a user and outside the usual levels. */
const SNAPSHOT_PERMISSIONS: Names = new Set([
  "node.path",
  "node.child_process",
  "platform",
  "ext.onAttach",
  "ext.onDetach",
  "ext.getExtension",
]);

/** Expands a list to names; null grants all. Repeated only after the list or the registry changed. */
function createExpansion(): (permissions: PermissionList) => Names {
  let state = "";
  let names: Names = new Set();
  return (permissions) => {
    const current = JSON.stringify([getExtensionAPICount(), permissions]);
    if (current === state) return names;
    state = current;
    names = new Set(
      permissions ? getExtensionAPINameSetByPermissions(permissions) : getAllAPINameList(),
    );
    return names;
  };
}

const expandUserList = createExpansion();
const expandSystemList = createExpansion();

/** Undefined without a user, null if the user may use everything. */
export function getUserPermissionList(): PermissionList | undefined {
  const user = getCurrentUser();
  if (!user) return undefined;
  const { backendType } = user;
  const isUnlimited =
    Boolean(pageEnvironment.HOT) ||
    backendType === "quibb" ||
    (config.pkg.name === "kanvoclient" && backendType === "kanvo");
  return isUnlimited ? null : user.permissions;
}

/** What the current user's server allows, or null without a user. */
export function getUserPermissions(): Names | null {
  const list = getUserPermissionList();
  return list === undefined ? null : expandUserList(list);
}

/** What this installation allows. */
export const getSystemConfigPermissions = (): Names => expandSystemList(config.system.permissions);

interface Rights {
  readonly user: Names;
  readonly system: Names;
  readonly names: Names;
}

const rightsOf = new WeakMap<CheckedExtension, Rights>();

/** Names that the extension may use. Null if nobody is logged in or nothing is allowed. */
export function getExtensionPermissions(extension: CheckedExtension): Names | null {
  const system = getSystemConfigPermissions();
  if (system.size === 0) return null;
  if (extension.name === "snapshot" && extension.isRemote) return SNAPSHOT_PERMISSIONS;
  const user = getUserPermissions();
  if (!user?.size) return null;
  const known = rightsOf.get(extension);
  if (known?.user === user && known.system === system) return known.names;
  const requested = getExtensionAPINameSetByPermissions(extension.usesPermissions);
  const names = new Set([...requested].filter((name) => user.has(name) && system.has(name)));
  rightsOf.set(extension, { user, system, names });
  return names;
}

/** Whether two permission lists of a user give an extension the same rights. */
export function hasSameRights(
  { usesPermissions }: CheckedExtension,
  ...lists: readonly [PermissionList, PermissionList]
): boolean {
  const [one, other] = lists.map((list) => list && getExtensionAPINameSetByPermissions(list));
  return [...getExtensionAPINameSetByPermissions(usesPermissions)].every(
    (name) => (one?.has(name) ?? true) === (other?.has(name) ?? true),
  );
}

/** Whether one of the three lists excludes the name, for example by "-members". */
const isRemoved = (extension: CheckedExtension, api: string): boolean =>
  [extension.usesPermissions, getUserPermissionList(), config.system.permissions].some((list) =>
    isRemovedByPermissions(list, api),
  );

/** "a.b.c" → "a", "a.b" */
const getParentNames = (name: string): string[] =>
  name
    .split(".")
    .slice(0, -1)
    .map((_, index, segments) => segments.slice(0, index + 1).join("."));

/** A permission also covers the names below it, unless one of the lists excludes them. */
export function checkExtensionAPIPermission(
  extensionOrName: string | CheckedExtension,
  api: string,
): boolean {
  const extension =
    typeof extensionOrName === "string"
      ? getExtsRuntime()?.exts.getExt(extensionOrName)
      : extensionOrName;
  if (!extension) {
    console.warn(
      `Check extension permission failed, because the extension "${extensionOrName}" is not found.`,
    );
    return false;
  }
  if (!extension.available) {
    console.warn(
      "Check extension permission failed, because the extension is not available.",
      extension.name,
    );
    return false;
  }
  if (extension.buildIn) return true;
  const names = getExtensionPermissions(extension);
  if (!names) return false;
  if (names.has(api)) return true;
  return getParentNames(api).some((name) => names.has(name)) && !isRemoved(extension, api);
}
