/*
 * Lets the owner measure what a click of the first rifle really moves and enter it in the record.
 * For some of the loads the app's check of the calibration is then run, with its dialog answered
 * by a button's label. If the check asks for it, the calibration is reverted in the ledger, so the
 * order is the record first and the calibrations after it.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { timeOfNextEntry } from '../../../calibration/ledger/ledger-time';
import { decideProposal } from '../../../calibration/proposals/review';
import { taken } from '../../../calibration/testing/outing';
import type { DialogRequest } from '../../../platform/dialogs';
import { withPair } from '../../../records/active-pair';
import type { LoadProfile } from '../../../records/record-types';
import { markedClick } from '../../../records/rifle/scope-click';
import { roundTo } from '../../../shared/numbers';
import { checkCalibration } from '../../../solution/calibration-cautions';
import type { Phones } from './phones';
import type { Physics } from './physics';
import type { Shooter } from './shooter';

/** Turrets that move a little less or more than is marked on them, which their owner may measure one day. */
export function createClicks(
  { chance }: World,
  { tracking }: Physics,
  { document, change }: Phones,
  { editRifle }: Shooter,
  loads: readonly LoadProfile[],
  tell: (what: string) => void,
) {
  /** Says that the click was wrong by which a calibration was found. */
  function answer(pair: Pick<LoadProfile, 'id' | 'rifleId'>): void {
    const latest = () => withPair(document(), { rifleId: pair.rifleId, loadId: pair.id });
    // A dialog without a button that begins like this is left unanswered, and nothing is changed.
    const show = ({ buttons }: DialogRequest) =>
      buttons?.find(({ label }) => label.startsWith('YES, USE'))?.onPress?.();
    const endCalibration = (proposalId: string, note: string) => {
      // Read when the check calls back, so that the revert builds on the ledger as it is by then.
      const { calibration } = document();
      const proposal = calibration.calibrationProposals.find(({ id }) => id === proposalId)!;
      const actor = { at: timeOfNextEntry(document()), actorId: 'owner@example.org' };
      const { ledger } = taken(decideProposal(calibration, 'revert', { proposal, note, ...actor }));
      change((now) => ({ ...now, calibration: ledger }));
      tell(`ends the calibration of ${pair.id}`);
    };
    const documents = { latest, update: change } as Parameters<typeof checkCalibration>[0]['documents'];
    checkCalibration({ documents, dialogs: { show }, endCalibration, openForm: () => {} }, false);
  }

  return {
    measure(): void {
      const rifle = document().rifles[0]!;
      // A marked click of 0.1 with a tracking of 0.985 gives 0.0985.
      const clickValue = roundTo(markedClick(rifle) * tracking, 4);
      // An equal value has been entered before, or the turret moves as marked: then no calibration
      // is questioned.
      if (rifle.clickValue === clickValue) return;
      editRifle(rifle.id, { clickValue, manualClickValue: clickValue });
      tell(`measures a click: ${clickValue} ${rifle.clickUnit}`);
      // Comes after the edit, since the check reads the latest document and must find the new
      // click there. About three loads in ten are left unasked.
      for (const load of loads) if (chance(0.7)) answer(load);
    },
  };
}
