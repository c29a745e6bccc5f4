import { areClicksNear, centringClicks } from '../../ballistics/angles';
import { dialText, TURRET_SIDES, turretText } from '../../ballistics/dial-text';
import type { DocumentSettings } from '../../document/local-data';
import { firedAtText, whenFiredText } from '../../records/shot-time';
import { roundTo } from '../../shared/numbers';
import { storedText } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { capitalized, counted, listed } from '../../shared/words';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { isOfSender, resultsText } from './learned/of-sender';
import { isNoGroup, leastToDial, type RepeatedMiss, SHOTS_OF_GROUP, shotCountOf } from './learned/told-miss';
import { distanceOf, impactText, whereShot, windOfShot } from './shot-texts';

/** What the turrets read, as far as it is told: the second one only where it was turned. */
const toldDial = (isOfBoth: boolean, up = 0, right = 0): string =>
  isOfBoth && roundTo(right, 1) !== 0 ? dialText(up, right) : turretText(up, 'UP', 'DOWN');

const firedDial = ({ shot: { actualInitialDial: dial } }: ShotResult, isOfBoth: boolean): string =>
  toldDial(isOfBoth, dial.elevationClicks, dial.windClicks);

/** So little is no miss to tell of. */
const HARDLY_OFF = 0.25;

/** What would have centred it on both turrets. */
export function centringDial({ shot, observation }: ShotResult): [elevation: number, wind: number] {
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  const { elevation, wind } = observation.observedCorrection ?? {};
  return [
    centringClicks(elevationClicks, elevation?.clicks ?? 0),
    centringClicks(windClicks, wind?.clicks ?? 0),
  ];
}

const rightDial = (result: ShotResult, isOfBoth: boolean): string =>
  toldDial(isOfBoth, ...centringDial(result));

/** "32 UP hit 19.4 cm high". Of both turrets: "0 clicks hit 10 cm right". */
export function hitText(result: ShotResult, isOfBoth = false): string {
  const { centre } = result.observation.group;
  if (centre?.verticalMm === 0 && !isOfBoth && !wasCentred(result, true))
    return centredText(result, isOfBoth);
  const hit = centre && impactText(centre.verticalMm / 10, isOfBoth ? centre.horizontalMm / 10 : 0);
  return hit
    ? `${inClicks(firedDial(result, isOfBoth))} hit ${hit.toLowerCase().replace(' / ', ' and ')}`
    : rightText(result, isOfBoth);
}

/** One shot among those of its day, by what its shooter remembers: "1 MAY, 14:05 · 100 m · Match · 0 clicks hit 12 cm low". */
export function dayShotText(
  ledger: CalibrationLedger,
  shot: UsedSolutionShotEvent,
  settings: DocumentSettings,
): string {
  const observation = effectiveObservationForShot(ledger, shot.id);
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  const told = observation?.observedCorrection
    ? withChosenUnits(hitText({ shot, observation }, true), settings)
    : inClicks(toldDial(true, elevationClicks, windClicks));
  return [firedAtText(shot), distanceOf(shot, settings), shot.snapshot.load.name, told].join(' · ');
}

/** “0 hit” would tell of shots, and that none did. */
const inClicks = (dial: string): string => (dial === '0' ? '0 clicks' : dial);

/** What both turrets read: "32 UP / 1 LEFT", "32 UP", "0 clicks". */
export const firedWithText = (result: ShotResult): string => inClicks(firedDial(result, true));

/** "32 UP hit the centre"; where they only hit at its height, a wind that was misjudged isn’t praised with them. */
const centredText = (result: ShotResult, isOfBoth: boolean): string =>
  `${inClicks(firedDial(result, isOfBoth))} hit the ${wasCentred(result, true) ? 'centre' : 'right height'}`;

/** "32 UP missed, 28 UP would have hit". Beside LEFT and RIGHT, no clicks are called right. */
function rightText(result: ShotResult, isOfBoth: boolean): string {
  const [fired, right] = [firedDial(result, isOfBoth), rightDial(result, isOfBoth)];
  return fired === right
    ? centredText(result, isOfBoth)
    : `${inClicks(fired)} missed, ${right} would have hit`;
}

