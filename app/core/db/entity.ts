import {
  createProxyHandler,
  createProxyPropertiesMap,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { Schema, type ValuesOf } from "./schema";

/** The fields that most records begin with; record classes extend it. */
export const entitySchema = new Schema({
  gid: { type: "string", primaryKey: true },
  id: { type: "int", indexed: true },
});

/** The members of a record that extensions see; record classes extend them. */
export const entityProperties = createProxyPropertiesMap<Entity>(["gid", "id"]);

export type RawValues = Readonly<Record<string, unknown>>;

/**
 * A record that the database keeps and modules hand on: raw values in one plain map, read and
 * written through the schema of its kind.
 */
export class Entity {
  /** A literal, never the class's own name: the bundler changes that. */
  static readonly NAME: string = "Entity";
  static readonly SCHEMA: Schema = entitySchema;
  static readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = entityProperties;
  static readonly PROXY_HANDLER: ProxyHandler<Entity> = createProxyHandler(entityProperties);

  /**
   * The types of the fields, for `$get`; nothing at run time. A record class declares its own:
   * `declare readonly fields: ValuesOf<typeof chatSchema>`.
   */
  declare readonly fields: ValuesOf<typeof entitySchema>;

  /** The raw values: the stored form of the record. */
  readonly $: Record<string, unknown> = Object.create(null);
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

  /** The stored form itself, not a copy. */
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
      this.$[nameOrValues] = this.schema.convertSetterValue(nameOrValues, value, this);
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

  /** What extension code gets of this record. */
  get proxy(): object {
    this.view ??= new Proxy<Entity>(this, this.proxyHandler);
    return this.view;
  }
}
