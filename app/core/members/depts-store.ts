/**
 * The company's departments and the names of roles. They are saved with the account, so that they
 * are available immediately after a login. The first access in a session fetches them again.
 */
import { onInitedDatabase } from "@/core/db";
import type { Stop } from "@/core/events";
import { getCurrentUser, isUserOnline } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import type { MethodParams } from "@/core/server/server-methods";
import { EventChannel } from "@/utils/event-channel";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import type { ChannelSubscriptionId } from "@/utils/subscription-channel";
import { buildDepts, type Dept, deptsDeepSort } from "./dept-tree";
import type { MemberPager } from "./members-store";

export { type Dept, deptsDeepSort, deptsSorter } from "./dept-tree";

export type DeptsMap = ReadonlyMap<number, Dept>;
export type RolesMap = ReadonlyMap<string, string>;

/** "expired" data comes from an earlier session or connection, "updated" data from this one. */
type DataStatus = "none" | "expired" | "updated";

/** A running request, shared by all callers. */
interface Fetch {
  readonly answered: Promise<void>;
  /** Rejects the request for all callers, because the account has changed. */
  abandon(): void;
}

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    sysGetDepts: () => unknown;
    userGetListByDept: (
      dept: number | string,
      page: MemberPager,
      search: "",
      excludes: readonly number[],
      onlySelf?: boolean,
    ) => unknown;
    /** Only sent by the server. */
    syncDepts: () => void;
  }
}

const DEPTS = "depts";
const ROLES = "roles";
const FIRST_PAGE: MemberPager = { pageID: 1, recPerPage: 50 };

const readRoles = (roles: unknown): Map<string, string> =>
  new Map(Object.entries(Object(roles)).map(([code, name]) => [code, `${name}`]));

export class DeptsStore {
  private identify: string | undefined;
  private dataStatus: DataStatus = "none";
  private depts = new Map<number, Dept>();
  private tree: Dept[] | undefined;
  private roles = new Map<string, string>();
  private fetch: Fetch | undefined;
  private readonly channel = new EventChannel<[DeptsMap | RolesMap]>();

  getRoleName(code: string): string | undefined {
    this.tryFetchDeptsDataFromRemote();
    return this.roles.get(code);
  }

  getDept(id: number | string): Dept | undefined {
    this.tryFetchDeptsDataFromRemote();
    return this.depts.get(Number(id));
  }

  getDeptName(id: number | string): string {
    return this.getDept(id)?.name ?? "";
  }

  hasDepts(): boolean {
    return this.depts.size > 0;
  }

  /**
   * Returns the departments below the given one, or the top departments for 0. Returns an empty
   * list if no departments are known, and null if the given one doesn't exist.
   */
  getDeptsTree(id = 0): Dept[] | null | undefined {
    this.tryFetchDeptsDataFromRemote();
    if (this.depts.size === 0) return [];
    if (id !== 0) {
      const dept = this.depts.get(Number(id));
      return dept ? dept.children : null;
    }
    this.tree ??= deptsDeepSort([...this.depts.values()].filter((dept) => !dept.parentsSet?.size));
    return this.tree;
  }

  /**
   * Like `getDeptsTree`, but waits for the data of this session. Rejects if a request that was
   * already running fails.
   */
  async fetchDeptsTree(id = 0): Promise<Dept[] | null | undefined> {
    if (this.dataStatus !== "updated") {
      if (this.fetch) await this.fetch.answered;
      else await this.fetchDeptsDataFromRemote();
    }
    return this.getDeptsTree(id);
  }

  subscribeDeptsChange(listener: (depts: DeptsMap) => unknown): ChannelSubscriptionId {
    return this.channel.subscribe(DEPTS, () => listener(this.depts));
  }

  subscribeDeptChange(
    id: number | string,
    listener: (dept: Dept | undefined) => unknown,
  ): ChannelSubscriptionId {
    return this.channel.subscribe(DEPTS, () => listener(this.getDept(id)));
  }

  subscribeRolesChange(listener: (roles: RolesMap) => unknown): ChannelSubscriptionId {
    return this.channel.subscribe(ROLES, () => listener(this.roles));
  }

  subscribeRoleChange(
    code: string,
    listener: (name: string | undefined) => unknown,
  ): ChannelSubscriptionId {
    return this.channel.subscribe(ROLES, () => listener(this.getRoleName(code)));
  }

