/**
 * An account at its chat server: where that is, what proves the login, and what the server has handed
 * out to it.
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

export const userSchema = memberSchema.extend({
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

/** What the server offers as a client version. */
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

  /** Names this session in cookies and download addresses. */
  sessionID = "";
  /** The port of the socket, where the server gives no whole address. */
  socketPort: number | undefined;
  enableClientAES = true;
  /** Such as "krm" or "quibb". */
  backendType: string | undefined;
  clientUpdate: ClientUpdate | undefined;
  /** The server wants the login token exchanged. */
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

  // What proves the login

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

  /** A token that is held already keeps its age, unless the server has just renewed it. */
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

  /** Tokens are exchanged in good time, after two thirds of their life. */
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

  /** The password of a directory account is never kept. */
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

  /** Of this login; also the cipher's key. */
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

  // The server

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

  /** The name of a back end, where the server has several. */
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

  /** A whole address from the server takes the place of the one made here. */
  set socketUrl(url: string | undefined) {
    this.givenSocketUrl = url ?? "";
  }

  /**
   * Names the account on this machine. The server may tell another spelling of the account while
   * logging in: what has been opened under the first one stays in use until the next login.
   */
  get identify(): string {
    return this.openedIdentify || this.savedAs;
  }

  /** Settles the identify, since data is going to be kept under it. */
  keepIdentify(): string {
    this.openedIdentify = this.identify;
    return this.openedIdentify;
  }

  /** The identify under which the account is found again, in the server's spelling. */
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

  /** How far the server's clock is ahead of this machine's, in milliseconds. */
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

  /** In bytes; 0 when the server takes no files. */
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

  /** How many days a dismissed group stays visible. */
  get dismissedGroupLife(): number {
    return Number(this.$.dismissedGroupLife ?? 90);
  }

  set dismissedGroupLife(days: number | undefined) {
    this.$set("dismissedGroupLife", days);
  }

  /** The departments of the last login, to begin with. */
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
