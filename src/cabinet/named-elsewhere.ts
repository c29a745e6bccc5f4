import type { CalibrationLedger } from '../calibration/ledger/ledger-types';
import { withRoundsAsKnown } from '../calibration/ledger/rounds-then';
import { effectiveObservationForShot } from '../calibration/ledger/shot-results';
import { isMistake } from '../calibration/ledger/standing-shots';
import { calibrationProposalStatus } from '../calibration/proposals/workflow';
import { knownShotOf } from '../calibration/shots/dope-record-texts';
import { findItem } from '../document/items/items';
import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { toldByPlans } from '../records/charges/published/published-charges';
import { remembered } from '../shared/remembered';
import { listOf, membersOf } from '../shared/stored-values';

/** What names an item beside the records that hang on it, and outlives it. */
export interface NamedElsewhere {
  /** Stands on the item's card, where each begins with a capital. */
  what: string;
  /** What becomes of it without the item; where that is missing, it is only kept. */
  without?: string;
}

const ROUNDS: NamedElsewhere = {
  what: 'rounds in LOAD DEVELOPMENT',
  without:
    'Velocities that were added to a run in LOAD DEVELOPMENT stay there, and count until you take them back out of the run.',
};
const CALIBRATION: NamedElsewhere = {
  what: 'a calibration rests on it',
  without: 'A calibration rests on this result, and is in doubt without it.',
};
const PLANS: NamedElsewhere = { what: 'plans in LOAD DEVELOPMENT' };
const SHOTS: NamedElsewhere = { what: 'shots without a result' };
const RANGE_DAYS: NamedElsewhere = { what: 'Range Days' };
const TARGETS: NamedElsewhere = { what: 'printed targets' };

type Ids = ReadonlySet<string | undefined>;

const inPlans = remembered(
  (published: LocalData['publishedCharges']): Ids =>
    new Set(toldByPlans(published).map(({ rifleId }) => rifleId)),
);

const onTargets = remembered(
  (targets: LocalData['targetPhotoWorkspace']['printedTargets']): Ids =>
    new Set(targets.map(({ printedForLoadId }) => printedForLoadId)),
);

const onRangeDays = remembered(
  (days: CalibrationLedger['rangeDays']): Ids =>
    new Set(days.flatMap(({ rifleId, loadId }) => [rifleId, loadId])),
);

/** Of all others, a DOPE record tells. */
const ofOpenShots = remembered(
  (ledger: CalibrationLedger): Ids =>
    new Set(
      ledger.shotEvents
        .filter(
          ({ id }) => !effectiveObservationForShot(ledger, id)?.observedCorrection && !isMistake(ledger, id),
        )
        .flatMap(({ snapshot: { rifle, load, fromBox } }) => [rifle.id, load.id, fromBox?.id]),
    ),
);

const shotsOfCalibrations = remembered(
  ({ calibrationProposals, calibrationWorkflowEvents }: CalibrationLedger): Ids =>
    new Set(
      calibrationProposals
        .filter(({ id }) => calibrationProposalStatus(id, calibrationWorkflowEvents) === 'applied')
        .flatMap(({ evidence }) => evidence.map(({ shotEventId }) => shotEventId)),
    ),
);

export function namedElsewhere(document: LocalData, { kind, id }: PersonalItemRef): NamedElsewhere[] {
  const { calibration, publishedCharges, targetPhotoWorkspace } = document;
  const isFired = kind === 'rifle' || kind === 'load' || kind === 'reloadBatch';
  const named: [isNamed: () => boolean, by: NamedElsewhere][] = [
    [() => kind === 'chronographSession' && isInRuns(findItem(document, { kind, id })), ROUNDS],
    [() => kind === 'rifle' && inPlans(publishedCharges).has(id), PLANS],
    [() => isFired && onRangeDays(calibration.rangeDays).has(id), RANGE_DAYS],
    [() => isFired && ofOpenShots(withRoundsAsKnown(document, calibration)).has(id), SHOTS],
    [() => kind === 'load' && onTargets(targetPhotoWorkspace.printedTargets).has(id), TARGETS],
    [
      () => kind === 'dopeRecord' && shotsOfCalibrations(calibration).has(knownShotOf({ id }, document)?.id),
      CALIBRATION,
    ],
  ];
  return named.flatMap(([isNamed, by]) => (isNamed() ? by : []));
}

const isInRuns = (session: object | undefined): boolean => listOf(membersOf(session).firedGrains).length > 0;
