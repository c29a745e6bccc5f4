import { fieldTimeOf } from '../../../document/items/fields';
import type { RifleProfile } from '../../../records/record-types';
import { isOtherScope, mountedOn } from '../../../records/rifle/mounted';
import { sightOf, wrongSightsOf } from '../../../records/rifle/sight';
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { nowAfter } from '../../../shared/times';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';

// Older releases kept no former scopes. Only the shots of then, which keep their rifle as it was, show that there was another one.

export const shotsByRifle = remembered((shotEvents: CalibrationLedger['shotEvents']) =>
  grouped(
    [...shotEvents].sort((one, other) => (one.usedAt < other.usedAt ? -1 : 1)),
    ({ snapshot }) => snapshot.rifle.id,
  ),
);

/** The rifle with its last former scope, where its record knows of none and its shots do. */
export function withShownScope(rifle: RifleProfile, shots: readonly UsedSolutionShotEvent[]): RifleProfile {
  if (rifle.formerMounted) return rifle;
  const now = { ...rifle, ...mountedOn(rifle) };
  const sights = [rifle, ...wrongSightsOf(rifle)].map((sight) => ({ ...now, ...sightOf(sight) }));
  const hadOther = ({ snapshot: { rifle: then } }: UsedSolutionShotEvent) =>
    // Years of shots had the one of now, and are soon looked through.
    (then.scope !== rifle.scope ||
      then.clickUnit !== rifle.clickUnit ||
      then.clickValue !== rifle.clickValue) &&
    sights.every((sight) => isOtherScope(then, sight));
  const last = shots.findLastIndex(hadOther);
  if (last < 0) return rifle;
  const { usedAt, snapshot } = shots[last]!;
  const { scope, componentAttachments, remountedAt } = snapshot.rifle;
  // The scope's field may have been touched again since, but not before it was changed.
  const known = [rifle.remountedAt, fieldTimeOf(rifle, 'scope'), shots[last + 1]?.usedAt];
  const until = known.filter((at) => at !== undefined && at > usedAt).sort()[0] ?? nowAfter(usedAt, usedAt);
  // Of what was changed before something else was, nobody remembers the shot.
  if (rifle.remountedAt && rifle.remountedAt > until) return rifle;
  const former = { ...sightOf(snapshot.rifle), scope, componentAttachments, remountedAt, until };
  return { ...rifle, remountedAt: until, formerMounted: [former] };
}
