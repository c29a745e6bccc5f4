/*
 * Turns finished photo evidence into the input of a calibration observation, and tells how a
 * photo's measurement stands to the results a shot already has. The hand-over passes the group
 * centre on unrounded and signed, and states it a second time as a magnitude with a direction. The
 * comparison works the other way: it looks for results of the shot whose centre is the same as the
 * photo's, then checks whether they were superseded. Neither function keeps state or changes what
 * it is given.
 */
import { APP_NOTES } from '../../../records/app-notes';
import type { EvidenceConfidence, TargetPhotoEvidence } from './evidence';

/**
 * The magnitude carries no sign, so the direction must be read with it: -3 mm vertically becomes
 * magnitude 3 with LOW.
 */
interface SignedOffset<Direction> {
  magnitude: number;
  unit: 'mm';
  direction: Direction;
}

/** The measured group as the calibration takes it in. */
export interface DopeObservationInput {
  id: string;
  shotEventId: string;
  observedAt: string;
  confidence: { level: EvidenceConfidence };
  notes: string;
  wasCalm?: boolean;
  group: {
    shotCount: number;
    centre: { verticalMm: number; horizontalMm: number; source: 'photo_confirmed' };
    size: {
      extremeSpreadMm: number | null;
      meanRadiusMm: number | null;
      source: 'photo_confirmed';
    } | null;
  };
  evidence: {
    method: 'measured_impact';
    inspectionState: 'observed';
    vertical: SignedOffset<'HIGH' | 'LOW'>;
    horizontal: SignedOffset<'RIGHT' | 'LEFT'>;
  };
}

interface HandOver {
  evidence: TargetPhotoEvidence;
  observationId: string;
  shotEventId: string;
  observedAt: string;
  confidence?: EvidenceConfidence;
}

const SOURCE = 'photo_confirmed';

interface Result {
  id: string;
  /** The result that this one corrects. */
  supersedesObservationId: string | null;
  shotEventId: string;
  group: { centre: { verticalMm: number; horizontalMm: number } | null };
}

/** Whoever corrects something else of a result saves its centre as the form shows it. */
const READ_BACK_MM = 0.01;

/** What a photo's measurement is to its shot: another phone's result may have been there first, or a later one corrects it. */
export function standingOf(
  { group }: Pick<TargetPhotoEvidence, 'group'>,
  shotId: string,
  results: readonly Result[],
): 'result' | 'corrected' | 'other' {
  // A missing centre arrives as undefined and becomes NaN, and a comparison with NaN is false. Two
  // missing centres therefore don't count as the same measurement.
  const isSame = (one = Number.NaN, other = Number.NaN) => Math.abs(one - other) < READ_BACK_MM;
  const own = results.filter(
    ({ shotEventId, group: { centre } }) =>
      shotEventId === shotId &&
      isSame(centre?.verticalMm, group?.centre?.verticalHighMm) &&
      isSame(centre?.horizontalMm, group?.centre?.horizontalRightMm),
  );
  // This must come before the check below, because every() is true for an empty list and would
  // report "corrected" for a shot without a matching result.
  if (own.length === 0) return 'other';
  // The search runs over the whole list, not just the matching results, since a correction usually
  // has a different centre.
  const isCorrected = ({ id }: Result) =>
    results.some(({ supersedesObservationId }) => supersedesObservationId === id);
  // One matching result that nothing supersedes is enough for "result". If a second result
  // corrects the first and a third goes back to the first centre, the third still stands.
  return own.every(isCorrected) ? 'corrected' : 'result';
}

/**
 * Zero falls to the positive side, so a centre exactly on the aim point is handed over as
 * magnitude 0, HIGH and RIGHT.
 */
const offset = <Direction>(
  mm: number,
  positive: Direction,
  negative: Direction,
): SignedOffset<Direction> => ({
  magnitude: Math.abs(mm),
  unit: 'mm',
  direction: mm < 0 ? negative : positive,
});

export function targetPhotoEvidenceToDopeObservation({
  evidence,
  observationId,
  shotEventId,
  observedAt,
  confidence = evidence.confidence,
}: HandOver): DopeObservationInput {
  // Both conditions count: evidence saved as record_only is refused here even if its eligibility
  // would allow a calibration.
  if (evidence.evidenceUse !== 'calibration_candidate' || !evidence.eligibility.calibrationEligible) {
    throw new Error('Only eligible calibration-candidate photo evidence can create confirmed DOPE.');
  }
  const { group } = evidence;
  if (!group?.centre) throw new Error('Confirmed target-photo DOPE needs a group centre.');
  const { verticalHighMm: verticalMm, horizontalRightMm: horizontalMm } = group.centre;
  return {
    id: observationId,
    shotEventId,
    observedAt,
    confidence: { level: confidence },
    notes: `${APP_NOTES.photo} ${evidence.id}.`,
    group: {
      shotCount: group.shotCount,
      centre: { verticalMm, horizontalMm, source: SOURCE },
      size: group.size && {
        extremeSpreadMm: group.size.extremeSpreadMm,
        meanRadiusMm: group.size.meanRadiusMm,
        source: SOURCE,
      },
    },
    evidence: {
      method: 'measured_impact',
      inspectionState: 'observed',
      vertical: offset(verticalMm, 'HIGH', 'LOW'),
      horizontal: offset(horizontalMm, 'RIGHT', 'LEFT'),
    },
  };
}
