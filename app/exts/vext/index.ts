/** Permissions of extensions, their access to the client, and the loader of their code. */
export {
  callExtensionAPI,
  createExtensionAPIObject,
  extensionRequire,
  getExtensionAPIObject,
} from "./api";
export { evalCodeFromFile, injectCode, readCodeAhead } from "./load-code";
export {
  checkExtensionAPIPermission,
  getExtensionPermissions,
  getSystemConfigPermissions,
  getUserPermissionList,
  getUserPermissions,
  hasSameRights,
  type PermissionList,
} from "./permissions";
