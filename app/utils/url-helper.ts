export interface RequestForm {
  /** "PATH_INFO" for addresses such as "user-view-3.html"; all others use a query. */
  readonly requestType?: string;
  readonly requestFix?: string;
  readonly type?: string;
}

/**
 * Returns the address of a back-end page.
 *
 * @param base ends with "/"
 */
export function generateRequestURL(
  base: string,
  module: string,
  method: string,
  params: Readonly<Record<string, string | number | boolean>> = {},
  { requestType = "GET", requestFix = "-", type = "html" }: RequestForm = {},
): string {
  const [moduleName, methodName] = [encodeURIComponent(module), encodeURIComponent(method)];
  if (requestType === "PATH_INFO") {
    const values = Object.values(params).map(encodeURIComponent);
    return `${base}${[moduleName, methodName, ...values].join(requestFix)}.${type}`;
  }
  const query = Object.entries(params).map(
    ([name, value]) => `&${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
  );
  return `${base}index.php?m=${moduleName}&f=${methodName}${query.join("")}`;
}

/** Returns the address of a local file. Only the escaped characters would end its path. */
export const toFileAddress = (path: string): string =>
  `file://${path.replace(/[%?#]/g, encodeURIComponent)}`;
