import type { Member } from "@/core/profile/member";

const namesOf = ({ account, realname }: Member): readonly string[] =>
  account === realname ? [account] : [account, realname];

/** Index for finding members by their exact account or name. */
export class NameIndex {
  private readonly idsByName = new Map<string, Set<number>>();
  private readonly namesById = new Map<number, readonly string[]>();

  constructor(members: Iterable<Member>) {
    for (const member of members) this.put(member);
  }

  /** Adds a member or updates its names. */
  put(member: Member): void {
    const { id } = member;
    const names = namesOf(member);
    const known = this.namesById.get(id);
    if (known?.length === names.length && known.every((name, place) => name === names[place])) {
      return;
    }
    this.remove(id);
    this.namesById.set(id, names);
    for (const name of names) {
      if (!name) continue;
      const ids = this.idsByName.get(name);
      if (ids) ids.add(id);
      else this.idsByName.set(name, new Set([id]));
    }
  }

  remove(id: number): void {
    for (const name of this.namesById.get(id) ?? []) {
      const ids = this.idsByName.get(name);
      ids?.delete(id);
      if (ids?.size === 0) this.idsByName.delete(name);
    }
    this.namesById.delete(id);
  }

  /** If several members have this name, returns the one who was added first. */
  find(name: string): number | undefined {
    const [id] = this.idsByName.get(name) ?? [];
    return id;
  }
}
