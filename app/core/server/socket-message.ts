/** A message between client and chat server: a request, a reply or a notification. */
import config from "@/config";
import { lang } from "@/core/lang";
import fuid from "@/utils/fuid";

/** Top-level fields of a message. */
export interface MessageFields {
  readonly method: string;
  readonly params?: readonly unknown[];
  readonly rid?: string;
  readonly userID?: number;
  readonly module?: string;
  readonly version?: string;
  readonly device?: string;
  readonly lang?: string;
  /** Additional fields of a request. */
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

  /** Fields of replies and notifications. */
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
      // Computed properties can't be set.
      if (!(name in SocketMessage.prototype)) Reflect.set(this, name, value);
    }
    if (requestData) this.extraFields = requestData;
  }

  static create(value: SocketMessage | string | MessageFields): SocketMessage {
    if (value instanceof SocketMessage) return value;
    return new SocketMessage(typeof value === "string" ? { method: value } : value);
  }

  /** Reads a message from the server. Returns undefined if it is invalid. */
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

  /** The fields that are sent to the server. */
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
