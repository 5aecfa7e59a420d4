/*
 * Gives out people by id, account or e-mail address and builds each record when it is asked for.
 * Low ids come from the written list, the rest are computed from the plan's seed and the id, and
 * both kinds pass through `fromLine`, which fills in the defaults. Only the accounts of the list
 * are indexed; a generated account ends with its id and is checked by building that person again.
 */
import { createHash } from "node:crypto";
import type { Departments } from "./departments";
import { PEOPLE, type PersonLine } from "./people-list";
import { mix, pick } from "./seed";
import type { CompanyPlan, Person } from "./types";

/**
 * Runs parallel to `FAMILY_LATIN`, 40 names each in the same order, as one index chooses the
 * character and its spelling. A name added to one must be added to the other at the same place.
 */
const FAMILY = "王李张刘陈杨赵黄周吴徐孙胡朱高林何郭马罗梁宋郑谢韩唐冯于董萧程曹袁邓许傅沈曾彭吕";
const GIVEN = "伟芳娜敏静丽强磊军洋勇艳杰娟涛明超兰霞平刚桂英华玉萍红鹏宇晨欣怡子涵梓轩雨桐浩然";
const FAMILY_LATIN =
  "wang li zhang liu chen yang zhao huang zhou wu xu sun hu zhu gao lin he guo ma luo liang song zheng xie han tang feng yu dong xiao cheng cao yuan deng xu fu shen zeng peng lv".split(
    " ",
  );

/**
 * In seconds, like `lastSeen`.
 */
const WEEK = 7 * 86_400;
const YEAR = 365 * 86_400;

/** All people by id, 1 to `count`. Generated ones follow the list. */
export class People {
  readonly count: number;
  private readonly idByAccount: ReadonlyMap<string, number>;
  /**
   * Only listed people can have this one, since computed people never set `ldap`.
   */
  private readonly ldapDigest = digest("salt&pepper");
  private readonly passwordDigest: string;

  constructor(
    private readonly plan: CompanyPlan,
    private readonly departments: Departments,
  ) {
    // A plan with fewer people than the list still gets the whole list, because the prepared chats
    // need it.
    this.count = Math.max(plan.people, PEOPLE.length);
    this.passwordDigest = digest(plan.password);
    this.idByAccount = new Map(
      PEOPLE.flatMap(({ account }, at) => [
        [account, at + 1],
        [mailName(account), at + 1],
      ]),
    );
  }

  static readonly written = PEOPLE.length;

  byId(id: number): Person | undefined {
    if (!Number.isInteger(id) || id < 1 || id > this.count) return undefined;
    const line = PEOPLE[id - 1];
    return line ? this.fromLine(id, line) : this.computed(id);
  }

  /** Finds people by account or e-mail address, in any case. */
  idOf(login: string): number | undefined {
    const typed = login.trim().toLowerCase();
    const account = typed.split("@")[0] ?? "";
    const written = this.idByAccount.get(typed) ?? this.idByAccount.get(account);
    if (written) return written;
    // "wang200" leads to id 200, who must really have that account, so "li200" or "wang0200" finds
    // nobody. Without digits the number is NaN, which `byId` refuses.
    const id = Number(/\d+$/.exec(account)?.[0]);
    return this.byId(id)?.account === account ? id : undefined;
  }

  /**
   * For accounts in prepared data, where an unknown one is a mistake and should stop at once.
   */
  idOfWritten(account: string): number {
    const id = this.idByAccount.get(account);
    if (!id) throw new Error(`nobody is called ${account}`);
    return id;
  }

  private fromLine(id: number, line: PersonLine): Person {
    const hash = mix(this.plan.seed, id);
    return {
      id,
      account: line.account,
      realname: line.name,
      realnames: line.names ?? {},
      avatar: line.picture === false ? "" : `avatar/${id}.png`,
      role: line.role ?? "dev",
      gender: line.gender ?? "f",
      dept: line.dept,
      admin: line.admin ? "super" : "no",
      email: line.account.includes("@") ? line.account : `${mailName(line.account)}@example.com`,
      phone: `010-5550${1000 + (id % 9000)}`,
      mobile: `1380000${String(1000 + (hash % 9000))}`,
      site: "",
      weixin: hash % 3 === 0 ? `wx_${line.account}` : "",
      qq: hash % 4 === 0 ? String(10_000_000 + (hash % 90_000_000)) : "",
      address: "",
      ...line.contact,
      deleted: line.deleted ?? false,
      disabled: false,
      ldap: line.ldap ?? false,
      passwordDigest: line.ldap ? this.ldapDigest : this.passwordDigest,
      idleStatus: line.status ?? "offline",
      signed: 0,
      lastSeen: this.lastSeenOf(id, line),
    };
  }

  /** Whoever isn't offline was seen just now, most others within the last weeks. */
  private lastSeenOf(id: number, { status = "offline", deleted }: PersonLine): number {
    const start = Math.floor(this.plan.start / 1000);
    if (status !== "offline") return start;
    // The remainder is below three weeks in seconds, and the same id gives the same moment again.
    return start - (deleted ? YEAR : mix(this.plan.seed, id, 11) % (3 * WEEK));
  }

  /**
   * The last number passed to `mix` or `pick` separates the choices, so that gender and status,
   * for example, don't depend on each other. Changing one rerolls only that detail.
   */
  private computed(id: number): Person {
    const { seed } = this.plan;
    const family = mix(seed, id, 1) % FAMILY.length;
    // One person in four has a given name of a single character.
    const second = mix(seed, id, 3) % 4 === 0 ? "" : pick([...GIVEN], seed, id, 4);
    return this.fromLine(id, {
      account: `${FAMILY_LATIN[family]}${id}`,
      name: `${FAMILY[family]}${pick([...GIVEN], seed, id, 2)}${second}`,
      dept: this.departments.ofGenerated(seed, id),
      gender: mix(seed, id, 6) % 2 === 0 ? "f" : "m",
      role: pick(["dev", "qa", "pm", "ops", "sales"], seed, id, 7),
      status: pick(["online", "offline", "offline", "busy", "away"], seed, id, 8),
      picture: mix(seed, id, 9) % 3 !== 0,
    });
  }
}

/** Clients refuse addresses with a dot before the "@". */
const mailName = (account: string) => account.replaceAll(".", "");

/**
 * Returns 32 lower-case hexadecimal digits.
 */
export function digest(text: string): string {
  return createHash("md5").update(text).digest("hex");
}
