/** One message between client and chat server: a request, its reply or a push. */
import config from "@/config";
import { lang } from "@/core/lang";
import fuid from "@/utils/fuid";

/** What a message carries at its top level. */
export interface MessageFields {
  readonly method: string;
  readonly params?: readonly unknown[];
  readonly rid?: string;
  readonly userID?: number;
  readonly module?: string;
  readonly version?: string;
  readonly device?: string;
  readonly lang?: string;
  /** Further members of a request, beside the known ones. */
  readonly requestData?: Readonly<Record<string, unknown>>;
}

const OWN_MODULE = "im";

export class SocketMessage {
  version = config.pkg.displayVersion || config.pkg.version;
  device = config.system.device || "desktop";
  lang = lang.name ?? config.lang.DEFAULT;
  method = "";
  params?: readonly unknown[];
  rid?: string;
  userID?: number;
  module?: string;

  /** Of replies and pushes. */
  result?: string;
  data?: unknown;
  message?: string;
  pager?: unknown;
  sessionID?: string;
  reason?: string | number;
  code?: string | number;

  private extraFields: Readonly<Record<string, unknown>> = {};

  private constructor({ requestData, ...fields }: Partial<MessageFields>) {
    for (const [name, value] of Object.entries(fields)) {
      // What is computed here can't be sent along.
      if (!(name in SocketMessage.prototype)) Reflect.set(this, name, value);
    }
    if (requestData) this.extraFields = requestData;
  }

  static create(value: SocketMessage | string | MessageFields): SocketMessage {
    if (value instanceof SocketMessage) return value;
    return new SocketMessage(typeof value === "string" ? { method: value } : value);
  }

  /** A message from the server; nothing when it isn't one. */
  static receive(value: unknown): SocketMessage | undefined {
    if (typeof value !== "object" || value === null || Array.isArray(value)) return undefined;
    if (!("method" in value) || typeof value.method !== "string") return undefined;
    const { requestData: _, ...fields } = value as MessageFields;
    return new SocketMessage(fields);
  }

  get apiName(): string {
    const { method, module } = this;
    const isOther = module && module !== OWN_MODULE;
    return (isOther ? `${module}/${method}` : method).toLowerCase();
  }

  get requestSchemeName(): string {
    return `${this.apiName}Request`;
  }

  get isSuccess(): boolean {
    return this.result === undefined || this.result === "success";
  }

  /** What goes on the wire. */
  get requestData(): Record<string, unknown> {
    const { version, device, lang, method, params, rid, userID, module } = this;
    const optional = { params, rid, userID, module: module === OWN_MODULE ? "" : module };
    return {
      version,
      device,
      lang,
      method: method.toLowerCase(),
      ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
      ...this.extraFields,
    };
  }

  get json(): string {
    return JSON.stringify(this.requestData);
  }

  createRequestID(): string {
    this.rid ||= fuid();
    return this.rid;
  }
}
