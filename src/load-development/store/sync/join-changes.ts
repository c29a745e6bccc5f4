import { isSameContent } from '../../../shared/same-content';
import { type ContestedKind, choiceOf, type Version } from './server-versions';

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

/** The two versions that met, as they are and with all that was only added to either. */
interface TwoVersions {
  local: Version;
  remote: Version;
  ours: Version;
  theirs: Version;
}

interface Beginnings {
  /** What both were made of, if anybody knows. */
  origin: Version | null;
  /**
   * What this phone went on from before the server took any of it. Another one has that, too, if one of them was set up with
   * the other's data.
   */
  left: readonly Version[];
}

/** What two phones made of one version, where each changed other fields of it; null where both changed the same. */
export function joinChanges(
  name: ContestedKind,
  { local, remote, ours, theirs }: TwoVersions,
  { origin, left }: Beginnings,
): Version | null {
  const isSame = comparing(name);
  const oldOnes = origin ? [origin, ...left] : left;
  const changes: Record<string, unknown> = {};
  for (const field of fieldsOf(name, ours, theirs)) {
    if (isSame(field, ours, theirs)) continue;
    const isOurs = !origin || !isSame(field, local, origin);
    const isTheirs = !oldOnes.some((old) => isSame(field, remote, old));
    if (isOurs === isTheirs) return null;
    if (isOurs) for (const member of field) changes[member] = (ours as unknown as Members)[member];
  }
  const { updatedAt } = ours.updatedAt < theirs.updatedAt ? theirs : ours;
  return { ...theirs, ...changes, updatedAt };
}
