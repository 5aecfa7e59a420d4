/**
 * An account on a chat server: its address, the login key and the data that the server provides.
 */
import config from "@/config";
import type { Schema, ValuesOf } from "@/core/db/schema";
import { TIME_DAY } from "@/utils/date-helper";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import {
  AUTH_TOKEN_FLAG,
  type AuthKeyInfo,
  keyForServer,
  parseAuthKey,
  storedPassword,
} from "./auth-key";
import { Member, memberSchema, memberStatus } from "./member";
import {
  createIdentify,
  firstServerInfoUrl,
  listServerInfoUrls,
  parseServerAddress,
  type ServerAddress,
} from "./server-address";

const userSchema = memberSchema.extend({
  lastLoginTime: { type: "timestamp" },
  config: { type: "object" },
  authKey: { type: "string" },
  authTokenLifetime: { type: "int" },
  tokenAuthWindow: { type: "int" },
  token: { type: "string" },
  server: { type: "string" },
  uploadFileSize: { type: "int" },
  autoLogin: { type: "boolean" },
  rememberMe: { type: "boolean" },
  signed: { type: "timestamp" },
  admin: { type: "string" },
  generatedTimeOfToken: { type: "timestamp" },
  serverTimeOffset: { type: "int" },
  company: { type: "string" },
  backendURL: { type: "string" },
  requestType: { type: "string" },
  requestFix: { type: "string" },
  stunPort: { type: "string" },
  ldap: { type: "boolean" },
  permissions: { type: "array" },
  serverSideIntegration: { type: "array" },
});

const DEFAULT_TOKEN_WINDOW = 20;

export interface SessionCookie {
  readonly url: string;
  readonly name: string;
  readonly value: string;
  readonly path: string;
}

/** Client version that the server offers. */
export interface ClientUpdate {
  readonly version?: string;
  readonly strategy?: string;
  readonly downloads?: Readonly<Record<string, string>>;
  readonly readme?: string;
  readonly changeLog?: string;
}

export type ApiScheme = Readonly<Record<string, unknown>>;
export type ConferenceSettings = Readonly<Record<string, unknown>>;

const texts = (values: readonly unknown[]): string[] => values.map(String).filter(Boolean);

export class ServerAccount extends Member {
  static override readonly SCHEMA: Schema = userSchema;

  declare readonly fields: ValuesOf<typeof userSchema> & Member["fields"];

  /** Identifies the session in cookies and download addresses. */
  sessionID = "";
  /** Port of the WebSocket, if the server doesn't send a complete address. */
  socketPort: number | undefined;
  enableClientAES = true;
  /** For example "krm" or "quibb". */
  backendType: string | undefined;
  clientUpdate: ClientUpdate | undefined;
  /** The server has asked for the login token to be renewed. */
  tokenNeedRenew = false;

  private version: string | undefined;
  private givenSocketUrl = "";
  private features: Readonly<Record<string, boolean>> = {};
  private openedIdentify = "";
  private parsedServer: ServerAddress | undefined;

  override get schema(): Schema {
    return ServerAccount.SCHEMA;
  }

  get isUnverified(): boolean {
    return this.status <= memberStatus.$.unverified;
  }

  get isVerified(): boolean {
    return !this.isUnverified;
  }

  get authKey(): string {
    const { password } = this.$;
    return this.$get("authKey") || (typeof password === "string" ? password : "");
  }

  set authKey(text: string) {
    if (this.ldap) {
      this.$set("authKey", text);
      return;
    }
    const { type, key } = parseAuthKey(text);
    if (type === "token") this.setAuthToken(key);
    else this.setPassword(key);
  }

  setPassword(text: string): void {
    this.$set("authKey", this.ldap ? text : storedPassword(text));
  }

  get authKeyInfo(): AuthKeyInfo {
    return parseAuthKey(this.authKey);
  }

  get hasAuthToken(): boolean {
    return this.authKeyInfo.type === "token";
  }

  get authToken(): string {
    const { type, key } = this.authKeyInfo;
    return type === "token" ? key : "";
  }

  /**
   * Ignores a token that is already set, so that its age is kept, unless the server has renewed it.
   */
  setAuthToken(token: string, isRenewed = false): void {
    if (!token) return;
    const { type, key } = parseAuthKey(
      token.startsWith(AUTH_TOKEN_FLAG) ? token : AUTH_TOKEN_FLAG + token,
    );
    if (type !== "token" || (key === this.authToken && !isRenewed)) return;
    this.$set({ authKey: AUTH_TOKEN_FLAG + key, generatedTimeOfToken: Date.now() });
  }

  clearAuthToken(): void {
    this.$set({ authKey: "", generatedTimeOfToken: 0 });
    Reflect.deleteProperty(this.$, "password");
  }

