import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import { dialText } from '../ballistics/dial-text';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { ActualDial } from '../calibration/shots/entry/actual-dial';
import { markedClick } from '../records/rifle/scope-click';
import { roundTo } from '../shared/numbers';
import { counted } from '../shared/words';

/** Why a dial may not be the one that was set. */
export interface DialDoubt {
  message: string;
  /** The clicks that were meant, where the shooter seems to have typed what the turret reads. */
  meant: ActualDial | null;
  /**
   * What the turrets may make with a hold in the reticle, where they may have been set for a part of it or not at all: one for
   * each dial that the solution asks for.
   */
  held: readonly ActualDial[];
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

export const textOfDial = ({ elevationClicks, windClicks }: ActualDial): string =>
  dialText(elevationClicks, windClicks);

const eachOnce = (dials: readonly ActualDial[]): ActualDial[] => [
  ...new Map(dials.map((dial) => [textOfDial(dial), dial])).values(),
];

/** By so much, what was dialled may well be off from what is calculated. */
const MISJUDGED_MOA = 3;

/** Compares the dial as it was typed with those that the solution asks for; null when it can well be true. */
export function doubtDial(
  { inputs }: Pick<BallisticSolution, 'inputs'>,
  solved: ActualDial,
  typed: ActualDial,
  asked: readonly ActualDial[] = [solved],
): DialDoubt | null {
  const { clickUnit, clickValue } = inputs;
  if (!clickValue) return null;
  const marked = markedClick({ clickUnit, clickValue });
  const clickMoa = clickRadians({ clickUnit, clickValue }) / RADIANS_PER_MOA;
  const isFar = (clicks: number, solvedClicks: number) =>
    Math.abs(clicks - solvedClicks) * clickMoa > Math.max(1, Math.abs(solvedClicks) * clickMoa * 0.1);
  /** 4.3 on a turret of tenths is 43 clicks. */
  const readAsTurret = (clicks: number) => roundTo(clicks / marked, 6);

  /** No turret stops between two clicks: it is what the turret reads, unless the hold of an exact angle is nearer by far. */
  const isBetweenClicks = ({ key }: Turret) => {
    const [clicks, meant] = [typed[key], readAsTurret(typed[key])];
    if (Number.isInteger(clicks) || !Number.isInteger(meant)) return false;
    const off = (dialled: number) => Math.min(...asked.map((dial) => Math.abs(dialled - dial[key])));
    return off(meant) < off(clicks) || off(meant) * clickMoa <= MISJUDGED_MOA;
  };
  const isDoubtful = (turret: Turret) => {
    const [clicks, solvedClicks] = [typed[turret.key], solved[turret.key]];
    if (clicks === solvedClicks) return false;
    const isOffHold = !Number.isInteger(clicks) && Math.abs(clicks - solvedClicks) >= 1;
    return (
      isOffHold ||
      isBetweenClicks(turret) ||
      isFar(clicks, solvedClicks) ||
      readAsTurret(clicks) === solvedClicks
    );
  };
  const isReading = (turret: Turret) => {
    const meant = readAsTurret(typed[turret.key]);
    const isNear = asked.some((dial) => !isFar(meant, dial[turret.key]));
    return isBetweenClicks(turret) || (Number.isInteger(meant) && isNear);
  };
  const isPartOf =
    (dial: ActualDial) =>
    ({ key }: Turret) =>
      isFar(typed[key], dial[key]) &&
      typed[key] * dial[key] >= 0 &&
      Math.abs(typed[key]) < Math.abs(dial[key]);

  const allDoubtful = TURRETS.filter(isDoubtful);
  if (allDoubtful.length === 0) return null;
  // A turret left at zero is no reading: it is asked about once the other one is in clicks.
  const set = allDoubtful.filter(({ key }) => typed[key] !== 0);
  const isMisread = set.length > 0 && set.every(isReading);
  /** Nobody notes one turret in clicks and the other as it reads, unless its clicks are those that stood there. */
  const isReadWithIt = (turret: Turret) =>
    typed[turret.key] !== 0 && typed[turret.key] !== solved[turret.key] && isReading(turret);
  const doubtful = isMisread
    ? TURRETS.filter((turret) => set.includes(turret) || isReadWithIt(turret))
    : allDoubtful;
  const withClicks = (turrets: readonly Turret[], clicksOf: (key: Turret['key']) => number): ActualDial => ({
    ...typed,
    ...Object.fromEntries(turrets.map(({ key }) => [key, clicksOf(key)])),
  });
  const meant = isMisread ? withClicks(doubtful, (key) => readAsTurret(typed[key])) : null;
  const heldTo = (dial: ActualDial) => {
    const parts = doubtful.filter(isPartOf(dial));
    return parts.length > 0 ? withClicks(parts, (key) => dial[key]) : [];
  };
  const held = isMisread ? [] : eachOnce(asked.flatMap(heldTo));

  const unit = clickUnit === 'mil' ? 'MRAD' : 'MOA';
  const inFigures = (clicks: number, [positive, negative]: Turret['directions']) => {
    const size = Math.abs(clicks);
    const direction = clicks === 0 ? '' : ` ${clicks > 0 ? positive : negative}`;
    return `${counted(size, 'click')}${direction} (${roundTo(size * marked, 3)}\u00a0${unit})`;
  };
  return {
    message: [
      ...doubtful.map(
        ({ name, key, directions }) =>
          `You entered ${inFigures(typed[key], directions)} for ${name}. The solution says ${inFigures(solved[key], directions)}.`,
      ),
      ...(held.length > 0
        ? [
            `If you held the rest in the reticle, it counts as dialled: ${held.map(textOfDial).join(' or ')}. If you held another amount, add that to the dial.`,
          ]
        : []),
    ].join('\n\n'),
    meant,
    held,
  };
}
