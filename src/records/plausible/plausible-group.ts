import { median, roundTo } from '../../shared/numbers';
import { numberOrNull } from '../../shared/stored-values';
import { MM_PER_INCH } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';

/** What hardly any rifle shoots: a tenth of a minute of angle, and five. A mean radius is up to a third of it, or half. */
const RAD = { spread: [0.00003, 0.0015], radius: [0.00001, 0.00075] } as const;

/** So many shots are hardly ever as close together as three. */
const MANY_SHOTS = 5;

/** Most groups are shot there, so they are judged as if they were where nobody says it. */
const USUAL_DISTANCE_M = 100;

/** Hardly two charges of one rifle shoot so differently: of 200 groups of three shots, one is so much smaller than the rest by chance. */
const FAR_TIMES = 4;

export interface GroupBeside {
  distanceM?: number | null;
  shotCount?: number | null;
  /** The other groups of the same test, in millimetres. */
  others?: readonly (number | null)[];
}

const MEANT: readonly [question: string, factor: number][] = [
  ['Centimetres?', 10],
  ['Inches?', MM_PER_INCH],
  ['Is a point missing?', 0.1],
  ['Is a point missing?', 0.01],
];

/** Of a mean radius beside the size of the same group. */
export function radiusDoubt(radiusMm: unknown, sizeMm: unknown): Doubt | undefined {
  const [radius, size] = [numberOrNull(radiusMm), numberOrNull(sizeMm)];
  return radius && size && radius >= size
    ? { message: `A mean radius is always smaller than its group, which is ${size} mm. Is it ${radius} mm?` }
    : undefined;
}

/** What looks mistyped in a group's size: at its distance, or beside the others. */
export function groupDoubt(
  value: unknown,
  { distanceM, shotCount, others = [] }: GroupBeside = {},
  kind: keyof typeof RAD = 'spread',
): Doubt | undefined {
  const mm = numberOrNull(value);
  if (!mm) return undefined;
  const mmPerRad = 1000 * (distanceM || USUAL_DISTANCE_M);
  const [least, most] = [
    RAD[kind][0] * mmPerRad * ((shotCount ?? 0) >= MANY_SHOTS ? 1.5 : 1),
    RAD[kind][1] * mmPerRad,
  ];
  const isShot = (size: number) => size >= least && size <= most;
  const isNear = (size: number, usual: number) => size < usual * FAR_TIMES && size * FAR_TIMES > usual;
  const typed = others.flatMap((size) => size || []);
  const beside = typed.filter(isShot);
  const usual = beside.length > 1 ? median(beside) : null;
  // Others in a wrong unit say nothing of this one's size, but that it was typed in the same.
  const inOtherUnit = beside.length < typed.length - beside.length ? median(typed) : null;
  const isOfOtherUnit = inOtherUnit !== null && !isShot(inOtherUnit) && isNear(mm, inOtherUnit);
  const isLikely = (size: number) => isShot(size) && (usual === null || isNear(size, usual));
  if (isLikely(mm) && !isOfOtherUnit) return undefined;
  const [question = 'Is it right?', factor] = MEANT.find(([, each]) => isLikely(mm * each)) ?? [];
  const than = (size: number) => (size < least ? 'smaller than any group' : 'larger than rifles shoot');
  const isInches = factor === 10 && isLikely(mm * MM_PER_INCH);
  const amongOthers = isOfOtherUnit
    ? `like the other groups, and those are ${than(inOtherUnit)} at this distance`
    : `far from the other groups, which are near ${roundTo(usual ?? mm, 0)} mm`;
  const how = isShot(mm) ? amongOthers : `${than(mm)} at this distance`;
  return {
    message: [
      `${mm} mm is ${how}.`,
      question,
      isInches ? `In inches it would be ${roundTo(mm * MM_PER_INCH, 1)} mm.` : '',
    ]
      .filter(Boolean)
      .join(' '),
    instead: factor ? String(roundTo(mm * factor, 2)) : undefined,
    // A ladder is shot for the one charge that does far better than the others.
    ...(isShot(mm) && !isOfOtherUnit && { isSound: true }),
  };
}