const onItsDay = (
  {
    shot,
    formerClick,
    formerRound,
    isSlopeOther,
    isWindOther,
    isCrosswindOther,
    isWarmthOther,
    isPressureOther,
  }: ShotResult & Partial<RepeatedMiss>,
  told: string,
  isOfBoth: boolean,
): string => {
  const { environment } = shot.snapshot;
  const where = listed([
    `${whereShot(shot)}${isSlopeOther && !environment.shotAngleDeg ? ' on the level' : ''}`,
    ...(isWarmthOther ? [storedText(environment.temperatureC, '°C')] : []),
    ...(isPressureOther ? [storedText(environment.pressureHpa, 'hPa')] : []),
  ]);
  const wind = windOfShot({ ...environment });
  const inWind = wind ? ` in ${wind}` : isOfBoth ? ' without a crosswind' : '';
  const isWindTold = isWindOther || (isOfBoth && isCrosswindOther);
  const by = isOfSender(shot) ? 'By its sender: ' : '';
  return `${by}${capitalized(whenFiredText(shot))}, ${told} at ${where}${formerRound ? ` with ${formerRound}` : ''}${isWindTold ? inWind : ''}${formerClick ? `, in clicks of ${formerClick}` : ''}.`;
};

/** "On 25 December, 32 UP hit 19.4 cm high at 450 m." */
export const missText = (result: ShotResult, isOfBoth = false): string =>
  onItsDay(result, hitText(result, isOfBoth), isOfBoth);

/** Told behind a result that another one speaks against, or all others. */
export const againstText = (other?: ShotResult): string =>
  other
    ? `${missText(other)} One load hardly does both: correct what was mistyped, or shoot another group.`
    : 'Your other results speak against that: correct it if it was mistyped, or shoot another group there.';

/** The same behind a group that is too far off to change the clicks by itself; empty behind others. */
export const farOffText = (misses: readonly RepeatedMiss[]): string =>
  misses.some((miss) => miss.turret === 'elevation' && miss.isUnconfirmed && !isNoGroup(miss))
    ? 'Correct it if it was mistyped, or shoot another group there.'
    : '';

/** Whether no whole click would have brought it nearer. */
export function wasCentred({ shot, observation }: ShotResult, isOfBoth: boolean, within?: number): boolean {
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  const { elevation, wind } = observation.observedCorrection ?? {};
  return (
    areClicksNear(elevationClicks, elevation?.clicks ?? Number.NaN, within) &&
    (!isOfBoth || areClicksNear(windClicks, wind?.clicks ?? Number.NaN, within))
  );
}

/** Where clicks hit that nobody has measured: "hit right" would praise them. */
export const sideText = (side: RepeatedMiss['side']): string =>
  side === 'left' || side === 'right' ? `to the ${side}` : side;

/**
 * The same with what such a group needs today: the clicks of that day were for its own air. The next group may differ. One
 * result may tell of both turrets.
 */
