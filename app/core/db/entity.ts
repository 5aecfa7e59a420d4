import {
  createProxyHandler,
  createProxyPropertiesMap,
  createView,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { Schema, type ValuesOf } from "./schema";

/** Common fields of records, extended by record classes. */
export const entitySchema = new Schema({
  gid: { type: "string", primaryKey: true },
  id: { type: "int", indexed: true },
});

/** Members that extensions can access, extended by record classes. */
export const entityProperties = createProxyPropertiesMap<Entity>(["gid", "id"]);

export type RawValues = Readonly<Record<string, unknown>>;

/**
 * Prototype of raw values. With `null` instead, the browser stores each object as a hash table, which
 * takes several times the memory.
 */
const withoutMembers = Object.create(null);
const ordinary = { configurable: true, enumerable: true, writable: true };

/** A database record. Its raw values are read and written through the schema of its class. */
export class Entity {
  /** A literal, because the bundler changes class names. */
  static readonly NAME: string = "Entity";
  static readonly SCHEMA: Schema = entitySchema;
  static readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = entityProperties;
  static readonly PROXY_HANDLER: ProxyHandler<Entity> = createProxyHandler(entityProperties);

  /**
   * Types of the fields, for `$get`. Doesn't exist at run time. Record classes declare their own:
   * `declare readonly fields: ValuesOf<typeof chatSchema>`.
   */
  declare readonly fields: ValuesOf<typeof entitySchema>;

  /** The raw values as they are stored. */
  readonly $: Record<string, unknown> = Object.create(withoutMembers);
  entityType: string;
  private view: object | undefined;

  constructor(values?: RawValues | null, entityType: string = Entity.NAME) {
    if (values) this.$set(values);
    this.ensureGid();
    this.entityType = entityType;
  }

  get proxyHandler(): ProxyHandler<Entity> {
    return Entity.PROXY_HANDLER;
  }

  ensureGid(): void {
    this.$.gid ??= crypto.randomUUID();
  }

  /** Returns the raw values themselves, not a copy. */
  plain(): Record<string, unknown> {
    this.ensureGid();
    return this.$;
  }

  get gid(): string {
    return String(this.$get("gid"));
  }

  get id(): number {
    return this.$get("id", 0);
  }

  set id(id: number | string) {
    this.$set("id", id);
  }

  get schema(): Schema {
    return Entity.SCHEMA;
  }

  $set(name: string, value: unknown): this;
  $set(values: RawValues): this;
  $set(nameOrValues: string | RawValues, value?: unknown): this {
    if (typeof nameOrValues === "string") {
      const converted = this.schema.convertSetterValue(nameOrValues, value, this);
      if (nameOrValues in this.$) this.$[nameOrValues] = converted;
      // Adding more than about 16 fields by assignment would also lead to a hash table.
      else Object.defineProperty(this.$, nameOrValues, { ...ordinary, value: converted });
    } else {
      for (const [name, fieldValue] of Object.entries(nameOrValues)) this.$set(name, fieldValue);
    }
    return this;
  }

  $get<Name extends keyof this["fields"] & string>(name: Name): this["fields"][Name];
  $get<Name extends keyof this["fields"] & string, Fallback>(
    name: Name,
    fallback: Fallback,
  ): Exclude<this["fields"][Name], undefined> | Fallback;
  $get(name: string, fallback?: unknown): unknown {
    const value = this.schema.convertGetterValue(name, this.$[name], this);
    return value === undefined ? fallback : value;
  }

  /** The restricted view for extensions. */
  get proxy(): object {
    this.view ??= createView(this, this.proxyHandler);
    return this.view;
  }
}