  unsubscribe(subscription: ChannelSubscriptionId): boolean {
    return this.channel.unsubscribe(subscription);
  }

  /** Applies the server's data and saves it for the next start. */
  updateDeptsData(data: unknown): void {
    const { roles, depts } = isRecord(data) ? data : {};
    if (roles) {
      this.roles = readRoles(roles);
      this.channel.publish(ROLES, this.roles);
    }
    if (depts) {
      this.setDepts(depts);
      this.channel.publish(DEPTS, this.depts);
    }
    const user = getCurrentUser();
    if (!user) return;
    user.rolesCache = roles;
    user.deptsCache = depts;
    user.save();
  }

  reset(identify: string): void {
    const { fetch } = this;
    // The old connection won't return a reply, so the next access sends a new request.
    this.fetch = undefined;
    if (identify === this.identify) {
      this.dataStatus = "expired";
      return;
    }
    this.identify = identify;
    fetch?.abandon();
    const { rolesCache, deptsCache } = getCurrentUser() ?? {};
    this.roles = readRoles(rolesCache);
    this.setDepts(deptsCache);
    this.dataStatus = rolesCache || deptsCache ? "expired" : "none";
  }

  private setDepts(depts: unknown): void {
    this.depts = buildDepts(depts);
    this.tree = undefined;
  }

  /** Starts a request if the data is old. Callers use the known data and subscribe to changes. */
  private tryFetchDeptsDataFromRemote(): void {
    if (this.dataStatus !== "updated" && !this.fetch) this.fetchDeptsDataFromRemote();
  }

  /** Doesn't reject: the known data remains after a failure, and the next access tries again. */
  private async fetchDeptsDataFromRemote(): Promise<void> {
    if (!isUserOnline() || !socket.isConnected) return;
    let abandon = (): void => {};
    const abandoned = new Promise<never>((_, reject) => {
      abandon = () => reject(new Error("Another account has logged in."));
    });
    const reply = socket.sendAndListen("sysGetDepts");
    const fetch: Fetch = {
      abandon,
      answered: Promise.race([reply, abandoned]).then((data) => {
        if (data) this.updateDeptsData(data);
        this.dataStatus = "updated";
      }),
    };
    this.fetch = fetch;
    try {
      await fetch.answered;
    } catch (error) {
      console.collapse("STORE.Deps", "redBg", "fetch from remote error", "redPale");
      console.log("error", error);
      console.groupEnd();
    } finally {
      if (this.fetch === fetch) this.fetch = undefined;
    }
  }
}

export const deptsStore = new DeptsStore();
export default deptsStore;

export const startDeptsStore = (): Stop =>
  onInitedDatabase((identify) => deptsStore.reset(identify));

registerExtensionAPI({
  name: "members.getRoleName",
  level: 3,
  func: (code: string) => deptsStore.getRoleName(code),
});
// Extensions get copies, because code often sorts a list where it stands.
registerExtensionAPI({
  name: "members.fetchDeptsTree",
  level: 3,
  func: async (id?: number) => structuredClone(await deptsStore.fetchDeptsTree(id)),
});
registerExtensionAPI({
  name: "members.getDeptsTree",
  level: 3,
  func: (id?: number) => structuredClone(deptsStore.getDeptsTree(id)),
});
registerExtensionAPI({
  name: "members.getDept",
  level: 3,
  func: (id: number | string) => structuredClone(deptsStore.getDept(id)),
});

export interface DeptMembersPage {
  /** Ids of the members on this page. */
  readonly data: readonly number[];
  readonly pager: unknown;
}

/**
 * Fetches one page of a department's members. The id 0 means the whole company.
 *
 * @param onlySelf excludes the departments below it
 */
export async function fetchMembersListOfDept(
  deptID: number | string,
  { pageID, recPerPage }: MemberPager = FIRST_PAGE,
  excludes: readonly number[] = [],
  onlySelf = false,
): Promise<DeptMembersPage> {
  const params: MethodParams<"userGetListByDept"> = [deptID, { pageID, recPerPage }, "", excludes];
  const user = getCurrentUser();
  if (user?.isVersionSupport(VersionSupport.userGetListByDeptOnlySelf)) params.push(onlySelf);
  const { data, pager } = await socket.sendAndListen({ method: "userGetListByDept", params }, true);
  return { data: Array.isArray(data) ? data : [], pager };
}