export function learnedText(miss: RepeatedMiss, ...others: readonly RepeatedMiss[]): string {
  const misses = [miss, ...others];
  const needed = misses.map(neededText).filter(Boolean);
  const ofNow = [miss.formerRound && 'with the load', miss.isOfFormerZero && 'from the zero', 'in the air'];
  const beside = capitalized(listed(ofNow.filter((each) => !!each).map(String)));
  const ofAll = `${beside} of now, all ${resultsText(miss)} together ask for ${needed.join(' / ')}.`;
  if (miss.isUntold) return ofAll;
  const sides = misses.flatMap(({ neededClicks, side }) => (neededClicks ? [] : side));
  const isOfBoth = misses.some(({ turret }) => turret === 'wind');
  if (miss.isOfOtherZero) {
    return `${onItsDay(miss, rightText(miss, isOfBoth), isOfBoth)} ${zeroThenText(miss, miss.isTurnOpen)}`;
  }
  const isAskedByAll = misses.some(({ isOfAll }) => isOfAll);
  return [
    wasCentred(miss, isOfBoth, HARDLY_OFF)
      ? onItsDay(miss, centredText(miss, isOfBoth), isOfBoth)
      : missText(miss, isOfBoth),
    sides.length > 0 &&
      `By that, today’s clicks hit ${listed(sides.map(sideText))}. Shoot a group here to see how far.`,
    needed.length > 0 && (isAskedByAll ? ofAll : askedText(needed.join(' / '), misses, isOfBoth)),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Whoever was told that other clicks hit the centre must know why these are the ones to dial. */
const askedText = (needed: string, misses: readonly RepeatedMiss[], isOfBoth: boolean): string => {
  const partly = misses.find((miss) => miss.isPartly && wasCentred(miss, isOfBoth));
  if (!partly) {
    return misses.some(({ isOfFormerZero }) => isOfFormerZero)
      ? `From the zero of now, ${needed} would centre such a group.`
      : `${needed} would centre such a group now.`;
  }
  const why =
    partly.turret === 'wind'
      ? 'The wind may have done some of that'
      : `${counted(shotCountOf(partly), 'shot')} tell that only partly`;
  return `${why}: for now, that makes ${needed}.`;
};

/** "92 UP / 2 LEFT would have centred it." */
export const centredByText = (result: ShotResult): string =>
  `${inClicks(rightDial(result, true))} would have centred it.`;

export const zeroThenText = ({ shot }: ShotResult, isTurnOpen = false): string => {
  const { zeroDistanceM } = shot.snapshot.calculation.inputs;
  const why = isTurnOpen
    ? 'The scope may have been turned since'
    : `That counted from the ${zeroDistanceM} m zero of then`;
  return `${why}: shoot a group here to see what hits now.`;
};

/** A file of an older release doesn’t say how many shots its sender’s results are of. */
const isUncounted = ({ shot, observation }: ShotResult): boolean =>
  isOfSender(shot) && observation.group.shotCount === null;

/** "2 shots say nothing of your next clicks yet: a group of 3 does." */
export function fewShotsText(result: ShotResult): string {
  if (isUncounted(result)) return 'Of how many shots, nobody has said: a group here tells.';
  const shotCount = result.observation.group.shotCount ?? 1;
  return `${counted(shotCount, 'shot')} ${shotCount === 1 ? 'says' : 'say'} nothing of your next clicks yet: a group of ${SHOTS_OF_GROUP} does.`;
}

/** "121 to 123 UP", which would have centred that group; empty where nobody knows. */
export const neededText = (miss: RepeatedMiss): string =>
  miss.neededClicks
    ? withLevelWind(rangeText(miss.neededClicks, TURRET_SIDES[`${miss.turret}Clicks`]), miss)
    : '';

/** "34 UP (41 UP in level wind, as across a valley)", where a slope makes two numbers of one. */
export const withLevelWind = (asked: string, miss: Pick<RepeatedMiss, 'inLevelWind'>): string =>
  [asked, levelWindText(miss) && `(${levelWindText(miss)})`].filter(Boolean).join(' ');

/** Beside the clicks to dial on a slope: the only ones that need a reason, because most winds follow the ground. */
export const onlyInLevelWind = (clicks: string): string => `${clicks} in level wind, as across a valley`;

/** "41 UP in level wind, as across a valley"; empty where that asks for nothing else. */
export const levelWindText = ({ inLevelWind }: Pick<RepeatedMiss, 'inLevelWind'>): string =>
  inLevelWind === undefined ? '' : onlyInLevelWind(turretText(inLevelWind, ...TURRET_SIDES.elevationClicks));

/** "122 UP": the one number to dial of these. */
export function toDialText({ turret, neededClicks, side }: RepeatedMiss): string {
  const [positive, negative] = TURRET_SIDES[`${turret}Clicks`];
  return neededClicks ? turretText(leastToDial(neededClicks, side), positive, negative) : '';
}

/** "1 shot asks for 14 UP" */
export function askedByFewText(miss: RepeatedMiss): string {
  if (isUncounted(miss)) return `Its sender’s result asks for ${toDialText(miss)}`;
  const shotCount = miss.observation.group.shotCount ?? 1;
  return `${counted(shotCount, 'shot')} ${shotCount === 1 ? 'asks' : 'ask'} for ${toDialText(miss)}`;
}

function rangeText(clicks: readonly [number, number], sides: readonly [string, string]): string {
  const [near, far] = [...clicks].sort((a, b) => Math.abs(a) - Math.abs(b)) as [number, number];
  const [first, last] = [near, far].map((each) => turretText(each, ...sides)) as [string, string];
  if (first === last) return last;
  return near * far > 0 ? `${Math.abs(near)} to ${last}` : `${first} to ${last}`;
}
