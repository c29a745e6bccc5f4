import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import type { RifleProfile } from '../record-types';
import type { Barrelled } from './barrel';
import { settleBarrel } from './settle-barrel';
import { settleLoads } from './settle-loads';
import { settleMaximaOfBarrel, settleOtherRifle } from './settle-own-maxima';
import { settleSight } from './settle-sight';
import { settleZero, type TypedZero } from './settle-zero';

/** Before a rifle is saved: whether it was changed, or only its record was wrong, decides what becomes of all that is known of it. */
export function settleRifle(
  dialogs: Dialogs,
  document: LocalData,
  rifle: Barrelled & TypedZero & Pick<RifleProfile, 'name' | 'twistInches'>,
  save: (settled: DocumentChange) => void,
): void {
  settleLoads(dialogs, document, rifle, (loadsSettled) => {
    // Each question knows the answers before it: a cartridge that only got its true name is fired from the same barrel.
    const known = loadsSettled(document);
    const stored = known.rifles.find(({ id }) => id === rifle.id);
    const typed = { ...rifle, cartridgeAnswers: stored?.cartridgeAnswers };
    settleOtherRifle(dialogs, known, rifle, {
      other: (isOther) => save((current) => isOther(loadsSettled(current))),
      same: () =>
        settleBarrel(dialogs, known, typed, (isSettled) =>
          settleMaximaOfBarrel(
            dialogs,
            { before: stored, known: isSettled(known) },
            typed,
            (maximaSettled) => {
              const barrelSettled: DocumentChange = (current) => maximaSettled(isSettled(current));
              settleSight(dialogs, barrelSettled(known), rifle, (sightSettled) =>
                settleZero(dialogs, known, rifle, (zeroSettled) =>
                  save((current) => zeroSettled(sightSettled(barrelSettled(loadsSettled(current))))),
                ),
              );
            },
          ),
        ),
    });
  });
}
