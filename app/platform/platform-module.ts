import { PlatformType } from "@/constants";

/** What stands at a dotted path of a module table; unknown where the table has no such member. */
export type MemberAt<Table, Path extends string> = Path extends keyof Table
  ? Table[Path]
  : Path extends `${infer Name}.${infer Rest}`
    ? Name extends keyof Table
      ? MemberAt<Table[Name], Rest>
      : unknown
    : unknown;

/** Refuses a path that is written out and leads nowhere; a computed one may lead anywhere. */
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

/** What every module table has. */
export interface BaseTable {
  readonly type: PlatformType;
  readonly displayName: string;
  readonly env: object;
  init(options: never): unknown;
}

export type MemberPath = string | readonly string[];

/**
 * The pages' one entry to desktop services. Pages ask for an operation by its dotted path, and test
 * first with `has` where a build may lack it. Extensions get this object too: the walk along a path
 * sees own members only, so that nobody gets from a module to what lies behind it.
 */
export class PlatformModule<Table extends BaseTable> {
  readonly #table: Table;

  constructor(table: Table) {
    this.#table = table;
    // Handed on as plain functions.
    this.call = this.call.bind(this);
    this.access = this.access.bind(this);
    this.has = this.has.bind(this);
  }

  /** Runs the operation at a path, as a plain function; of any other member it answers the value. */
  call<Path extends string>(
    path: Path & Known<Table, Path>,
    ...args: ArgumentsAt<Table, Path>
  ): AnswerAt<Table, Path>;
  call(path: readonly string[], ...args: readonly unknown[]): unknown;
  call(path: MemberPath, ...args: readonly unknown[]): unknown {
    const member = this.#find(path);
    return typeof member === "function" ? member(...args) : member;
  }

  /** The member at a path. A path that runs past a function or a class answers that. */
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

  /** Starts the services that a main window needs, once. */
  init(...options: Parameters<Table["init"]>): void {
    this.call(["init"], ...options);
  }
}