  /** @param lifetime in days @param window in seconds */
  setAuthTokenConfig(lifetime: unknown, window: unknown): void {
    if (typeof lifetime === "number") this.$set("authTokenLifetime", lifetime);
    if (typeof window === "number") this.$set("tokenAuthWindow", window);
  }

  get authTokenLifetime(): number {
    return this.$get("authTokenLifetime");
  }

  get tokenAuthWindow(): number {
    return this.$get("tokenAuthWindow") || DEFAULT_TOKEN_WINDOW;
  }

  get generatedTimeOfToken(): number {
    return this.$get("generatedTimeOfToken") ?? 0;
  }

  /** Tokens are renewed after two thirds of their lifetime. */
  get isAuthTokenNeedRenew(): boolean {
    if (!this.hasAuthToken) return false;
    const { tokenNeedRenew, generatedTimeOfToken, authTokenLifetime } = this;
    if (tokenNeedRenew || !generatedTimeOfToken) return true;
    return Date.now() - generatedTimeOfToken > (authTokenLifetime * TIME_DAY * 2) / 3;
  }

  get authKeyForServer(): string {
    const { account, authKey, ldap, serverNowTime: now, tokenAuthWindow } = this;
    return keyForServer({ account, authKey, ldap, now, tokenAuthWindow });
  }

  get autoLogin(): boolean {
    return this.$get("autoLogin");
  }

  set autoLogin(autoLogin: boolean) {
    this.$set("autoLogin", autoLogin);
  }

  /** Passwords of LDAP accounts are never saved. */
  get rememberMe(): boolean {
    return !this.ldap && this.$get("rememberMe");
  }

  set rememberMe(rememberMe: boolean) {
    this.$set("rememberMe", rememberMe);
  }

  get ldap(): boolean {
    return config.ui["login.ldap"] && this.$get("ldap");
  }

  set ldap(ldap: boolean) {
    this.$set("ldap", ldap);
  }

  /** Token of the current login, which is also the key of the cipher. */
  get token(): string {
    return this.$get("token") ?? "";
  }

  set token(token: string) {
    this.$set("token", token);
  }

  get cipherIV(): string {
    return this.token.slice(0, 16);
  }

  get sidCookieInfo(): SessionCookie {
    return { ...this.sidCookieInfoWithoutUserId, name: `sid-${this.id}` };
  }

  get sidCookieInfoWithoutUserId(): SessionCookie {
    const value = md5(`${this.id}:${this.sessionID}`);
    return { url: this.server?.origin ?? "", name: "sid", value, path: "/" };
  }

  get server(): ServerAddress | undefined {
    const { serverUrl } = this;
    if (serverUrl && !this.parsedServer) this.parsedServer = parseServerAddress(serverUrl);
    return this.parsedServer;
  }

  setServer(text: string): void {
    if (!text) return;
    this.parsedServer = parseServerAddress(text);
    this.$set("server", this.parsedServer?.href ?? text);
  }

  get serverUrl(): string {
    return this.$get("server") ?? "";
  }

  /** Name of the back end, on servers with several back ends. */
  get serverName(): string {
    const { username, pathname } = this.server ?? { username: "", pathname: "" };
    return username || pathname.slice(1);
  }

  get serverUrlRoot(): string {
    return this.server ? `${this.server.origin}/` : "";
  }

