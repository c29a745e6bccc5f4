import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import { crosswindLiftRad } from '../../../ballistics/crosswind-lift';
import { misjudgedWindRad } from '../../../ballistics/misjudged-wind';
import { isNoGroup, SHOTS_OF_GROUP } from '../../../calibration/shots/learned/told-miss';
import { velocityGap } from '../../../records/velocity/measured-velocity';
import { temperatureText } from '../../../shared/units';
import { dialledByResults } from '../../../solution/beside-clicks';
import { firingContext } from '../../../solution/firing-context';
import { flightNotices } from '../../../solution/flight-notices';
import { openInUse } from '../../../solution/velocity-in-use';
import type { KnownVelocity, Seen } from './memory';
import type { Page } from './page';
import { type Angles, TURRETS } from './physics';
import { MOST_LUCK_MOA, mostLuckRad } from './shooter';

/** What no group of three tells from a hit, and half a click twice. */
const TOLERATED_MOA = 1.1;
/** What is only reckoned from another distance may be off by more. */
const RECKONED_MOA = 1.3;

/** What is true of a load at a distance, and what the phone can know of it. */
interface Known {
  neededRad: Angles;
  /** What the crosswind does to its height, which no solution knows. */
  liftRad: number;
  /** The same of powder that is so much warmer. */
  warmthRad: (warmerC: number) => number;
  distanceM: number;
  /** What the load was seen to do since anything changed. */
  seen: readonly Seen[];
  /** The same with single shots, and what came before its velocity was measured: a page may go by these, too. */
  shots: readonly Seen[];
  /** How far the calculated clicks for a distance are off, and the scope with them. */
  missedRad: (distanceM: number) => number;
  /** Nobody can know the zero. */
  isJustRemounted: boolean;
  /** Whether the scope was turned since that shot. */
  isOfFormerZero: (shotId: string) => boolean;
  /** Each turn of the scope was told. What was shot beside another one misleads anybody. */
  isZeroKnown: boolean;
}

const leastOf = (rads: readonly number[]): number => (rads.length > 0 ? Math.min(...rads) : 0);

/**
 * Beside a zero that nobody knows, only shots at several distances tell how much of their miss is the zero's, and how much the flight's:
 * beyond them, their luck counts the more, the nearer together they are.
 */
function openBeyondRad(distanceM: number, told: readonly Seen[], missedRad: Known['missedRad']): number {
  const toldM = told.map((each) => each.distanceM);
  const [nearM, farM] = [Math.min(...toldM), Math.max(...toldM)];
  const nearestM = Math.min(farM, Math.max(nearM, distanceM));
  if (told.length === 0 || nearestM === distanceM) return 0;
  const luckRad = 2 * MOST_LUCK_MOA * RADIANS_PER_MOA * Math.abs((distanceM - nearestM) / (farM - nearM));
  return Math.min(luckRad, Math.abs(missedRad(distanceM) - missedRad(nearestM)));
}

/** A shot or two may have gone farther off by luck than a group does, and where no group was shot, nobody knows better. */
function openLuckRad(seen: readonly Seen[], shots: readonly Seen[]): number {
  if (seen.length > 0 || shots.length === 0) return 0;
  const shotCount = Math.max(...shots.map((each) => each.shotCount));
  return Math.max(0, mostLuckRad(shotCount) - mostLuckRad(SHOTS_OF_GROUP));
}

