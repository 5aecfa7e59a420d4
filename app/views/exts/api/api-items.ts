/** Reads the reference of the extension API, and finds entries in it. */

export interface ApiType {
  /** The type as it is shown. */
  readonly value: string;
  /** Members of an object. */
  readonly members?: readonly ApiField[];
}

/** A parameter of a function, or a member of an object. */
export interface ApiField {
  readonly name: string;
  readonly type: ApiType;
  readonly optional?: boolean;
  readonly default?: string;
  readonly desc?: string;
}

export interface ApiSignature {
  readonly params: readonly ApiField[];
  readonly return: { readonly type: ApiType; readonly desc?: string };
}

interface Entry {
  /** "vext.im" for "im.getChat". */
  readonly module: string;
  readonly name: string;
  readonly title: string;
  readonly desc?: string;
  readonly example?: string;
  /** Overrides the kind that results from the other members. */
  readonly type?: string;
  readonly level?: number;
  readonly signatures?: readonly ApiSignature[];
  readonly properties?: readonly ApiField[];
}

interface ModuleReference {
  readonly name: string;
  readonly title: string;
  readonly hasPermission?: boolean;
}

interface Label {
  readonly id: string;
  readonly title: string;
  readonly list?: readonly ModuleReference[];
}

/** Content of the file "api.json". */
export interface ApiFile {
  readonly version?: string;
  readonly createTime?: string;
  readonly modules?: readonly ModuleReference[];
  /** Declarations that the entries refer to. */
  readonly types?: readonly Entry[];
  readonly list?: readonly Entry[];
  readonly label?: readonly Label[];
}

export interface ApiItem extends Entry {
  readonly id: string;
  /** Path of the module, such as "im". */
  readonly path: string;
  /** Kind of the entry, such as "function". */
  readonly type: string;
  readonly level: number;
  readonly hasPermission: boolean;
}

export interface ApiModule {
  readonly path: string;
  readonly title: string;
  readonly hasPermission: boolean;
}

export interface ApiLabel {
  readonly id: string;
  readonly title: string;
  readonly modules: readonly ApiModule[];
}

export interface ApiReference {
  readonly items: readonly ApiItem[];
  readonly labels: readonly ApiLabel[];
  /** Sorted by path. Modules without entries are left out. */
  readonly modules: readonly ApiModule[];
  readonly levels: readonly number[];
}

export const NO_REFERENCE: ApiReference = { items: [], labels: [], modules: [], levels: [] };

const PREFIX = "vext.";

const isInAPI = ({ module }: Entry): boolean => module.startsWith(PREFIX);

const toModule = ({ name, title, hasPermission = false }: ModuleReference): ApiModule => ({
  path: name.startsWith(PREFIX) ? name.slice(PREFIX.length) : name,
  title,
  hasPermission,
});

function kindOfType({ type, properties }: Entry, path: string): string {
  if (type) return type;
  if (properties) return "interface";
  return path.startsWith("node") ? "module" : "type";
}

/** @param permitted names of the API entries that the user may use, in lower case */
export function readReference(file: ApiFile, permitted: ReadonlySet<string>): ApiReference {
  const toItem = (entry: Entry): Omit<ApiItem, "type" | "level" | "hasPermission"> => ({
    ...entry,
    id: `${entry.module}.${entry.name}`,
    path: entry.module.slice(PREFIX.length),
  });
  const types = (file.types ?? []).filter(isInAPI).map((entry): ApiItem => {
    const item = toItem(entry);
    return { ...item, type: kindOfType(entry, item.path), level: 0, hasPermission: true };
  });
  const entries = (file.list ?? []).filter(isInAPI).map((entry): ApiItem => {
    const item = toItem(entry);
    const { path, id } = item;
    const names = [id.slice(PREFIX.length), path, path.split(".", 1)[0] ?? path];
    return {
      ...item,
      type: entry.type ?? (entry.signatures ? "function" : "object"),
      level: entry.level ?? 0,
      hasPermission: names.some((name) => permitted.has(name.toLowerCase())),
    };
  });
  const items = [...types, ...entries];
  const used = new Set(items.map(({ path }) => path));
  const modules = (file.modules ?? []).map(toModule).filter(({ path }) => used.has(path));
  return {
    items,
    labels: (file.label ?? []).map(({ id, title, list = [] }) => ({
      id,
      title,
      modules: list.map(toModule),
    })),
    modules: modules.sort((a, b) => (a.path < b.path ? -1 : 1)),
    levels: [...new Set([0, ...items.map(({ level }) => level)])].sort((a, b) => a - b),
  };
}

/** Inside of a mark such as "[im|members]", as a list. */
const optionsIn = (text: string): readonly string[] => text.split("|");

/**
 * Whether an entry matches a word in lower case: "@l3|4" for levels, "[im|user]" for modules, or a part
 * of its name, module or title.
 */
function matchesWord({ level, path, name, title }: ApiItem, word: string): boolean {
  if (word.startsWith("@l") && optionsIn(word.slice(2)).includes(String(level))) return true;
  if (/^\[.*\]$/.test(word) && optionsIn(word.slice(1, -1)).includes(path.toLowerCase())) {
    return true;
  }
  return `${name} ${path} ${title}`.toLowerCase().includes(word);
}

export function searchItems(items: readonly ApiItem[], text: string): readonly ApiItem[] {
  const words = text.trim().toLowerCase().split(" ");
  return items.filter((item) => words.every((word) => matchesWord(item, word)));
}

export type SortKey = "name" | "level";

/** Descending order also reverses entries that are equal. */
export function sortItems(
  items: readonly ApiItem[],
  key: SortKey,
  isDescending: boolean,
): readonly ApiItem[] {
  const sorted = items.toSorted((a, b) =>
    key === "level" ? a.level - b.level : a.name.localeCompare(b.name),
  );
  return isDescending ? sorted.reverse() : sorted;
}
