/** The members that a record holds beyond the allowed ones, in its own order. */
export function membersBeyond(allowed: readonly string[], record: object): string[] {
  return Object.keys(record).filter((name) => !allowed.includes(name));
}

/** Whether a record has all of these members and no other. */
export function hasExactMembers(names: readonly string[], record: object): boolean {
  return names.every((name) => Object.hasOwn(record, name)) && membersBeyond(names, record).length === 0;
}
