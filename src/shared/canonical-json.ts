/** How one kind of record is written. Stored fingerprints rest on it, so it must stay as it is. */
export interface CanonicalForm {
  /** Puts the names of a record's members in order, in place. */
  sortNames(names: string[]): string[];
  writeNumber(value: number): string;
}

/**
 * One JSON text for equal content, whatever the order of members; absent members are left out. A record that is written
 * in a shorter form counts as that form.
 */
export function canonicalJson(value: unknown, form: CanonicalForm): string {
  if (typeof value === 'number') return form.writeNumber(value);
  if (typeof value !== 'object' || value === null) return JSON.stringify(value) ?? 'null';
  if (Array.isArray(value)) return `[${value.map((entry) => canonicalJson(entry, form)).join(',')}]`;
  if ('toJSON' in value && typeof value.toJSON === 'function') return canonicalJson(value.toJSON(), form);
  const record = value as Record<string, unknown>;
  let members = '';
  for (const name of form.sortNames(Object.keys(record))) {
    const member = record[name];
    if (member !== undefined) {
      members += `${members && ','}${JSON.stringify(name)}:${canonicalJson(member, form)}`;
    }
  }
  return `{${members}}`;
}

/** The same text of a long record in pieces: the entries of its lists come one by one. */
export function* canonicalPieces(record: object, form: CanonicalForm): Generator<string, void> {
  const members = record as Record<string, unknown>;
  let before = '{';
  for (const name of form.sortNames(Object.keys(members))) {
    const member = members[name];
    if (member === undefined) continue;
    yield `${before}${JSON.stringify(name)}:`;
    before = ',';
    if (Array.isArray(member) && member.length > 0) {
      for (const [i, entry] of member.entries()) yield (i === 0 ? '[' : ',') + canonicalJson(entry, form);
      yield ']';
    } else {
      yield canonicalJson(member, form);
    }
  }
  yield before === '{' ? '{}' : '}';
}
