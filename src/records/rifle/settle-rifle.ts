import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import type { RifleProfile } from '../record-types';
import type { Barrelled } from './barrel';
import { settleBarrel } from './settle-barrel';
import { settleLoads } from './settle-loads';
import { settleSight } from './settle-sight';
import { settleZero, type TypedZero } from './settle-zero';

/** Before a rifle is saved: whether it was changed, or only its record was wrong, decides what becomes of all that is known of it. */
export function settleRifle(
  dialogs: Dialogs,
  document: LocalData,
  rifle: Barrelled & TypedZero & Pick<RifleProfile, 'twistInches'>,
  save: (settled: DocumentChange) => void,
): void {
  settleLoads(dialogs, document, rifle, (loadsSettled) => {
    // Each question knows the answers before it: a cartridge that only got its true name is fired from the same barrel.
    const known = loadsSettled(document);
    const cartridgeAnswers = known.rifles.find(({ id }) => id === rifle.id)?.cartridgeAnswers;
    settleBarrel(dialogs, known, { ...rifle, cartridgeAnswers }, (barrelSettled) =>
      settleSight(dialogs, barrelSettled(known), rifle, (sightSettled) =>
        settleZero(dialogs, known, rifle, () =>
          save((current) => sightSettled(barrelSettled(loadsSettled(current)))),
        ),
      ),
    );
  });
}
