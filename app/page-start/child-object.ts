/** Window types whose opener exposes an API object for them. */
const childTypes = ["chathistory", "gallery", "webview", "texteditor", "mindmap", "jitsimeet"];

export interface ChildObject {
  /** Name of the property on the child's page. */
  name: string;
  /** Name of the property on the opener's page. */
  openerName: string;
}

/** Names the API object of a child window. The id is all that follows the first "__id__" of its name. */
export function findChildObject(type: string, windowName: string): ChildObject | null {
  if (windowName === "" || !childTypes.includes(type)) return null;
  const [, ...parts] = windowName.split("__id__");
  const openerName = [`${type}API`, ...(parts.length > 0 ? [parts.join("__id__")] : [])].join("_");
  return { name: `${type}API`, openerName };
}
