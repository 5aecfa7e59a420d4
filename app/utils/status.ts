import { StatusKeeper } from "./status-keeper";

// biome-ignore lint/suspicious/noExplicitAny: each set's helpers know their own keeper
export type StatusHelpers = Readonly<Record<string, (keeper: any) => unknown>>;

type StatusTable<Name extends string> = Readonly<Record<Name, number>>;

const isNameList = <Name extends string>(
  statuses: readonly Name[] | StatusTable<Name>,
): statuses is readonly Name[] => Array.isArray(statuses);

/** Defines numbered states with names, allowed changes and helpers. */
export class StatusMapper<
  Name extends string = string,
  Helpers extends StatusHelpers = StatusHelpers,
> {
  readonly Keeper = StatusKeeper;
  readonly helpers: Helpers;
  readonly defaultStatus: number;

  private readonly valuesByName = new Map<string, number>();
  /** If several names have the same value, the last one is used. */
  private readonly namesByValue = new Map<number, Name>();
  private readonly rules = new Map<number, Set<number>>();
  private table: StatusTable<Name> | undefined;

  /**
   * @param rules allowed changes, such as "ready > shown"; all changes are allowed if there are
   * none
   */
  constructor(
    statuses: readonly Name[] | StatusTable<Name>,
    defaultStatus?: NoInfer<Name> | number | null,
    rules: readonly string[] = [],
    helpers?: Helpers,
  ) {
    if (isNameList(statuses)) {
      for (const [value, name] of statuses.entries()) this.defineStatus(name, value);
    } else {
      for (const name in statuses) this.defineStatus(name, statuses[name]);
    }
    for (const rule of rules) {
      const [from = "", to = ""] = rule.split(">").map((name) => name.trim());
      this.defineRule(from, to);
    }
    this.helpers = Object.assign(Object.create(null), helpers);
    this.defaultStatus = this.getValue(defaultStatus, this.values[0] ?? 0);
  }

  /** Values by name. */
  get $(): StatusTable<Name> {
    this.table ??= Object.freeze(Object.fromEntries(this.valuesByName) as StatusTable<Name>);
    return this.table;
  }

  get names(): Name[] {
    return [...this.namesByValue.values()];
  }

  get values(): number[] {
    return [...this.namesByValue.keys()];
  }

  get defaultName(): Name | undefined {
    return this.getName(this.defaultStatus);
  }

  get defaultValue(): number {
    return this.defaultStatus;
  }

  defineStatus(name: Name, value: number): void {
    if (this.valuesByName.has(name)) {
      throw new Error(`Cannot define status, the name '${name}' is duplicated.`);
    }
    if (typeof value !== "number") {
      throw new Error(`Cannot define status, the status value(${value}) must be a number.`);
    }
    this.valuesByName.set(name, value);
    this.namesByValue.set(value, name);
    this.table = undefined;
  }

  defineRule(from: string | number, to: string | number): void {
    const [start, end] = [this.getValue(from), this.getValue(to)];
    if (start === undefined || end === undefined) {
      throw new Error(`Cannot define the rule '${from} > ${to}', one of its states is unknown.`);
    }
    this.rules.set(start, new Set(this.rules.get(start)).add(end));
  }

  defineHelpers(helpers: StatusHelpers): void {
    Object.assign(this.helpers, helpers);
  }

  getName(status: unknown): Name | undefined;
  getName<Fallback>(status: unknown, fallback: Fallback): Name | Fallback;
  getName(status: unknown, fallback?: unknown): unknown {
    if (typeof status === "number") return this.namesByValue.get(status) ?? fallback;
    return typeof status === "string" && this.valuesByName.has(status) ? status : fallback;
  }

  getValue(status: unknown): number | undefined;
  getValue<Fallback>(status: unknown, fallback: Fallback): number | Fallback;
  getValue(status: unknown, fallback?: unknown): unknown {
    if (typeof status === "string") return this.valuesByName.get(status) ?? fallback;
    return typeof status === "number" && this.namesByValue.has(status) ? status : fallback;
  }

  isSame(a: Name | number, b: Name | number): boolean {
    return this.getValue(a, Number.NaN) === this.getValue(b, Number.NaN);
  }

  isLessOrSame(a: Name | number, b: Name | number): boolean {
    return this.getValue(a, Number.NaN) <= this.getValue(b, Number.NaN);
  }

  isGreaterOrSame(a: Name | number, b: Name | number): boolean {
    return this.getValue(a, Number.NaN) >= this.getValue(b, Number.NaN);
  }

  canChange(from: Name | number, to: Name | number): boolean {
    const [start, end] = [this.getValue(from), this.getValue(to)];
    if (start === undefined || end === undefined) return false;
    return this.rules.size === 0 || (this.rules.get(start)?.has(end) ?? false);
  }

  create(status?: Name | number): StatusKeeper<Name, Helpers> {
    return new StatusKeeper(status, this);
  }
}

export default StatusMapper;
