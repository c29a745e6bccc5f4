import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { ActualDial } from '../calibration/shots/actual-dial';
import { roundTo } from '../shared/numbers';

/** Why a dial may not be the one that was set. */
export interface DialDoubt {
  message: string;
  /** The clicks that were meant, where the shooter seems to have typed what the turret reads. */
  meant: { dial: ActualDial; label: string } | null;
}

interface Turret {
  name: 'elevation' | 'wind';
  key: keyof ActualDial;
  directions: readonly [positive: string, negative: string];
}

const TURRETS: readonly Turret[] = [
  { name: 'elevation', key: 'elevationClicks', directions: ['UP', 'DOWN'] },
  { name: 'wind', key: 'windClicks', directions: ['RIGHT', 'LEFT'] },
];

/** Compares the dial as it was typed with the one of the solution; null when it can well be true. */
export function doubtDial(
  { inputs }: Pick<BallisticSolution, 'inputs'>,
  solved: ActualDial,
  typed: ActualDial,
): DialDoubt | null {
  const { clickUnit, clickValue } = inputs;
  if (!clickValue) return null;
  const clickMoa = clickRadians({ clickUnit, clickValue }) / RADIANS_PER_MOA;
  const isFar = (clicks: number, solvedClicks: number) =>
    Math.abs(clicks - solvedClicks) * clickMoa > Math.max(1, Math.abs(solvedClicks) * clickMoa * 0.1);
  /** 4.3 on a turret of tenths is 43 clicks. */
  const readAsTurret = (clicks: number) => roundTo(clicks / clickValue, 6);

  const doubtful = TURRETS.filter(({ key }) => {
    const [clicks, solvedClicks] = [typed[key], solved[key]];
    // Wind is often held in the reticle, and the turret left at zero.
    if (clicks === solvedClicks || (key === 'windClicks' && clicks === 0)) return false;
    return !Number.isInteger(clicks) || isFar(clicks, solvedClicks) || readAsTurret(clicks) === solvedClicks;
  });
  if (doubtful.length === 0) return null;

  const unit = clickUnit === 'mil' ? 'MRAD' : 'MOA';
  const inFigures = (clicks: number, [positive, negative]: Turret['directions']) => {
    const size = Math.abs(clicks);
    const direction = clicks === 0 ? '' : ` ${clicks > 0 ? positive : negative}`;
    return `${size} clicks${direction} (${roundTo(size * clickValue, 3)}\u00a0${unit})`;
  };
  const isReading = ({ key }: Turret) => {
    const meant = readAsTurret(typed[key]);
    return Number.isInteger(meant) && !isFar(meant, solved[key]);
  };
  const meant = doubtful.every(isReading) && {
    ...typed,
    ...Object.fromEntries(doubtful.map(({ key }) => [key, readAsTurret(typed[key])])),
  };
  return {
    message: doubtful
      .map(
        ({ name, key, directions }) =>
          `You entered ${inFigures(typed[key], directions)} for ${name}. The solution says ${inFigures(solved[key], directions)}.`,
      )
      .join('\n\n'),
    meant: meant
      ? { dial: meant, label: `${doubtful.map(({ key }) => meant[key]).join(' AND ')} CLICKS` }
      : null,
  };
}
