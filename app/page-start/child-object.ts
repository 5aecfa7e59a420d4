/** Window types whose opener exposes an API object for them. */
const childTypes = ["chathistory", "gallery", "webview", "texteditor", "mindmap", "jitsimeet"];

export interface ChildObject {
  /** Name of the property on the child's page. */
  name: string;
  /** Name of the property on the opener's page. */
  openerName: string;
}

/** Names the API object of a child window. The id is the part of the window name after "__id__". */
export function findChildObject(type: string, windowName: string): ChildObject | null {
  if (windowName === "" || !childTypes.includes(type)) return null;
  const [, id] = windowName.split("__id__");
  return { name: `${type}API`, openerName: id === undefined ? `${type}API` : `${type}API_${id}` };
}
