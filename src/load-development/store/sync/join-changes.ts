import { meetTexts } from '../../../document/items/lines';
import { isSameContent } from '../../../shared/same-content';
import { textOf } from '../../../shared/stored-values';
import { type ContestedKind, choiceOf, type Version, withAdded } from './server-versions';

type Members = Readonly<Record<string, unknown>>;

const isSameIn = (members: readonly string[], a: Members, b: Members): boolean =>
  members.every((member) => isSameContent(a[member], b[member]));

/** What two versions can differ in, as lists of members: those that mean something only together are one field. */
export function fieldsOf(name: ContestedKind, ...versions: Version[]): string[][] {
  const { said, together } = choiceOf(name)!;
  const joined: readonly string[] = together;
  const single = new Set(versions.flatMap((version) => Object.keys(said(version))));
  for (const member of joined) single.delete(member);
  return [[...joined], ...[...single].map((member) => [member])].filter((field) => field.length > 0);
}

const withValues = (name: ContestedKind, version: Version, values: Members): Version =>
  choiceOf(name)!.withFields?.(version, values) ?? { ...version, ...values };

/** What two phones have made of the notes of one version. */
const metNotes = (member: string, before: Members, their: Members, our: Members): string =>
  meetTexts(textOf(before[member]), textOf(their[member]), textOf(our[member]));

/** The version that the owner has chosen, with what the other phone has noted: that is nothing to choose between. */
export function withNotesOf(name: ContestedKind, chosen: Version, other: Version, origin: Version): Version {
  const { said, isNote } = choiceOf(name)!;
  const [our, their, before] = [chosen, other, origin].map((version) => said(version) as Members) as [
    Members,
    Members,
    Members,
  ];
  const notes = fieldsOf(name, chosen, other).flatMap(([member = '']) => {
    const met = isNote(member) ? metNotes(member, before, their, our) : our[member];
    return met === our[member] ? [] : [[member, met]];
  });
  return notes.length > 0 ? withValues(name, chosen, Object.fromEntries(notes)) : chosen;
}

interface TwoVersions {
  /** What both were made of, if anybody knows. */
  origin: Version | null;
  ours: Version;
  theirs: Version;
  /**
   * What this phone went on from before the server took any of it. Another one has that, too, if one of them was set up with
   * the other's data.
   */
  left: readonly Version[];
  /** What the server has shown just before theirs: whoever wrote theirs knew that. */
  passed: readonly Version[];
  /**
   * What the server has had of the record so far. Whoever says the same again does so on purpose. There may be hundreds, and few
   * changes need them.
   */
  told(): readonly Version[];
}

/**
 * What two phones made of one version, where each changed other fields of it; null where both changed the same. Both versions
 * have all that was only added to either, and of notes each phone's lines stay.
 */
export function joinChanges(
  name: ContestedKind,
  { origin, ours, theirs, left, passed, told }: TwoVersions,
): Version | null {
  const { said, isCount, isNote } = choiceOf(name)!;
  const saidBy = (version: Version) => said(version) as Members;
  const before = (version: Version, after: Version) => saidBy(withAdded(name, version, after));
  const [our, their] = [saidBy(ours), saidBy(theirs)];
  const ourOrigin = origin && before(origin, ours);
  const beforeTheirs = (versions: readonly Version[]) => versions.map((version) => before(version, theirs));
  const theirOrigin = beforeTheirs(origin ? [origin] : []);
  const leftHere = beforeTheirs(left);
  const passedThere = beforeTheirs(passed);
  const kept: Record<string, unknown> = {};
  for (const field of fieldsOf(name, ours, theirs)) {
    const isIn = (value: Members, versions: readonly Members[]) =>
      versions.some((old) => isSameIn(field, value, old));
    // Whatever they say, nobody has changed it here.
    if (isIn(our, [their, ...(ourOrigin ? [ourOrigin] : [])])) continue;
    const isGivenBack = isIn(their, theirOrigin);
    // They have gone on from the same.
    if (!isGivenBack && isIn(our, passedThere)) continue;
    const isOld = isGivenBack || (isIn(their, leftHere) && !isIn(their, beforeTheirs(told())));
    const [member = ''] = field;
    if (isOld) for (const own of field) kept[own] = our[own];
    else if (ourOrigin && isNote(member)) {
      kept[member] = metNotes(member, ourOrigin, their, our);
    } else if (!isCount?.(member)) return null;
    else if (Number(our[member]) > Number(their[member])) kept[member] = our[member];
  }
  const { updatedAt } = ours.updatedAt < theirs.updatedAt ? theirs : ours;
  return { ...withValues(name, theirs, kept), updatedAt };
}
