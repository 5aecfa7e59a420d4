import { createProxyHandler, createProxyPropertiesMap } from "./proxy-helper";
import type { StatusHelpers, StatusMapper } from "./status";

export type HelperValues<Helpers extends StatusHelpers> = {
  readonly [Name in keyof Helpers]: ReturnType<Helpers[Name]>;
};

/** A keeper's members that extensions can use. */
export type StatusView<
  Name extends string,
  Helpers extends StatusHelpers,
> = HelperValues<Helpers> & {
  readonly name: Name;
  readonly value: number;
  is(status: Name | number): boolean;
};

/** Holds the current state and notifies its owner of changes. */
export class StatusKeeper<
  Name extends string = string,
  Helpers extends StatusHelpers = StatusHelpers,
> {
  readonly mapper: StatusMapper<Name, Helpers>;
  /** Results of the helpers, computed on each access. */
  readonly $: HelperValues<Helpers>;
  onChange?: (value: number, oldValue: number, keeper: StatusKeeper<Name, Helpers>) => void;

  private current: number;
  private view: StatusView<Name, Helpers> | undefined;

  constructor(status: Name | number | undefined, mapper: StatusMapper<Name, Helpers>) {
    this.mapper = mapper;
    this.current = mapper.getValue(status, mapper.defaultValue);
    const ask = (helper: (keeper: this) => unknown) => ({
      enumerable: true,
      get: () => helper.call(this, this),
    });
    const answers = Object.entries(mapper.helpers).map(([name, helper]) => [name, ask(helper)]);
    this.$ = Object.defineProperties(Object.create(null), Object.fromEntries(answers));
  }

  get status(): number {
    return this.current;
  }

  get value(): number {
    return this.current;
  }

  get name(): Name | undefined {
    return this.mapper.getName(this.current);
  }

  is(status: Name | number): boolean {
    return this.mapper.getValue(status) === this.current;
  }

  canChange(to: Name | number, from: Name | number = this.current): boolean {
    const isOther = this.mapper.getValue(to) !== this.mapper.getValue(from);
    return isOther && this.mapper.canChange(from, to);
  }

  /** Returns whether the keeper has the given state afterwards. */
  change(status: Name | number): boolean {
    const { current: oldValue, mapper } = this;
    const value = mapper.getValue(status);
    if (value === oldValue) return true;
    if (value === undefined || !this.canChange(value)) {
      const [from, to] = [`${this.name}(${oldValue})`, `${mapper.getName(status)}(${value})`];
      console.error(`Status "${from}" cannot change to "${to}" with conversion rules.`, this);
      return false;
    }
    this.current = value;
    this.onChange?.(value, oldValue, this);
    return true;
  }

  get proxy(): StatusView<Name, Helpers> {
    this.view ??= new Proxy<object>(this, this.createViewHandler()) as StatusView<Name, Helpers>;
    return this.view;
  }

  private createViewHandler(): ProxyHandler<object> {
    const members = createProxyPropertiesMap<this>([
      "name",
      "value",
      { name: "is", func: (keeper, status: Name | number) => keeper.is(status) },
      ...Object.keys(this.mapper.helpers).map((name) => ({
        name,
        get: (keeper: this) => keeper.$[name],
      })),
    ]);
    return createProxyHandler(members);
  }
}

export default StatusKeeper;