  makeServerUrl(path: string): string {
    return this.serverUrlRoot + path.replace(/^\//, "");
  }

  get uploadUrl(): string {
    return this.makeServerUrl("fileUpload");
  }

  get webServerInfoUrl(): string {
    return this.server ? firstServerInfoUrl(this.server) : "";
  }

  get possibleServerInfoUrls(): string[] {
    if (!this.server) return [];
    return listServerInfoUrls(this.server, {
      isKnown: this.isVerified,
      mayDropEncryption: config.ui["login.skipHTTPSecurityAlert"],
    });
  }

  get socketUrl(): string {
    if (this.givenSocketUrl || !this.server) return this.givenSocketUrl;
    const { protocol, hostname, port, search } = this.server;
    const scheme = protocol === "https:" ? "wss:" : "ws:";
    return `${scheme}//${hostname}:${this.socketPort || port}/ws${search}`;
  }

  /** A complete address from the server replaces the derived one. */
  set socketUrl(url: string | undefined) {
    this.givenSocketUrl = url ?? "";
  }

  /**
   * Identifies the account on this computer. If the server renames the account, the identifier
   * stays the same until the next login, because data is already saved under it.
   */
  get identify(): string {
    return this.openedIdentify || this.savedAs;
  }

  /** Keeps the current identifier until the next login, because data will be saved under it. */
  keepIdentify(): string {
    this.openedIdentify = this.identify;
    return this.openedIdentify;
  }

  /** Identifier under which the account is saved, in the server's spelling. */
  get savedAs(): string {
    return this.server ? createIdentify(this.serverUrl, this.account) : "";
  }

  get serverVersion(): string | undefined {
    return this.version;
  }

  set serverVersion(version: string | undefined) {
    this.version = version?.toLowerCase().replace(/^v/, "");
  }

  isVersionSupport(feature: string): boolean {
    return this.features[feature] ?? false;
  }

  setVersionSupport(features: Readonly<Record<string, boolean>> | null | undefined): void {
    this.features = { ...this.features, ...features };
  }

  /** Difference between the server's clock and this computer's clock in milliseconds. */
  get serverTimeOffset(): number {
    return this.$get("serverTimeOffset");
  }

  set serverTimeOffset(offset: number) {
    this.$set("serverTimeOffset", offset);
  }

  get serverNowTime(): number {
    return Date.now() + this.serverTimeOffset;
  }

  get apiScheme(): ApiScheme | undefined {
    return isRecord(this.$.apiScheme) ? this.$.apiScheme : undefined;
  }

  set apiScheme(scheme: ApiScheme | undefined) {
    this.$set("apiScheme", scheme);
  }

  get apiVersion(): string {
    return String(this.apiScheme?.$version ?? "");
  }

  get hasApiScheme(): boolean {
    return this.apiScheme !== undefined;
  }

  /** Maximum size in bytes. 0 if the server doesn't accept files. */
  get uploadFileSize(): number | undefined {
    return this.$.uploadFileSize === undefined ? undefined : this.$get("uploadFileSize");
  }

  set uploadFileSize(size: number | undefined) {
    if (size === undefined) Reflect.deleteProperty(this.$, "uploadFileSize");
    else this.$set("uploadFileSize", size);
  }

  get company(): string | undefined {
    return this.$get("company") ?? undefined;
  }

  set company(company: string | undefined) {
    this.$set("company", company);
  }

  get permissions(): readonly string[] {
    return texts(this.$get("permissions"));
  }

  set permissions(permissions: readonly string[] | string | undefined) {
    this.$set("permissions", permissions);
  }

  get conference(): ConferenceSettings | null {
    return isRecord(this.$.conference) ? this.$.conference : null;
  }

  set conference(conference: ConferenceSettings | null) {
    this.$set("conference", conference);
  }

  /** Number of days for which a dismissed group remains visible. */
  get dismissedGroupLife(): number {
    return Number(this.$.dismissedGroupLife ?? 90);
  }

  set dismissedGroupLife(days: number | undefined) {
    this.$set("dismissedGroupLife", days);
  }

  /** Departments of the last login, used until they are fetched again. */
  get deptsCache(): unknown {
    return this.$.deptsCache;
  }

  set deptsCache(depts: unknown) {
    this.$set("deptsCache", depts);
  }

  get rolesCache(): unknown {
    return this.$.rolesCache;
  }

  set rolesCache(roles: unknown) {
    this.$set("rolesCache", roles);
  }

  get backendURL(): string | undefined {
    return this.$get("backendURL") ?? undefined;
  }

  set backendURL(url: string | undefined) {
    this.$set("backendURL", url);
  }

  get requestType(): string | undefined {
    return this.$get("requestType") ?? undefined;
  }

  set requestType(type: string | undefined) {
    this.$set("requestType", type);
  }

  get requestFix(): string | undefined {
    return this.$get("requestFix") ?? undefined;
  }

  set requestFix(fix: string | undefined) {
    this.$set("requestFix", fix);
  }

  get serverSideIntegration(): readonly string[] {
    return texts(this.$get("serverSideIntegration"));
  }

  set serverSideIntegration(names: readonly string[] | undefined) {
    this.$set("serverSideIntegration", names);
  }

  isServerSideIntegrated(name: string): boolean {
    return this.serverSideIntegration.includes(name);
  }

  get stunPort(): string {
    return this.$get("stunPort") || "3478";
  }

  set stunPort(port: string | number | undefined) {
    this.$set("stunPort", port);
  }

  get iceServers(): unknown {
    return this.$.iceServers ?? "";
  }

  set iceServers(servers: unknown) {
    this.$set("iceServers", servers);
  }

  override get avatar(): string | undefined {
    const { avatar } = this.$;
    if (typeof avatar !== "string" || avatar === "") return undefined;
    return /^https?:\/\//.test(avatar) ? avatar : this.makeServerUrl(avatar);
  }

  override get admin(): string {
    return this.$get("admin") ?? "";
  }
}
