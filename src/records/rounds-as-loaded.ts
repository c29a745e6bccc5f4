import type { LocalData } from '../document/local-data';
import { membersOf, textOf } from '../shared/stored-values';
import { editedBatch } from './made-with';
import type { LoadProfile } from './record-types';
import { isSurelyCalled } from './renamed-part';

// A batch that says no powder or bullet has those of its load, and goes on to have them once that gets others.

const isAnother = (before: LoadProfile, now: LoadProfile) => ({
  powder: !isSurelyCalled('powder', before.powder, now.powder),
  bullet: !isSurelyCalled('bullet', before.bullet, now.bullet, now.bulletWeightGrains),
  bulletWeightGrains: before.bulletWeightGrains !== now.bulletWeightGrains,
});

/** The document after a load was changed, with what was in its rounds until then. `before` is the load as it was. */
export function withRoundsAsLoaded(document: LocalData, before: LoadProfile | undefined): LocalData {
  const now = document.loads.find(({ id }) => id === before?.id);
  if (!before || !now) return document;
  const others = Object.entries(isAnother(before, now)).flatMap(([part, isOther]) => {
    const said = before[part as keyof ReturnType<typeof isAnother>];
    return isOther && said ? [[part, said] as const] : [];
  });
  if (others.length === 0) return document;
  const reloadBatches = document.reloadBatches.map((batch) => {
    const { loadId, ...says } = membersOf(batch);
    const unsaid = textOf(loadId) === before.id ? others.filter(([part]) => !says[part]) : [];
    return unsaid.length > 0 ? editedBatch({ ...batch, ...Object.fromEntries(unsaid) }) : batch;
  });
  return { ...document, reloadBatches };
}
