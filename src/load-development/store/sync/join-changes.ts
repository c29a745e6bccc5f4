import { isSameContent } from '../../../shared/same-content';
import { type ContestedKind, choiceOf, completeVersion, type Version } from './server-versions';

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
  /** What the server has had of the record so far. Whoever says the same again does so on purpose. */
  told: readonly Version[];
}

/**
 * What two phones made of one version, where each changed other fields of it; null where both changed the same. Both versions
 * have all that was only added to either.
 */
export function joinChanges(
  name: ContestedKind,
  { origin, ours, theirs, left, told }: TwoVersions,
): Version | null {
  const { said } = choiceOf(name)!;
  const saidBy = (version: Version) => said(version) as Members;
  const before = (version: Version, after: Version) => saidBy(completeVersion(name, version, after));
  const [our, their] = [saidBy(ours), saidBy(theirs)];
  const ourOrigin = origin && before(origin, ours);
  const beforeTheirs = (versions: readonly Version[]) => versions.map((version) => before(version, theirs));
  const theirOrigin = beforeTheirs(origin ? [origin] : []);
  const leftHere = beforeTheirs(left);
  const toldSoFar = beforeTheirs(told);
  const changes: Record<string, unknown> = {};
  for (const field of fieldsOf(name, ours, theirs)) {
    // Whatever they say, nobody has changed it here.
    if (isSameIn(field, our, their) || (ourOrigin && isSameIn(field, our, ourOrigin))) continue;
    const isIn = (versions: readonly Members[]) => versions.some((old) => isSameIn(field, their, old));
    const isOld = isIn(theirOrigin) || (isIn(leftHere) && !isIn(toldSoFar));
    if (!isOld) return null;
    for (const member of field) changes[member] = (ours as unknown as Members)[member];
  }
  const { updatedAt } = ours.updatedAt < theirs.updatedAt ? theirs : ours;
  return { ...theirs, ...changes, updatedAt };
}
