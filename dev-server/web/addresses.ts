/** How clients write addresses of the back end, as the server information tells them. */
export interface AddressForm {
  /** "PATH_INFO" for "user-view-3.html", anything else for "index.php?m=user&f=view&id=3". */
  requestType?: unknown;
  /** Separates the parts of a path. */
  requestFix?: unknown;
}

export interface BackendRequest {
  /** Module and method. */
  name: string;
  params: Readonly<Record<string, string>>;
}

const FILE_SERVER = ["serverName", "protocol", "hostname", "port", "sessionID"];

/**
 * The parameters of each request, also those of older versions. Paths contain only the values, in
 * this order.
 */
const PARAMETERS: Readonly<Record<string, readonly (readonly string[])[]>> = {
  "im/authorize": [["account", "token", "device", "url"]],
  "file/uploadChatAvatar": [[]],
  "user/changeavatar": [[]],
  "integration/wopi": [
    ["fileID", ...FILE_SERVER, "mode", "messageID", "userID"],
    ["fileID", ...FILE_SERVER, "userID"],
  ],
};

/** Returns undefined for an unknown request, and if a parameter is missing or unknown. */
export function readAddress(address: string, form: AddressForm): BackendRequest | undefined {
  return form.requestType === "PATH_INFO"
    ? readPath(address, String(form.requestFix ?? "-"))
    : readQuery(address);
}

function readPath(address: string, separator: string): BackendRequest | undefined {
  const [module, method, ...values] = address.replace(/\.html$/, "").split(separator);
  const name = `${module}/${method}`;
  const names = findParameters(name, values.length);
  if (!names || !address.endsWith(".html")) return undefined;
  const entries = names.map((key, at) => [key, decodeURIComponent(values[at] ?? "")]);
  return { name, params: Object.fromEntries(entries) };
}

function readQuery(address: string): BackendRequest | undefined {
  const [file, query] = address.split("?");
  const { m, f, ...params } = Object.fromEntries(new URLSearchParams(query));
  const name = `${m}/${f}`;
  const names = findParameters(name, Object.keys(params).length);
  const isComplete = names?.every((key) => Object.hasOwn(params, key));
  return file === "index.php" && isComplete ? { name, params } : undefined;
}

function findParameters(name: string, count: number): readonly string[] | undefined {
  const forms = Object.hasOwn(PARAMETERS, name) ? PARAMETERS[name] : undefined;
  return forms?.find((names) => names.length === count);
}
