import { isSameContent } from '../../../shared/same-content';
import { type ContestedKind, choiceOf, completeVersion, type Version } from './server-versions';

type Members = Readonly<Record<string, unknown>>;

/** Compares two versions in one field. */
function comparing(name: ContestedKind) {
  const saidBy = (version: Version) => choiceOf(name)!.said(version) as Members;
  return (field: readonly string[], a: Version, b: Version): boolean =>
    field.every((member) => isSameContent(saidBy(a)[member], saidBy(b)[member]));
}

/** What two versions can differ in, as lists of members: those that mean something only together are one field. */
export function fieldsOf(name: ContestedKind, ...versions: Version[]): string[][] {
  const { said, together } = choiceOf(name)!;
  const joined: readonly string[] = together;
  const single = new Set(versions.flatMap((version) => Object.keys(said(version))));
  for (const member of joined) single.delete(member);
  return [[...joined], ...[...single].map((member) => [member])].filter((field) => field.length > 0);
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
}

/**
 * What two phones made of one version, where each changed other fields of it; null where both changed the same. Both versions
 * have all that was only added to either.
 */
export function joinChanges(
  name: ContestedKind,
  { origin, ours, theirs, left }: TwoVersions,
): Version | null {
  const isSame = comparing(name);
  /** What was only added since is no change. */
  const isUnchanged = (field: readonly string[], version: Version, before: Version) =>
    isSame(field, version, completeVersion(name, before, version));
  const oldOnes = origin ? [origin, ...left] : left;
  const changes: Record<string, unknown> = {};
  for (const field of fieldsOf(name, ours, theirs)) {
    if (isSame(field, ours, theirs)) continue;
    const isOurs = !origin || !isUnchanged(field, ours, origin);
    const isTheirs = !oldOnes.some((old) => isUnchanged(field, theirs, old));
    if (isOurs === isTheirs) return null;
    if (isOurs) for (const member of field) changes[member] = (ours as unknown as Members)[member];
  }
  const { updatedAt } = ours.updatedAt < theirs.updatedAt ? theirs : ours;
  return { ...theirs, ...changes, updatedAt };
}
