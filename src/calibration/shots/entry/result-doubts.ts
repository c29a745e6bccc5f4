import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import { TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import { leastMissRad } from '../../../ballistics/group-centre';
import type { SolvedShot } from '../../../ballistics/missing-at-zero';
import { elevationsRad } from '../../../ballistics/slope-wind';
import type { DocumentSettings } from '../../../document/local-data';
import { markedClick } from '../../../records/rifle/scope-click';
import { roundTo } from '../../../shared/numbers';
import { unitOnTarget } from '../../../shared/units';
import type { TargetPageSpec } from '../../../targets/page-specs';
import type { Doubt } from '../../../ui/form/fields';
import { sidedTextOf } from '../../../ui/form/sides';
import { readTypedNumber } from '../../../ui/form/typed-number';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { apartFrom, type ExpectedCentre } from '../learned/expected-centre';
import type { MissedAround } from '../zero/missed-around';
import type { ActualDial } from './actual-dial';
import { type ForgottenDial, isTurnedBy } from './forgotten-dials';

/** What a result can't be, or hardly is, beside the shot that it belongs to. */
export interface SeenShot {
  /** The printed sheet that was shot at. */
  paper?: TargetPageSpec;
  /** The turrets that it was fired with. */
  fired?: Pick<UsedSolutionShotEvent['actualInitialDial'], keyof ActualDial | 'clickUnit' | 'clickValue'>;
  /** What they were to be. */
  solved?: SolvedShot;
  /** Nobody knows that its load hits at the zero: another one than the scope is zeroed with may go anywhere near. */
  mayMissZero?: boolean;
  /** Nobody has seen the scope hit since it was put on or zeroed: its first group may go anywhere. */
  isFirstGroup?: boolean;
  /** What the rifle missed by around that time: it may have done so again. */
  missedAround?: MissedAround;
  /** Where its turrets may have been left. */
  forgotten?: readonly ForgottenDial[];
  /** Where its load's other results say that it is centred. */
  expected?: readonly ExpectedCentre[];
  /** As typed: the fewer, the farther off they may be by chance. */
  shotCount?: string;
  /** As typed: whoever has them has measured the group on its sheet. */
  extremeSpread?: string;
  meanRadius?: string;
  /** It is of a Range Day, whose hits are measured. */
  isPlanned?: boolean;
  /** In which its sizes are typed. */
  units?: Pick<DocumentSettings, 'distanceUnit'>;
}

const missedBefore = ({ missedAround }: SeenShot, turret: keyof ActualDial): number =>
  missedAround?.[turret === 'elevationClicks' ? 'elevation' : 'wind'] ?? 0;

/** Nobody measures a hit beside the paper that it is measured on. */
export function offPaperDoubt(
  cm: number,
  { paper }: SeenShot,
  side: 'heightMm' | 'widthMm',
): Doubt | undefined {
  if (!paper || cm * 10 <= paper[side]) return undefined;
  return {
    message: `${cm} cm is off the ${paper.label} sheet that was shot at. Millimetres?`,
    instead: String(roundTo(cm / 10, 2)),
  };
}

/** Whether a turret that nobody had turned makes such a miss, up being what it lacked: that is asked about once all is entered. */
const wasForgotten = (lackedRad: number, { fired, forgotten = [] }: SeenShot): boolean =>
  !!fired &&
  forgotten.some((dial) => {
    const turnedRad = (fired.elevationClicks - dial.elevationClicks) * clickRadians(fired);
    return isTurnedBy(lackedRad - turnedRad, fired, dial);
  });

/** A group is seldom farther from the centre. */
const FAR_MOA = 3;
/** Nor does a load that the scope isn't zeroed with often hit farther from there. */
const FAR_WITHOUT_ZERO_MOA = 6;

/** Who turned other clicks than the solution's sees them on the target, and the wind may have been another one, too. */
export function farHitDoubt(cm: number, seen: SeenShot, turret: keyof ActualDial): Doubt | undefined {
  const { fired, solved, mayMissZero, isFirstGroup = false } = seen;
  if (!fired || !solved) return undefined;
  const farRad = (mayMissZero ? FAR_WITHOUT_ZERO_MOA : FAR_MOA) * RADIANS_PER_MOA;
  const click = clickRadians(fired);
  const dialledRad = fired[turret] * click;
  const explainedRad =
    missedBefore(seen, turret) +
    (turret === 'elevationClicks'
      ? Math.max(...elevationsRad(solved).map((rad) => Math.abs(dialledRad - rad)))
      : Math.abs(dialledRad) + 2 * Math.abs(solved.windageRadSigned));
  const offRad = (size: number) => Math.atan(size / 100 / solved.distanceM);
  const isFar = (size: number) => offRad(size) > farRad + explainedRad;
  if (!isFar(cm)) return undefined;
  const isOfTurret = [offRad(cm), -offRad(cm)].some((rad) => wasForgotten(rad, seen));
  if (isOfTurret && turret === 'elevationClicks') return undefined;
  const isMillimetres = !isFar(cm / 10);
  if (isFirstGroup && !isMillimetres) return undefined;
  const usual = isFirstGroup ? ', as a first group may well be' : '';
  return {
    message: `${cm} cm is ${Math.round(offRad(cm) / click)} clicks off at this distance${usual}. ${isMillimetres ? 'Millimetres?' : 'Is it correct?'}`,
    instead: isMillimetres ? String(roundTo(cm / 10, 2)) : undefined,
    isSound: isFirstGroup,
  };
}

/** Nobody sees a fifth of a click from the firing line, and whoever reads a miss in the reticle types such numbers. */
const UNSEEN_MIL = 0.02;

/** On paper, millimetres are measured. */
export function reticleDoubt(
  cm: number,
  { fired, solved, units, paper, isPlanned, extremeSpread, meanRadius }: SeenShot,
): Doubt | undefined {
  const isOnPaper = paper || isPlanned || extremeSpread || meanRadius;
  if (!fired || !solved || isOnPaper || cm <= 0 || (cm * 10) / solved.distanceM >= UNSEEN_MIL)
    return undefined;
  const { show = (size: number) => size, name = 'cm' } = (units && unitOnTarget('cm', units)) ?? {};
  const typed = show(cm);
  const angle = `${typed} ${fired.clickUnit.toUpperCase()}`;
  return {
    message: `${cm} cm is less than anybody sees at ${roundTo(solved.distanceM, 1)} m. Is it ${angle}?`,
    answer: { label: `IT IS ${angle}`, enters: angle },
    kept: `IT IS ${typed} ${name.toUpperCase()}`,
    isFault: true,
    isBeside: true,
  };
}

/** Whether so far off is no surprise any more: the rifle's other results of that time were as far from their solutions. */
export const isOffAsBefore = (cm: number, seen: SeenShot, turret: keyof ActualDial): boolean =>
  missedBefore(seen, turret) > FAR_MOA * RADIANS_PER_MOA && !farHitDoubt(cm, seen, turret);

/** How far a group is from what the load’s other results say, where the turret lacked so much, up being positive: beyond 1, no chance does that. */
function apartFromOthers(lackedRad: number, { fired, solved, expected, shotCount = '' }: SeenShot): number {
  if (!fired || !solved || !expected) return 0;
  const centredRad = fired.elevationClicks * clickRadians(fired) + lackedRad;
  return apartFrom(centredRad, expected, { shotCount: readTypedNumber(shotCount) }, solved.distanceM);
}

const isAgainstOthers = (lackedRad: number, seen: SeenShot): boolean => apartFromOthers(lackedRad, seen) > 1;

/** What is pressed as a correction has to be where the others say, and not just a little nearer than what was typed. */
const isOffered = (lackedRad: number, seen: SeenShot): boolean => apartFromOthers(lackedRad, seen) <= 0.5;

/** The same for what a turret may read once the group was centred. No result tells of the next wind. */
const isDialOffered = (finalClicks: number, seen: SeenShot, turret: keyof ActualDial): boolean =>
  turret !== 'elevationClicks' ||
  !seen.fired ||
  isOffered((finalClicks - seen.fired.elevationClicks) * clickRadians(seen.fired), seen);

/** Asked where no chance makes such a group of what the others say; `meant`: the slips that it may be, by what they would lack. */
function againstOthersDoubt(
  lackedRad: number,
  seen: SeenShot,
  meant: readonly { text: string; lackedRad: number }[],
): Doubt | undefined {
  const { fired, expected } = seen;
  // A slip makes no hit.
  const isHit = Math.abs(lackedRad) < leastMissRad();
  if (!fired || !expected || isHit || !isAgainstOthers(lackedRad, seen)) return undefined;
  const asked = (rad: number) => wordsOf('elevationClicks')(wholeClicks(rad, fired));
  const likely = meant.filter((slip) => isOffered(slip.lackedRad, seen));
  return {
    message: `This asks for ${asked(fired.elevationClicks * clickRadians(fired) + lackedRad)}, and the load’s other results for ${asked(expected[0]!.rad)}. Is it correct?`,
    instead: likely.length === 1 ? likely[0]!.text : undefined,
  };
}

/** A point that was left out, or the other side, makes a group that contradicts all others; up is positive. */
export function strayHitDoubt(cm: number, seen: SeenShot): Doubt | undefined {
  const { distanceM = 0 } = seen.solved ?? {};
  const lackedRad = (size: number) => -Math.atan(size / 100 / distanceM);
  if (wasForgotten(lackedRad(cm), seen)) return undefined;
  const slips = [roundTo(cm / 10, 2), -cm];
  return againstOthersDoubt(
    lackedRad(cm),
    seen,
    slips.map((size) => ({ text: sidedTextOf(size), lackedRad: lackedRad(size) })),
  );
}

/** Whoever turned the turret until the group was centred may choose the wrong side, too. */
function strayTurnDoubt(
  turnedClicks: number,
  seen: SeenShot,
  turret: keyof ActualDial,
  otherWay: number,
): Doubt | undefined {
  if (turret !== 'elevationClicks' || !seen.fired) return undefined;
  const lackedRad = turnedClicks * clickRadians(seen.fired);
  return againstOthersDoubt(lackedRad, seen, [{ text: sidedTextOf(otherWay), lackedRad: -lackedRad }]);
}

const wordsOf = (turret: keyof ActualDial) => {
  const [positive, negative] = TURRET_SIDES[turret];
  return (clicks: number) => turretText(clicks, positive, negative);
};

/** Nobody meets the same number on the other side by chance, unless it is a small one. */
const MIRRORED_MOA = 1;

/**
 * A few clicks where all are asked for may be those that were turned, unless the load’s other results leave no room for that. A wind is
 * often misjudged by more.
 */
function turnedFurtherDoubt(clicks: number, seen: SeenShot, turret: keyof ActualDial): Doubt | undefined {
  const { fired } = seen;
  if (!fired || turret !== 'elevationClicks') return undefined;
  const turnedClicks = clicks - fired[turret];
  const clickRad = clickRadians(fired);
  const isLikelier = Math.abs(clicks) < Math.abs(turnedClicks);
  if (!isLikelier || Math.abs(turnedClicks) * clickRad <= leastMissRad()) return undefined;
  if (!isDialOffered(fired[turret] + clicks, seen, turret)) return undefined;
  const told = wordsOf(turret);
  const inAll = fired[turret] + clicks;
  return {
    message: `It was fired with ${told(fired[turret])}. If it was turned ${told(clicks)} further, it is ${told(inAll)} in all. Does the turret read ${told(clicks)}?`,
    instead: sidedTextOf(inAll),
  };
}

/**
 * Whoever turned 5 further may enter that, or what the turret reads in its own unit, where all clicks are asked for; and
 * whoever thinks of where the group was may choose its side.
 */
export function finalDialDoubt(
  finalClicks: number,
  seen: SeenShot,
  turret: keyof ActualDial,
): Doubt | undefined {
  const { fired } = seen;
  const firedClicks = fired?.[turret];
  if (!fired || !firedClicks) return undefined;
  const isFar = (clicks: number, farMoa = FAR_MOA) =>
    Math.abs(clicks - firedClicks) * clickRadians(fired) >
    farMoa * RADIANS_PER_MOA + missedBefore(seen, turret);
  const isMirrored = finalClicks === -firedClicks && isFar(finalClicks, MIRRORED_MOA);
  const told = wordsOf(turret);
  const reading = roundTo(finalClicks / markedClick(fired), 6);
  if (!isFar(finalClicks) && !isMirrored) {
    // A little wind is never far from its clicks, whatever it was noted in.
    return reading === firedClicks && finalClicks !== firedClicks
      ? {
          message: `It was fired with ${told(firedClicks)}. Is ${told(finalClicks)} what the turret reads, in place of its clicks?`,
          instead: sidedTextOf(reading),
        }
      : (turnedFurtherDoubt(finalClicks, seen, turret) ??
          strayTurnDoubt(finalClicks - firedClicks, seen, turret, 2 * firedClicks - finalClicks));
  }
  const onOtherSide = Math.sign(finalClicks) === -Math.sign(firedClicks) ? [-finalClicks] : [];
  const likely = [
    ...new Set([...onOtherSide, ...(isMirrored ? [] : [firedClicks + finalClicks, reading])]),
  ].filter((clicks) => Number.isInteger(clicks) && !isFar(clicks) && isDialOffered(clicks, seen, turret));
  const question = likely.length > 0 ? `Is it ${likely.map(told).join(' or ')} in all?` : 'Is it correct?';
  return {
    message: `It was fired with ${told(firedClicks)}, and ${told(finalClicks)} is far from that. ${question}`,
    ...(likely.length === 1
      ? { instead: sidedTextOf(likely[0]!) }
      : {
          readings: likely.map((clicks) => ({
            label: `CHANGE TO ${told(clicks)}`,
            enters: sidedTextOf(clicks),
          })),
        }),
  };
}

/** Whoever enters here what the turret reads would have it turned twice. */
export function turnedDoubt(
  turnedClicks: number,
  seen: SeenShot,
  turret: keyof ActualDial,
): Doubt | undefined {
  const { fired } = seen;
  const firedClicks = fired?.[turret];
  if (!fired || !firedClicks) return undefined;
  const farRad = FAR_MOA * RADIANS_PER_MOA + missedBefore(seen, turret);
  if (Math.abs(turnedClicks) * clickRadians(fired) <= farRad)
    return strayTurnDoubt(turnedClicks, seen, turret, -turnedClicks);
  const told = wordsOf(turret);
  return {
    message: `It was fired with ${told(firedClicks)}. Turned ${told(turnedClicks)} from there, it reads ${told(firedClicks + turnedClicks)}. Is that correct?`,
  };
}

/** Why a turret can't read this after it was turned so far. */
export function contradictedDial(
  finalClicks: number | null,
  turnedClicks: number | null,
  { fired }: SeenShot,
  turret: keyof ActualDial,
): string | undefined {
  if (finalClicks === null || turnedClicks === null || !fired) return undefined;
  const reached = fired[turret] + turnedClicks;
  if (Math.abs(reached - finalClicks) < 1e-6) return undefined;
  const told = wordsOf(turret);
  return `It was fired with ${told(fired[turret])}. Turned ${told(turnedClicks)} from there, it reads ${told(reached)}, not ${told(finalClicks)}. One of the two is enough.`;
}
