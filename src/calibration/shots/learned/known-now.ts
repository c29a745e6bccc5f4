/*
 * Gathers what a document tells about the rifle, load and zero behind one solution, so that
 * results can be judged beside it. The order matters: the state of the zero gives the clicks
 * missing there, these help to find a knock sideways, and the latest of the zeroing, moving and
 * knocking moments becomes the one from which results count. That moment then decides which shots
 * make up the load's own zero and which correction missedRadOf takes off a group.
 */
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { radToCentre } from '../../../ballistics/missing-at-zero';
import { zeroedInAir } from '../../../ballistics/zero-air';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { firstMeanSince, isMeasuredAbout, velocityGap } from '../../../records/velocity/measured-velocity';
import { velocityMeasuredAtC } from '../../../records/velocity/measured-warmth';
import { takenVelocityOf } from '../../../records/velocity/retold-velocities';
import type { ShotResult } from '../../ledger/shot-results';
import { calibratedValues } from '../../profiles/calibrated-values';
import { learnedInto } from '../../profiles/fitted-by-now';
import { flightLedger } from '../flight-ledger';
import { lastShotWithOther, sightingOf } from '../scope/sighting';
import { zeroedAt, zeroedSidewaysAt, zeroSaidAt } from '../zero/last-zeroed';
import { ownZeroOf } from '../zero/own-zero';
import { beforeKnock, type ZeroOfLoad, zeroOfLoad } from '../zero/zero-of-load';
import { EVER } from '../zero/zero-results';
import { zeroThenOf } from '../zero/zero-then';
import type { KnownNow } from './repeated-miss';
import { readingsOf } from './result-by-now';
import { withSentResults } from './sent-results';
import { besideOddness, knockedSidewaysAt } from './sideways-miss';
import { hasSameZero, resultsFor } from './told-miss';

/**
 * Stands in for each state other than 'misses', so an unknown zero, or none, also takes nothing
 * off a result.
 */
const HITS = { elevation: 0, wind: 0 };

/** What the record knows of rifle, load and zero, beside which results say something of a solution's clicks. */
export function knownNow(
  document: LocalData,
  solution: BallisticSolution,
  load: LoadProfile,
  areSessionsRead: boolean,
) {
  // Undefined when the document no longer holds the rifle. The G7 then counts as not in doubt.
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const zero = zeroOfLoad(document, solution);
  // Those clicks stand beside the solution's: only what they leave is still a miss.
  const missingRad = zero?.state === 'misses' ? radToCentre(zero.result.missingClicks) : HITS;
  const ledger = flightLedger(document);
  // Compared by identity below: when the very same ledger comes back, no shot with another scope
  // is looked up.
  const withSent = withSentResults(document, ledger, rifle, load);
  // The sender's were shot with the scope that came along.
  const otherSentAt =
    withSent === ledger ? '' : lastShotWithOther(withSent, solution.rifleId, sightingOf(document, solution));
  // Moments are strings here, and sort() puts them in text order. The last is the latest as long
  // as they share a format that sorts by time.
  const movedAt = [beforeKnock(zero), otherSentAt].sort().at(-1)!;
  // No zero at all passes as sure, too. Only the state 'unknown' does not, unless a sent result
  // hit there. Without a sure zero, no knock is looked for.
  const isZeroSure = zero?.state !== 'unknown' || !!zero.sent?.isHit;
  const knockedSince = isZeroSure
    ? knockedSidewaysAt(ledger, solution, load, {
        turnedAt: [zeroedSidewaysAt(document, solution), movedAt].sort().at(-1)!,
        addedRad: missingRad.wind,
      })
    : undefined;
  // A knock seen sideways starts the count anew for elevation as well.
  const since = [zeroedAt(document, solution), movedAt, knockedSince ?? ''].sort().at(-1)!;
  const learned = learnedInto(document, solution.inputs.bcG7);
  // Spreading false adds nothing, so enteredOddness is absent, not undefined, unless the zero is
  // unknown and as entered. A knock takes away isSeenAtZero, and velocity is open only while
  // nothing has been learned.
  const known: KnownNow = {
    zeroedAt: zeroSaidAt(document, solution),
    turnedAt: since,
    isZeroSure,
    ...(zero?.state === 'unknown' &&
      zero.isAsEntered && { enteredOddness: besideOddness(resultsFor(ledger, solution, load, since)) }),
    wasKnocked: knockedSince !== undefined,
    isSeenAtZero: isSeenAtZero(zero) && knockedSince === undefined,
    missingRad: missingRad.elevation,
    zeroThen: zeroThenOf(document, solution, knockedSince === undefined ? movedAt : EVER),
    learned,
    isVelocityOpen: learned.size === 0 && isVelocityOpen(document, rifle, load, areSessionsRead),
    isDragInDoubt: !!rifle && isG7InDoubt(document, rifle, load),
    measured: {
      // With areSessionsRead false, && stops before the call and the answer is false, as if
      // nothing had been measured. measuredSince answers undefined in the same way.
      isMeasuredAbout: (muzzleVelocityFps, at) =>
        areSessionsRead && isMeasuredAbout(at, { ...load, muzzleVelocityFps }, document, rifle),
      measuredAtC: (fps) => velocityMeasuredAtC(fps, load, document),
      measuredSince: (at) =>
        areSessionsRead ? firstMeanSince(at, load, document.chronographSessions, rifle) : undefined,
    },
  };
  // Reads the ledger with the sent results, but takes only shots of this load, later than since
  // and from the same zero.
  const ownZero = ownZeroOf(
    withSent,
    { missingRad: missingRad.elevation, air: zeroedInAir(solution) },
    (shot) => shot.snapshot.load.id === load.id && shot.usedAt > since && hasSameZero(shot, solution),
  );
  /** What a group lacked up or down beside the clicks of now, and beside what the load missed at its zero. */
  const missedRadOf = (result: ShotResult): number => {
    const [reading] = readingsOf(ledger, solution, result, [solution.inputs.muzzleVelocityFps], false) ?? [];
    // A shot after since shares the present miss at the zero; an older one has what was missed at
    // its own time. A reading of 1.2 mrad with 0.5 at the zero leaves 0.7 for the flight.
    const ofZeroRad =
      result.shot.usedAt > since ? missingRad.elevation : known.zeroThen?.(result.shot)?.missedThereRad;
    return (reading?.missedRad ?? 0) - (ofZeroRad ?? 0);
  };
  return { zero, missingRad, ledger, withSent, ownZero, movedAt, known, missedRadOf };
}

/**
 * A miss counts only when its result holds a shot and the zero has no turn. Null gives false.
 */
const isSeenAtZero = (zero: ZeroOfLoad | null): boolean =>
  zero?.state === 'hits' || (zero?.state === 'misses' && 'shot' in zero.result && !zero.turn);

/** Until the sessions are read, the load itself tells whether it has its velocity from shots. */
const isVelocityOpen = (
  document: LocalData,
  rifle: RifleProfile | undefined,
  load: LoadProfile,
  areSessionsRead: boolean,
): boolean => (areSessionsRead ? velocityGap(load, document, rifle) !== undefined : !takenVelocityOf(load));

/**
 * Doubts about other values, and a G7 marked as kept, don't count.
 */
const isG7InDoubt = (
  { calibration, confirmedChanges, chronographSessions }: LocalData,
  rifle: RifleProfile,
  load: LoadProfile,
): boolean =>
  calibratedValues(calibration, rifle, load, { confirmedChanges, chronographSessions }).doubtful.some(
    ({ key, isKept }) => key === 'bcG7' && !isKept,
  );
