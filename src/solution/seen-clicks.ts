import { withAngleSeen } from '../ballistics/environment/provenance';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { CalculatorKey, CalculatorValues } from '../calibration/profiles/calculator-values';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import { isRecord } from '../shared/stored-values';
import { unitName } from '../shared/units';
import { CALCULATOR_TEXTS, type CalculatorUnits } from './calculator-texts';

/** What clicks that somebody saw or heard were worked out for, beside what is entered for every shot. */
export interface SeenClicks {
  calculatedAt: string;
  rifleId: string;
  rifleName: string;
  loadId: string;
  loadName: string;
  values: CalculatorValues;
  shotAngleDeg: number;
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
  'rifle' | 'load' | 'shot angle' | 'zero distance' | 'sight height' | 'click' | 'muzzle velocity' | 'G7 BC';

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

/** From now on later clicks are compared with these. */
export function clicksWereSeen(
  documents: Pick<DocumentStore, 'latest' | 'update'>,
  { calculatedAt }: BallisticSolution,
): void {
  const { lastSolution, seenClicks } = documents.latest();
  const isKnown = seenClicks[0]?.calculatedAt === calculatedAt;
  if (isKnown || lastSolution?.calculatedAt !== calculatedAt) return;
  documents.update((current) => {
    const isFirstOfPair = ({ rifleId, loadId }: SeenClicks, at: number, all: readonly SeenClicks[]) =>
      all.findIndex((other) => other.rifleId === rifleId && other.loadId === loadId) === at;
    const earlier = current.seenClicks.filter(isFirstOfPair).slice(0, KEPT);
    const { environment, environmentProvenance: provenance } = current;
    return {
      ...current,
      environmentProvenance: withAngleSeen({ environment, provenance }, lastSolution.inputs.environment),
      seenClicks: [clicksOf(current, lastSolution), ...earlier],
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
  const [last] = earlier;
  if (!last) return [];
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
  ];
}

const TEXTS = ['calculatedAt', 'rifleId', 'rifleName', 'loadId', 'loadName'] as const;

export const isSeenClicks = (stored: unknown): stored is SeenClicks =>
  isRecord(stored) &&
  TEXTS.every((name) => typeof stored[name] === 'string') &&
  isRecord(stored.values) &&
  Number.isFinite(stored.shotAngleDeg);
