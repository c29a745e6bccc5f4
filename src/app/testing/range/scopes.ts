import type { World } from '../../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import type { LoadProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { WITHOUT_SCOPE, withScope } from './first-record';
import type { Memory } from './memory';
import type { Phones } from './phones';
import { anglesOf, type Physics } from './physics';

/** A scope that is moved from rifle to rifle, and sits a little otherwise each time. */
export function createScope(
  { between, chance }: World,
  physics: Physics,
  { change }: Phones,
  memory: Memory,
  tell: (what: string) => void,
) {
  let rifleId = 'rifle-1';

  return {
    isOnRifleOf: (load: LoadProfile) => load.rifleId === rifleId,
    move(): void {
      if (!memory.knowsRifles()) return;
      const formerId = rifleId;
      rifleId = rifleId === 'rifle-1' ? 'rifle-2' : 'rifle-1';
      physics.turnScales(anglesOf(() => between(-5, 5) * RADIANS_PER_MOA));
      memory.hears({ what: 'turned' });
      // A scope sits on one rifle, so whoever tells where it is needn't tell where it was.
      const isTakenOff = chance(0.5);
      change((now) => ({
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
