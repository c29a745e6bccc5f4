import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { DocumentSettings } from '../document/local-data';
import { angleText } from '../shared/units';
import {
  type Clicks,
  type Correction,
  clicksByResults,
  holdsOf,
  isOpen,
  signed,
  type ToldMiss,
} from './beside-clicks';

/**
 * The solution as angles, for who holds them in the reticle: "8.1 MIL up · 0.6 MIL left". Nobody holds finer than a tenth, and no
 * turret's clicks matter there. Empty where there is nothing to hold.
 */
export function reticleHold(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  settings: Pick<DocumentSettings, 'angularUnit'>,
): string {
  return bothTurrets(calculatedHolds(solution, corrections, settings));
}

/** The same by what the shooter's results ask for; null where they ask for no other clicks. */
export function holdByResults(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  misses: readonly ToldMiss[],
  settings: Pick<DocumentSettings, 'angularUnit'>,
): string | null {
  const holdText = holdTexts(solution, settings);
  const calculated = calculatedHolds(solution, corrections, settings);
  const shownOn = (turret: Correction['turret']) => clicksByResults(turret, misses);
  if (shownOn('elevation').length === 0 && shownOn('wind').length === 0) return null;
  return bothTurrets((turret) => {
    const shown = shownOn(turret);
    if (shown.length === 0) return calculated(turret);
    const isZeroOpen = corrections.some((correction) => correction.turret === turret && isOpen(correction));
    return `${heldIn(shown, holdText)}${isZeroOpen ? ' (unless zeroed since)' : ''}`;
  });
}

type HoldText = (hold: Clicks) => string;

/** "6.7 MIL up (in level wind: 7.6 MIL up)", where a slope makes two of one. */
function heldIn(holds: readonly Clicks[], holdText: HoldText): string {
  const [hold = '', inLevelWind] = new Set(holds.map(holdText));
  return inLevelWind ? `${hold} (in level wind: ${inLevelWind})` : hold;
}

/** Whoever holds has no clicks to add to it. */
function calculatedHolds(...[solution, corrections, settings]: Parameters<typeof reticleHold>) {
  const holdText = holdTexts(solution, settings);
  return (turret: Correction['turret']): string => {
    const [held, ifNotZeroed] = [true, false].map((isZeroedSince) =>
      heldIn(holdsOf(turret, solution, corrections, isZeroedSince), holdText),
    );
    return held === ifNotZeroed ? held! : `${held} (if not zeroed since: ${ifNotZeroed})`;
  };
}

const bothTurrets = (held: (turret: Correction['turret']) => string): string =>
  (['elevation', 'wind'] as const)
    .map(held)
    .filter((hold) => hold !== '0')
    .join(' · ');

/**
 * In the scope's own unit, whatever was chosen: a reticle in MOA holds no MIL. Whoever chose MIL may have its dots above turrets
 * in MOA, and reads that beside it.
 */
function holdTexts({ inputs }: BallisticSolution, settings: Pick<DocumentSettings, 'angularUnit'>): HoldText {
  const isInMil = inputs.clickUnit === 'mil';
  return (hold) => {
    const rad = signed(hold) * clickRadians(inputs);
    const held = inTenths(rad, isInMil ? 'mil' : 'moa');
    if (held === '0') return held;
    const inDots = isInMil || settings.angularUnit !== 'mil' ? '0' : inTenths(rad, 'mil');
    return `${held}${inDots === '0' ? '' : ` (${inDots})`}\u00a0${hold.direction.toLowerCase()}`;
  };
}

function inTenths(rad: number, angularUnit: DocumentSettings['angularUnit']): string {
  const tenth = { clickUnit: angularUnit, clickValue: 0.1 };
  const tenths = Math.abs(wholeClicks(rad, tenth));
  return tenths === 0 ? '0' : angleText((tenths * clickRadians(tenth)) / RADIANS_PER_MOA, { angularUnit });
}