/** What a page says that isn't true, or leaves unsaid though it was seen; undefined where it is right. */
export function untruthOf(page: Page, known: Known): string | undefined {
  const { neededRad, missedRad, liftRad, warmthRad, distanceM, seen, shots } = known;
  const { isJustRemounted, isOfFormerZero, isZeroKnown } = known;
  if (isJustRemounted && (!page.zero || page.zero.state === 'hits')) return 'Nobody knows this zero';
  const seenM = seen.map((each) => each.distanceM);
  const here = seen.filter((each) => each.distanceM === distanceM);
  const isSeen = here.length > 0;
  const liftNowRad = crosswindLiftRad(page.solution.inputs, page.rifle);
  const otherLiftRad = (each: Seen) => Math.abs(each.liftRad - liftNowRad);
  const otherWarmthRad = (each: Seen) =>
    warmthRad(each.temperatureC - page.solution.inputs.environment.temperatureC);
  const telling = seen.length > 0 ? seen : shots;
  const near = isSeen ? here : telling;
  // What powder does, nobody sees at 80 m.
  const fartherHalf = near.filter((each) => 2 * each.distanceM >= distanceM);
  const ofPowder = fartherHalf.length > 0 ? fartherHalf : near;
  const openFlightRad = page.zero?.state === 'unknown' ? openBeyondRad(distanceM, telling, missedRad) : 0;
  // Whoever reads how warm it was when the groups behind these clicks were shot knows what that leaves open elsewhere.
  const toldWarmthRad = isSeen
    ? 0
    : Math.max(0, ...page.missesOf('elevation').map(({ warmerC = 0 }) => warmthRad(warmerC)));
  // Nobody can tell less from the wind or the powder, be it that of now or of what was seen.
  const openRad: Angles = {
    elevation:
      Math.max(Math.abs(liftRad), leastOf(near.map(otherLiftRad))) +
      Math.max(leastOf(ofPowder.map(otherWarmthRad)), toldWarmthRad) +
      openFlightRad +
      openLuckRad(seen, shots),
    wind: Math.max(misjudgedWindRad(page.solution), leastOf(telling.map(({ openWindRad }) => openWindRad))),
  };
  const isBetween = Math.min(...seenM) <= distanceM && distanceM <= Math.max(...seenM);
  const isFlightOpen =
    page.zero?.state === 'unknown' && velocityGap(page.load, page.document, page.rifle) !== undefined;
  for (const turret of TURRETS) {
    const offMoa = page.offMoa(turret, neededRad[turret]) - openRad[turret] / RADIANS_PER_MOA;
    const misses = page.missesOf(turret);
    // Of a shot or two, it may ask whether the scope was turned since.
    const isTakenForOther = misses.some(
      (miss) => miss.isOfOtherZero && !isOfFormerZero(miss.shot.id) && !(miss.isTurnOpen && isNoGroup(miss)),
    );
    if (isZeroKnown && isTakenForOther) return 'It was shot from the zero of now';
    const isVague = page.isVague(turret);
    const isSilent = !isVague && misses.length === 0 && (!page.zero || page.zero.state === 'hits');
    const isReckoned = misses.some(({ neededClicks }) => neededClicks);
    const solvedOffMoa =
      Math.abs(page.solvedClicks(turret) * page.clickRad - neededRad[turret]) / RADIANS_PER_MOA;
    // Groups no farther than half way don't tell a wrong velocity from a wrong drag, and those farther away none from a zero that nobody knows:
    // what follows from them has to help, and no more.
    const isBeyondTelling =
      (seenM.length > 0 && distanceM >= 2 * Math.max(...seenM)) ||
      (isFlightOpen && distanceM < Math.min(...telling.map((each) => each.distanceM)));
    const isHelp = isBeyondTelling && page.offMoa(turret, neededRad[turret]) < solvedOffMoa;
    const untruth =
      (isSeen && !isVague && offMoa > TOLERATED_MOA && 'What was seen there is forgotten') ||
      (isBetween && isSilent && offMoa > RECKONED_MOA && 'Nothing is said') ||
      (isReckoned && isZeroKnown && !isHelp && offMoa > RECKONED_MOA && 'What is reckoned misses');
    if (untruth) return `${untruth} of ${turret}`;
  }
  return undefined;
}

/** So much warmer or colder powder moves a hit. */
const OTHER_TEMPERATURE_C = 15;
/** Two series of one load differ by less. */
const OTHER_VELOCITY_FPS = 10;

/** The same of the velocity that it was worked out with. */
export function untruthOfVelocity(
  { document, solution, load, missesOf }: Page,
  { isOfBarrel, temperatureC, sessionsFps, measuredSinceFps }: KnownVelocity,
): string | undefined {
  const { text = '', aloud } = openInUse(document, {}) ?? {};
  const isOtherThan = (fps: number) => Math.abs(fps - load.muzzleVelocityFps) >= OTHER_VELOCITY_FPS;
  const isOther = measuredSinceFps !== undefined && isOtherThan(measuredSinceFps);
  if (aloud?.doubt === 'former barrel' && isOfBarrel) return `It was measured with this barrel: ${text}`;
  if (aloud?.doubt === 'other velocity' && !isOther) return `Nothing else was measured since: ${text}`;
  if (!text && isOfBarrel === false && sessionsFps.every(isOtherThan))
    return 'Nothing is said of a velocity that another barrel gave';
  if (!text && isOther && isOfBarrel) return `Nothing is said of ${measuredSinceFps} fps that were measured`;

  // Clicks by results are for the powder of their groups, and the page tells how warm that was.
  if (dialledByResults('elevation', missesOf('elevation'))) return undefined;
  const told = flightNotices(solution, firingContext(document), document.settings, [])
    .map((notice) => /muzzle velocity was measured at [^.]*/.exec(notice.text)?.[0])
    .find(Boolean);
  const nowC = solution.inputs.environment.temperatureC;
  const isOtherAir = temperatureC !== undefined && Math.abs(temperatureC - nowC) >= OTHER_TEMPERATURE_C;
  if (isOtherAir && !told?.endsWith(` at ${temperatureText(temperatureC, document.settings)}`))
    return `It was measured at ${temperatureC} °C, and it is ${nowC} °C: ${told ?? 'nothing is said'}`;
  return told && !isOtherAir ? `It is as warm as it was: ${told}` : undefined;
}
