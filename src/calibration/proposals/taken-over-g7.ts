/*
 * Finds out whether a G7 that a load took over from another load's calibration can still be relied
 * on, and asks the owner if not. `doubtfulG7` gets its reason from `whyDoubtful`, where an empty
 * text means no doubt, and adds the value to use instead; `settleDoubtfulG7` turns that into a
 * dialog and writes the answer to the load. The doubt is worked out from the records at each call
 * and isn't stored.
 */
import type { Core } from '../../core/core';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile, TakenOverG7 } from '../../records/record-types';
import { takenOverG7Of } from '../../records/velocity/provenance';
import { nowAfter } from '../../shared/times';
import { bcText } from '../../shared/units';
import { overturnedBehind, replacedText } from '../ledger/shot-results';
import { calibratedBcG7, isSameValue } from '../profiles/calibrated-values';
import { g7ByNow } from '../profiles/fitted-by-now';
import { toldLedger } from '../shots/put-away';
import { calibrationProposalStatus } from './workflow';

type Records = Pick<LocalData, 'rifles' | 'loads' | 'calibration' | 'dopeRecords'>;

/** A G7 that came from another load's calibration, which has ended or rests on a slip. */
export interface DoubtfulG7 {
  text: string;
  /** What the load would better have: what is calibrated there by now, or what it had itself. */
  better: Pick<LoadProfile, 'bcG7' | 'takenOverG7'>;
}

/** Null while the calibration stands, and where the load's clicks come from one of its own. */
export function doubtfulG7(document: Records, load: LoadProfile): DoubtfulG7 | null {
  const taken = takenOverG7Of(load);
  // A load with a calibration of its own doesn't use the borrowed value, so its origin no longer
  // matters.
  if (!taken || calibratedBcG7(document, load) !== null) return null;
  const why = whyDoubtful(document, taken);
  if (!why) return null;
  // The source load may be gone. The doubt is raised all the same, with “another load” for its
  // name and the former value as the better one.
  const source = document.loads.find(({ id }) => id === taken.loadId);
  const found = source ? calibratedBcG7(document, source) : null;
  // Compared as displayed, so that nobody is offered a G7 that reads the same as the one in doubt.
  const isNewer = found !== null && bcText(found) !== bcText(taken.bcG7);
  return {
    text: `The G7 ${bcText(load.bcG7)} of “${load.name}” comes from the calibration of ${source ? `“${source.name}”` : 'another load'}, ${why}.`,
    better: isNewer
      ? { bcG7: found, takenOverG7: { ...taken, bcG7: found } }
      : { bcG7: taken.insteadOf, takenOverG7: undefined },
  };
}

function whyDoubtful(document: Records, { loadId, bcG7 }: TakenOverG7): string {
  const { calibration } = document;
  // The latest proposal that explains the value. It may match the stored candidate or what the
  // same results give by now; the second is needed once the owner has accepted such a newer value.
  const proposal = calibration.calibrationProposals.findLast(
    (each) =>
      each.baseProfile.loadId === loadId &&
      [each.candidateValues.bcG7, g7ByNow(document, each)].some((found) => isSameValue(found, bcG7)),
  );
  if (!proposal) return '';
  const { calibrationWorkflowEvents: events } = calibration;
  // Asked in order of weight: an ended calibration settles it, then a replaced result, and only
  // then a changed outcome of the same results.
  if (calibrationProposalStatus(proposal.id, events) === 'reverted') return 'which has ended since';
  const where = replacedText(overturnedBehind(calibration, proposal, toldLedger(document)), ' that ');
  if (where) return `which rests on a result at ${where}`;
  return bcText(Number(g7ByNow(document, proposal))) === bcText(bcG7)
    ? ''
    : 'whose results say another one since the rifle’s record was corrected';
}

/** Only the owner knows whether the coefficient is right all the same. */
export function settleDoubtfulG7(
  { documents, dialogs }: Pick<Core, 'documents'> & { dialogs: Pick<Core['platform']['dialogs'], 'show'> },
  loadId: string,
): void {
  const document = documents.latest();
  const load = document.loads.find(({ id }) => id === loadId);
  const doubt = load && doubtfulG7(document, load);
  if (!doubt) return;
  const { text, better } = doubt;
  // Makes the handler of a button. The change is applied to the document as it is when pressed,
  // not as it was when the dialog opened, so edits made in between survive.
  const keep = (change: Partial<LoadProfile>) => () =>
    documents.update((now) => ({
      ...now,
      loads: now.loads.map((each) =>
        each.id === loadId ? { ...each, ...change, updatedAt: nowAfter(each.updatedAt) } : each,
      ),
    }));
  const kept = bcText(load.bcG7);
  // LATER changes nothing, so the doubt remains. KEEP drops the origin and with it any later
  // question; USE stores the better value, with a new origin if the source has a newer G7 and with
  // none if the load returns to its former one.
  dialogs.show({
    title: `Is the G7 ${kept} still right?`,
    message: `${text}\n\nIf you don’t know, use ${bcText(better.bcG7)} until you calibrate again.`,
    dismissable: true,
    buttons: [
      { label: 'LATER', look: 'cancel' },
      { label: `KEEP ${kept}`, look: 'cancel', onPress: keep({ takenOverG7: undefined }) },
      { label: `USE ${bcText(better.bcG7)}`, onPress: keep(better) },
    ],
  });
}
