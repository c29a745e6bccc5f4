/*
 * Puts a new scope on the first rifle in the physics and changes the record only later. Between
 * the two, the turret and the record may disagree; `mountedAt` marks that time, is set by the
 * change and cleared by the telling, and prevents a second change meanwhile. The telling copies
 * the turret's clicks into the record and may add since when the scope has been on.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { RifleProfile } from '../../../records/record-types';
import { lastChanges, withMountedSince } from '../../../records/rifle/mounted-since';
import { nowIso } from '../../../shared/times';
import type { Memory } from './memory';
import type { Phones } from './phones';
import { anglesOf, type Physics } from './physics';

const CLICKS = { moa: 0.25, mil: 0.1 } as const;

/** New scopes, most with other clicks, which their owner zeroes and shoots with before they tell a phone. */
export function createLateScopes(
  { between, chance }: World,
  physics: Physics,
  phones: Phones,
  memory: Memory,
  tell: (what: string) => void,
  mayBeWrong: boolean,
) {
  const rifle = () => phones.document().rifles[0]!;
  const withRifle = (changed: (rifle: RifleProfile) => RifleProfile) =>
    phones.change((now) => ({
      ...now,
      rifles: now.rifles.map((each, i) => (i === 0 ? changed(each) : each)),
    }));
  // When the scope was mounted that the record doesn't have yet; falsy while there is none.
  let mountedAt = '';
  const mount = (clickUnit: keyof typeof CLICKS) =>
    physics.setTurret({ clickUnit, clickValue: CLICKS[clickUnit] });
  // Only the turret gets the other unit, and the record keeps its own. `mountedAt` stays unset,
  // since this is no new scope to tell of.
  if (mayBeWrong && chance(0.5)) {
    mount(rifle().clickUnit === 'moa' ? 'mil' : 'moa');
    tell('has typed the wrong clicks for the first scope');
  }

  return {
    /** What the record says of the turret is true. */
    isTold: () => !physics.turret() || (!mountedAt && physics.turret()?.clickUnit === rifle().clickUnit),
    change(loadId: string): void {
      if (mountedAt || !memory.knowsRifles()) return;
      // A true draw switches the unit, 'moa' to 'mil' or 'mil' to 'moa'; a false one keeps it. So
      // seven scopes in ten have another unit than the record.
      const clickUnit = (rifle().clickUnit === 'moa') === chance(0.7) ? 'mil' : 'moa';
      mountedAt = nowIso();
      mount(clickUnit);
      // The zero is what this load needs at the zero distance, give or take up to 0.1 MOA for each
      // turret.
      const neededRad = physics.neededRad(loadId, rifle().zeroDistanceM);
      physics.turnScales(
        anglesOf((turret) => neededRad[turret] + (between(-10, 10) / 100) * RADIANS_PER_MOA),
      );
      // The phone in hand learns of the turn at once, although its record still has the former
      // scope. Shots from before no longer count for the zero.
      memory.hears({ what: 'turned' });
      tell(`zeroes a new scope with ${loadId}, whose clicks are in ${clickUnit}`);
    },
    tellOfIt(): void {
      if (!mountedAt || !memory.knowsRifles()) return;
      // Kept before the reset, as both the scope's name and the time of mounting need it.
      const since = mountedAt;
      mountedAt = '';
      const { clickUnit, clickValue } = physics.turret()!;
      const click = { clickUnit, clickValue, manualClickUnit: clickUnit, manualClickValue: clickValue };
      const scope = `Scope of ${since}`;
      withRifle((now) => ({ ...now, ...click, scope, remountedAt: nowIso(), updatedAt: nowIso() }));
      memory.hears({ what: 'remounted' });
      // If the time isn't said, another turn happens that no phone learns of here: the shots seen
      // so far stop counting, and `knowsZero` becomes false.
      const isSaid = chance(0.7);
      if (isSaid) {
        withRifle((now) => withMountedSince(now, lastChanges(now)[0]!, since));
        // What was shot at the zero since may tell of it.
        memory.hears({ what: 'zero said' });
      } else {
        // No phone can know which shots were its own.
        memory.happens({ what: 'turned' });
      }
      tell(`tells of the scope${isSaid ? ', and since when it is on' : ''}`);
    },
  };
}
