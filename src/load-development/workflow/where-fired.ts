import { publishedWhereFired, statementsIn } from '../../records/charges/published/rifle-maxima';
import { preferStored } from '../../shared/prefer-stored';
import { listOf, textOf } from '../../shared/stored-values';
import type { Plans } from './plan-words';
import { publishedChargesIn } from './published-by-plans';

/**
 * Plans as their boxes are held to what is published where this rifle may fire them: what was confirmed for the one that they were planned for says
 * nothing of it.
 */
export function whereFired<Snapshot extends Plans>(snapshot: Snapshot, rifleId: string): Snapshot {
  const { elsewhere = [] } = snapshot;
  // Most owners have compared nothing, and years of plans aren't soon read.
  const isAny = [...elsewhere, ...snapshot.revisions].some(
    (said) => 'forRifles' in said || listOf(said.overrules).length > 0,
  );
  if (!isAny) return snapshot;
  const planned = publishedChargesIn(snapshot);
  const all = [...planned, ...elsewhere];
  const published = publishedWhereFired(all, rifleId);
  const held = statementsIn(all, rifleId);
  const revisions = snapshot.revisions.map((revision) => {
    const overrules = listOf(revision.overrules).map(textOf);
    const left = overrules.filter((id) => !held.includes(id));
    return left.length < overrules.length ? { ...revision, overrules: left } : revision;
  });
  return preferStored(snapshot, {
    ...snapshot,
    elsewhere: published === all ? snapshot.elsewhere : published.slice(planned.length),
    revisions: preferStored(snapshot.revisions, revisions),
  });
}
