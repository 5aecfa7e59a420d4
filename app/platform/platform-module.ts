import { PlatformType } from "@/constants";

/** Type of the member at a dotted path; unknown if there is none. */
export type MemberAt<Table, Path extends string> = Path extends keyof Table
  ? Table[Path]
  : Path extends `${infer Name}.${infer Rest}`
    ? Name extends keyof Table
      ? MemberAt<Table[Name], Rest>
      : unknown
    : unknown;

/** Rejects literal paths that don't exist. Computed paths aren't checked. */
type Known<Table, Path extends string> = string extends Path
  ? Path
  : unknown extends MemberAt<Table, Path>
    ? never
    : Path;

export type ArgumentsAt<Table, Path extends string> =
  NonNullable<MemberAt<Table, Path>> extends (...args: infer Args) => unknown
    ? Args
    : readonly unknown[];

export type AnswerAt<Table, Path extends string> =
  NonNullable<MemberAt<Table, Path>> extends (...args: never) => infer Answer
    ? Answer
    : MemberAt<Table, Path>;

/** Required members of a module table. */
export interface BaseTable {
  readonly type: PlatformType;
  readonly displayName: string;
  readonly env: object;
  init(options: never): unknown;
}

export type MemberPath = string | readonly string[];

/**
 * Gives pages access to desktop services by dotted path; `has` tests for services that a system may
 * lack. Extensions receive this object too, so only own members are accessible, not prototypes.
 */
export class PlatformModule<Table extends BaseTable> {
  readonly #table: Table;

  constructor(table: Table) {
    this.#table = table;
    // Allows calling them without the object.
    this.call = this.call.bind(this);
    this.access = this.access.bind(this);
    this.has = this.has.bind(this);
  }

  /** Calls the function at a path. For other members it returns the value. */
  call<Path extends string>(
    path: Path & Known<Table, Path>,
    ...args: ArgumentsAt<Table, Path>
  ): AnswerAt<Table, Path>;
  call(path: readonly string[], ...args: readonly unknown[]): unknown;
  call(path: MemberPath, ...args: readonly unknown[]): unknown {
    const member = this.#find(path);
    return typeof member === "function" ? member(...args) : member;
  }

  /** Returns the member at a path. A path that continues past a function returns the function. */
  access<Path extends string>(path: Path & Known<Table, Path>): MemberAt<Table, Path>;
  access(path: readonly string[]): unknown;
  access(path: MemberPath): unknown {
    return this.#find(path);
  }

  has(path: MemberPath): boolean {
    return this.#find(path) !== undefined;
  }

  #find(path: MemberPath): unknown {
    let reached: unknown = this.#table;
    for (const name of typeof path === "string" ? path.split(".") : path) {
      if (typeof reached !== "object" || reached === null) break;
      reached = Object.hasOwn(reached, name) ? Reflect.get(reached, name) : undefined;
    }
    return reached;
  }

  get modules(): Table {
    return this.#table;
  }

  get type(): PlatformType {
    return this.#table.type;
  }

  get displayName(): string {
    return this.#table.displayName;
  }

  get env(): Table["env"] {
    return this.#table.env;
  }

  get isBrowser(): boolean {
    return this.type === PlatformType.browser;
  }

  get isDesktop(): boolean {
    return this.type === PlatformType.desktop;
  }

  /** Starts the services of a main window. */
  init(...options: Parameters<Table["init"]>): void {
    this.call(["init"], ...options);
  }
}
