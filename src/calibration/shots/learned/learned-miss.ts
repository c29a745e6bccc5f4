import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { isNearlyAt, radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { isMeasuredAbout } from '../../../records/velocity/measured-velocity';
import { velocityMeasuredAtC } from '../../../records/velocity/measured-warmth';
import { isReadLater } from '../../../shared/read-later';
import { rememberedBeside } from '../../../shared/remembered';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { calibratedValues } from '../../profiles/calibrated-values';
import { learnedInto } from '../../profiles/fitted-by-now';
import { flightLedger } from '../flight-ledger';
import { fewShotsText } from '../result-texts';
import { lastShotWithOther, sightingOf } from '../scope/sighting';
import { formerZero } from '../zero/flight-from-zero';
import { zeroedAt, zeroedSidewaysAt, zeroSaidAt } from '../zero/last-zeroed';
import { ownZeroOf } from '../zero/own-zero';
import { missToldAtZero, zeroOfLoad } from '../zero/zero-of-load';
import { withAirThen } from './air-then';
import { missOfOtherAir, OF_FORMER_SCOPE, type QuietMiss, quietMissOf } from './quiet-miss';
import { repeatedMiss } from './repeated-miss';
import { withRoundThen } from './same-round';
import { withSentResults } from './sent-results';
import { sidewaysMiss } from './sideways-miss';
import { hasSameZero, isNoGroup, type RepeatedMiss, resultsFor } from './told-miss';
import { unseenWindText } from './unseen-wind';
import { velocityDoubt } from './velocity-doubt';

const LEARNED_FROM = [
  'calibration',
  'dopeRecords',
  'targetPhotoWorkspace',
  'rifles',
  'loads',
  'zeroings',
  'chronographSessions',
  'confirmedChanges',
] as const satisfies readonly (keyof LocalData)[];

interface JudgedMisses {
  learned: readonly RepeatedMiss[];
  /** The last result here, where it asks for no other clicks. */
  quiet: QuietMiss | null;
  unseenWind: string;
}

/** What the shooter's own results say against a solution. What the load misses at the zero is told with the clicks. */
export const learnedMisses = (document: LocalData, solution: BallisticSolution): readonly RepeatedMiss[] =>
  judgedMisses(document, solution).learned;

export const quietMiss = (document: LocalData, solution: BallisticSolution): QuietMiss | null =>
  judgedMisses(document, solution).quiet;

export const unseenWind = (document: LocalData, solution: BallisticSolution): string =>
  judgedMisses(document, solution).unseenWind;

function judged(document: LocalData, solution: BallisticSolution, areSessionsRead: boolean): JudgedMisses {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return { learned: [], quiet: null, unseenWind: '' };
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const zero = zeroOfLoad(document, solution);
  // Those clicks stand beside the solution's: only what they leave is still a miss.
  const missingRad = zero?.state === 'misses' ? radToCentre(zero.result.missingClicks) : HITS;
  const ledger = flightLedger(document);
  // What went well before the scope was knocked tells of the load's flight, and nothing of this zero.
  const hitUntil = (zero?.state === 'misses' && zero.hitUntil) || '';
  const withSent = withSentResults(document, ledger, rifle, load);
  // The sender's were shot with the scope that came along.
  const otherSentAt =
    withSent === ledger ? '' : lastShotWithOther(withSent, solution.rifleId, sightingOf(document, solution));
  const saidAt = zeroSaidAt(document, solution);
  const since = [zeroedAt(document, solution), hitUntil, otherSentAt].sort().at(-1)!;
  const zeroThen = (shot: UsedSolutionShotEvent) => formerZero(document, shot);
  const ownZero = ownZeroOf(
    withSent,
    missingRad.elevation,
    (shot) => shot.snapshot.load.id === load.id && shot.usedAt > since && hasSameZero(shot, solution),
  );
  const repeated = repeatedMiss(ownZero.ledger, solution, load, {
    zeroedAt: saidAt,
    turnedAt: since,
    isZeroSure: zero?.state !== 'unknown' || !!zero.sent?.isHit,
    isHitAtZero: zero?.state === 'hits',
    missingRad: missingRad.elevation,
    zeroThen,
    learned: learnedInto(document, solution.inputs.bcG7),
    isDragInDoubt: !!rifle && isG7InDoubt(document, rifle, load),
    measured: {
      isMeasuredAbout: (muzzleVelocityFps, at) =>
        areSessionsRead && isMeasuredAbout(at, { ...load, muzzleVelocityFps }, document, rifle),
      measuredAtC: (fps) => velocityMeasuredAtC(fps, load, document),
    },
  });
  // A scope that was knocked is another one sideways, too.
  const movedAt = [zeroedSidewaysAt(document, solution), repeated?.movedSince ?? ''];
  const movedSince = [...movedAt, hitUntil, otherSentAt].sort().at(-1)!;
  const inAnyZero = resultsFor(ledger, solution, load, '');
  const resultsOf = withSent === ledger ? undefined : inAnyZero.length > 0 ? 'both' : 'sender';
  const misses = [
    repeated && { ...ownZero.asStored(repeated), ...(resultsOf && { resultsOf }) },
    sidewaysMiss(ledger, solution, load, {
      turnedAt: movedSince,
      ...(zero?.state === 'unknown' && { saidAt }),
      addedRad: missingRad.wind,
      wasKnocked: !!repeated?.movedSince,
      tellsOfFlight: (shot) => !!zeroThen(shot)?.isSure,
    }),
  ].filter((miss) => miss !== null && miss.shot !== missToldAtZero(zero)?.shot) as RepeatedMiss[];
  const learned = misses.filter(({ isOfFew, isOfFormerClicks }) => !isOfFew && !isOfFormerClicks);
  const isHere = ({ shot }: ShotResult) => isNearlyAt(shot.target.distanceM, solution.distanceM);
  const ofFew = misses
    .flatMap((miss) => (miss.isOfFew && !miss.isOfFormerClicks ? miss : (miss.laterOfFew ?? [])))
    .find((miss) => miss.observation.group.shotCount !== null && isHere(miss));
  const results = resultsFor(withSent, solution, load, since);
  const areByResults = learned.some(({ turret, neededClicks }) => turret === 'elevation' && neededClicks);
  const told = { learned, unseenWind: unseenWindText(solution, inAnyZero, areByResults) };
  if (ofFew) return { ...told, quiet: { ...ofFew, why: fewShotsText(ofFew) } };
  const last = results.find(isHere);
  const toldResults = [...learned, ...learned.map(({ laterOfFew }) => laterOfFew), missToldAtZero(zero)];
  const isTold = toldResults.some((each) => each && each.shot === last?.shot);
  if (last) return { ...told, quiet: isTold ? null : quietMissOf(last, solution, { missingRad }) };
  if (repeated?.isOfFormerClicks) return { ...told, quiet: { ...repeated, why: OF_FORMER_SCOPE } };
  const ofFormerZero = learned.length === 0 && resultsFor(withSent, solution, load, '').find(isHere);
  if (ofFormerZero) {
    const turned = ofFormerZero.shot.usedAt > saidAt ? 'perhaps' : 'surely';
    return { ...told, quiet: quietMissOf(ofFormerZero, solution, { turned }) };
  }
  const [lastGroup] = repeated ? [] : results.filter((result) => !isNoGroup(result));
  return { ...told, quiet: lastGroup ? missOfOtherAir(lastGroup, solution, missingRad) : null };
}

const judgedOnce = (areSessionsRead: boolean) =>
  rememberedBeside<LocalData, BallisticSolution, JudgedMisses>(LEARNED_FROM, (document, solution) => {
    const { learned, quiet, unseenWind } = judged(document, solution, areSessionsRead);
    const load = document.loads.find(({ id }) => id === solution.loadId);
    const withThen = <Result extends ShotResult>(result: Result) =>
      withRoundThen(withAirThen(result, solution), load);
    return { learned: learned.map(withThen), quiet: quiet && withThen(quiet), unseenWind };
  });

const isG7InDoubt = (
  { calibration, confirmedChanges }: LocalData,
  rifle: RifleProfile,
  load: LoadProfile,
): boolean =>
  calibratedValues(calibration, rifle, load, { confirmedChanges }).doubtful.some(
    ({ key, isKept }) => key === 'bcG7' && !isKept,
  );

const [withoutSessions, withSessions] = [judgedOnce(false), judgedOnce(true)];

/** The first screen doesn't wait for years of sessions: until they are read, a shot may have had either velocity. */
const judgedMisses = (document: LocalData, solution: BallisticSolution): JudgedMisses =>
  (isReadLater(document.chronographSessions) ? withoutSessions : withSessions)(document, solution);

const HITS = { elevation: 0, wind: 0 };

/** Whether a wrong velocity may be behind that miss. */
export const doubtOfMiss = rememberedBeside(
  LEARNED_FROM,
  (document: LocalData, solution: BallisticSolution) => {
    const miss = learnedMisses(document, solution).find(
      ({ turret, isOfOtherZero }) => turret === 'elevation' && !isOfOtherZero,
    );
    return miss ? velocityDoubt(document, miss.shot.id) : null;
  },
);
