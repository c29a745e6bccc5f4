import type { World } from '../../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { LoadProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { WITHOUT_SCOPE, withScope } from './first-record';
import type { Happening, Memory, Seen } from './memory';
import type { Phones } from './phones';
import { anglesOf, type Physics } from './physics';

const ofRifle = ({ loadId }: Seen): string => (['load-1', 'load-2'].includes(loadId) ? 'rifle-1' : 'rifle-2');

/** A scope that is moved from rifle to rifle, and sits a little otherwise each time. */
export function createScope(
  { between, chance }: World,
  physics: Physics,
  phones: Phones,
  memory: Memory,
  tell: (what: string) => void,
) {
  let rifleId = 'rifle-1';
  /** Moves that nobody could write down, and what was shot before. */
  let unwritten: { turned: Happening; before: Seen | undefined } | undefined;

  return {
    /** A shot with the other rifle tells that the scope went there. */
    learnFromShots(): void {
      const last = memory.lastSeen();
      if (!unwritten || last === unwritten.before) return;
      if (last && unwritten.before && ofRifle(last) !== ofRifle(unwritten.before))
        memory.learns(unwritten.turned);
      unwritten = undefined;
    },
    isOnRifleOf: (load: LoadProfile) => load.rifleId === rifleId,
    move(): void {
      if (!memory.knowsRifles()) return;
      const formerId = rifleId;
      rifleId = rifleId === 'rifle-1' ? 'rifle-2' : 'rifle-1';
      physics.turnScales(anglesOf(() => between(-5, 5) * RADIANS_PER_MOA));
      // Where its record still has it, nobody can choose it again.
      if (phones.document().rifles.some(({ id, scope }) => id === rifleId && scope)) {
        const turned = { what: 'turned' } as const;
        memory.happens(turned);
        unwritten = { turned, before: unwritten?.before ?? memory.lastSeen() };
        tell(`moves the scope to ${rifleId}, which has it by its record`);
        return;
      }
      memory.hears({ what: 'turned' });
      // A scope sits on one rifle, so whoever tells where it is needn't tell where it was.
      const isTakenOff = chance(0.5);
      phones.change((now) => ({
        ...now,
        rifles: now.rifles.map((rifle) => {
          const updatedAt = nowIso();
          if (rifle.id === rifleId) return { ...rifle, ...withScope(updatedAt), updatedAt };
          return isTakenOff ? { ...rifle, ...WITHOUT_SCOPE, updatedAt } : rifle;
        }),
      }));
      memory.hears({ what: 'remounted' });
      tell(`moves the scope to ${rifleId}${isTakenOff ? '' : `, and says nothing of ${formerId}`}`);
    },
  };
}
