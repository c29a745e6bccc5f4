import { withAngleSeen } from '../ballistics/environment/provenance';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { CalculatorKey, CalculatorValues } from '../calibration/profiles/calculator-values';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import { isSameContent } from '../shared/same-content';
import { isRecord } from '../shared/stored-values';
import { unitName } from '../shared/units';
import { CALCULATOR_TEXTS, type CalculatorUnits } from './calculator-texts';
import { type ToldClicks, toldClicks } from './told-clicks';

/** What clicks that somebody saw or heard were worked out for, beside what is entered for every shot. */
export interface SeenClicks {
  calculatedAt: string;
  rifleId: string;
  rifleName: string;
  loadId: string;
  loadName: string;
  values: CalculatorValues;
  shotAngleDeg: number;
  /** What the card told to dial. Older ones don't say. */
  told?: ToldClicks;
  /** What it told before that, for the same solution. */
  toldBefore?: ToldClicks;
}

/** One thing that moves the clicks and has changed since; whoever changed it, and by whatever way. */
export interface ChangedInput {
  input: ChangeableInput;
  /** The same as now where another rifle or load has the name of the former one. */
  was: string;
  now: string;
  /** It is a value of a rifle or load that has itself taken the place of another one. */
  isOfOther: boolean;
}

export type ChangeableInput =
  | 'rifle'
  | 'load'
  | 'shot angle'
  | 'zero distance'
  | 'sight height'
  | 'click'
  | 'muzzle velocity'
  | 'G7 BC'
  | keyof ToldClicks;

/** For as many rifles and loads as somebody goes to and fro between. */
const KEPT = 12;

export function clicksOf(
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
  { calculatedAt, rifleId, loadId, inputs }: BallisticSolution,
): SeenClicks {
  const nameIn = (records: readonly { id: string; name: string }[], wanted: string) =>
    records.find(({ id }) => id === wanted)?.name ?? '';
  const { muzzleVelocityFps, bcG7, zeroDistanceM, sightHeightMm, clickUnit, clickValue } = inputs;
  return {
    calculatedAt,
    rifleId,
    rifleName: nameIn(rifles, rifleId),
    loadId,
    loadName: nameIn(loads, loadId),
    values: { muzzleVelocityFps, bcG7, zeroDistanceM, sightHeightMm, clickUnit, clickValue },
    shotAngleDeg: inputs.environment.shotAngleDeg,
  };
}

/** From now on later clicks are compared with these; `told`: as they stood before somebody. */
export function clicksWereSeen(
  documents: Pick<DocumentStore, 'latest' | 'update'>,
  solution: BallisticSolution,
  told = toldClicks(documents.latest(), solution),
): void {
  const { calculatedAt } = solution;
  const { lastSolution, seenClicks } = documents.latest();
  if (lastSolution?.calculatedAt !== calculatedAt) return;
  const former = seenClicks.find((seen) => seen.calculatedAt === calculatedAt);
  if (former && isSameContent(former.told, told)) return;
  documents.update((current) => {
    const isFirstOfPair = ({ rifleId, loadId }: SeenClicks, at: number, all: readonly SeenClicks[]) =>
      all.findIndex((other) => other.rifleId === rifleId && other.loadId === loadId) === at;
    const others = current.seenClicks.filter((other) => other.calculatedAt !== calculatedAt);
    const earlier = others.filter(isFirstOfPair).slice(0, KEPT);
    const { environment, environmentProvenance: provenance } = current;
    return {
      ...current,
      environmentProvenance: withAngleSeen({ environment, provenance }, lastSolution.inputs.environment),
      seenClicks: [
        { ...clicksOf(current, lastSolution), told, ...(former?.told && { toldBefore: former.told }) },
        ...earlier,
      ],
    };
  }, false);
}

type TextOf = (clicks: SeenClicks, units: CalculatorUnits) => string;

const valueText =
  (key: CalculatorKey): TextOf =>
  ({ values }, units) =>
    CALCULATOR_TEXTS[key](values[key], units);

const OF_RIFLE: readonly [ChangeableInput, TextOf][] = [
  ['zero distance', valueText('zeroDistanceM')],
  ['sight height', valueText('sightHeightMm')],
  ['click', ({ values }) => `${values.clickValue}\u00a0${unitName(values.clickUnit)}`],
];
const OF_LOAD: readonly [ChangeableInput, TextOf][] = [
  ['muzzle velocity', valueText('muzzleVelocityFps')],
  ['G7 BC', valueText('bcG7')],
];

/**
 * What has changed since the last clicks that somebody saw or heard. A rifle or load that comes back is compared with
 * what it was when it was last in use; one that shares its name with the last one, with that, because its name tells nothing.
 */
export function changesSinceSeen(
  seen: readonly SeenClicks[],
  now: SeenClicks,
  units: CalculatorUnits,
): ChangedInput[] {
  const earlier = seen.filter(({ calculatedAt }) => calculatedAt !== now.calculatedAt);
  const ofCard = changedSinceTold(
    seen.find(({ calculatedAt }) => calculatedAt === now.calculatedAt),
    now,
  );
  const [last] = earlier;
  if (!last) return ofCard;
  const changed = (
    inputs: readonly [ChangeableInput, TextOf][],
    before: SeenClicks | undefined,
    isOfOther = false,
  ) =>
    inputs.flatMap(([input, textIn]) => {
      const [was = '', is = ''] = [before ?? now, now].map((clicks) => textIn(clicks, units));
      return was === is ? [] : { input, was, now: is, isOfOther };
    });
  const changedRecord = (kind: 'rifle' | 'load', inputs: readonly [ChangeableInput, TextOf][]) => {
    const [was, is] = [last[`${kind}Name`], now[`${kind}Name`]];
    const isOther = last[`${kind}Id`] !== now[`${kind}Id`];
    const before =
      isOther && was === is ? last : earlier.find((clicks) => clicks[`${kind}Id`] === now[`${kind}Id`]);
    return [
      ...(isOther ? [{ input: kind, was, now: is, isOfOther: false }] : []),
      ...changed(inputs, before, isOther),
    ];
  };
  return [
    ...changedRecord('rifle', OF_RIFLE),
    ...changedRecord('load', OF_LOAD),
    ...changed([['shot angle', ({ shotAngleDeg }) => `${shotAngleDeg}°`]], last),
    ...ofCard,
  ];
}

/** Somebody may have dialled what stood there a moment ago, and still reads it on the turret once the new clicks are seen. */
function changedSinceTold(seen: SeenClicks | undefined, { told }: SeenClicks): ChangedInput[] {
  const before = isSameContent(seen?.told, told) ? seen?.toldBefore : seen?.told;
  if (!before || !told) return [];
  return (['elevation', 'wind'] as const).flatMap((input) =>
    before[input] === told[input] ? [] : { input, was: before[input], now: told[input], isOfOther: false },
  );
}

const TEXTS = ['calculatedAt', 'rifleId', 'rifleName', 'loadId', 'loadName'] as const;

export const isSeenClicks = (stored: unknown): stored is SeenClicks =>
  isRecord(stored) &&
  TEXTS.every((name) => typeof stored[name] === 'string') &&
  isRecord(stored.values) &&
  Number.isFinite(stored.shotAngleDeg) &&
  [stored.told, stored.toldBefore].every((told) => told === undefined || isRecord(told));
