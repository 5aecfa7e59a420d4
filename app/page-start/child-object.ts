/** The window types whose pages work on an object that the opening page hands them. */
const childTypes = ["chathistory", "gallery", "webview", "texteditor", "mindmap", "jitsimeet"];

export interface ChildObject {
  /** The property on the child's page. */
  name: string;
  /** The property on the page that opened it. */
  openerName: string;
}

/** A window's name holds its type and, after "__id__", the id that its object goes by. */
export function findChildObject(type: string, windowName: string): ChildObject | null {
  if (windowName === "" || !childTypes.includes(type)) return null;
  const [, id] = windowName.split("__id__");
  return { name: `${type}API`, openerName: id === undefined ? `${type}API` : `${type}API_${id}` };
}
