import type { LocalData } from '../../document/local-data';
import { isOnePart } from '../../records/parts/part-names';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { type Barrel, barrelOf, stillHasBarrel } from '../../records/rifle/barrel';
import { isSameMounted, mountedOn } from '../../records/rifle/mounted';
import { asFired } from '../../records/rifle/mounted-then';
import { type Driven, isOtherRound, roundThen } from '../../records/rounds/former-recipes';
import { firedAt } from '../../records/shot-time';
import { velocityMeasuredAtC } from '../../records/velocity/measured-warmth';
import { isBeyondWarmth, isOtherVelocity } from '../../records/velocity/other-velocity';
import { numberOrNull, textOf } from '../../shared/stored-values';
import { itemsOf } from '../ledger/ledger-links';
import { findShot, requireProposal } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProfileValues,
  CalibrationProfileVersion,
  CalibrationProposal,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import { currentCalibrationProfileHead, profileEventsOf } from '../ledger/profile-versions';
import { overturnedBehind, type ReplacedResult } from '../ledger/shot-results';
import { applyCalibrationProfileVersion } from './apply-profile';
import { type CalculatorKey, type CalculatorValues, calculatorValuesOf } from './calculator-values';
import { fittedByNow } from './fitted-by-now';

/** A value that an applied calibration has put in the place of the record's. */
interface CalibratedValue {
  key: CalculatorKey;
  value: unknown;
  proposalId: string;
  /** What it was fitted in place of: it stands as long as the record still says so. */
  insteadOf: readonly unknown[];
  /** The values that it was found beside. */
  foundWith: CalibrationProfileValues;
  /** What was shot: its bullet is the one that a coefficient belongs to. */
  shot: UsedSolutionShotEvent['snapshot'] | undefined;
  firedAt: string;
  /** By what the record says of the scope now, its results give another one than was applied, or none. */
  isReadAnew?: boolean;
  isRefuted?: boolean;
}

/** A calibrated value that is no longer used, because the record has changed since. */
export interface LapsedValue {
  /** What the shooter confirms who changed the record on purpose: another value is another matter. */
  id: string;
  proposalId: string;
  key: CalculatorKey;
  calibratedValue: unknown;
  recordValue: CalculatorValues[CalculatorKey];
  isNewBullet: boolean;
}

/**
 * A calibrated value that stands beside others than it was found with. It is right if rifle or load have changed, but
 * if a mistake in the record was corrected, it still makes up for that mistake.
 */
export interface DoubtfulValue {
  proposalId: string;
  key: CalculatorKey;
  calibratedValue: unknown;
  changes: readonly (ChangedValue | ChangedBarrel | ChangedRound)[];
  /** The shooter knows that the others were true when it was shot. */
  isKept: boolean;
  /** By these changes, its results fit no value at all. */
  isRefuted?: boolean;
}

interface ChangedValue {
  /** What the shooter confirms who knows that the value was true when the calibration was shot. */
  id: string;
  key: CalculatorKey;
  before: unknown;
  now: unknown;
}

/** It also makes up for what was off with the barrel that it was shot with. */
interface ChangedBarrel {
  id: string;
  key: 'barrel';
  before: Barrel;
  now: Barrel;
}

/** The same of the rounds: with another powder or charge comes another velocity. */
interface ChangedRound {
  id: string;
  key: 'round';
  before: Driven;
  now: Driven;
}

/** A calibrated value that rests on results which turned out to be slips, or were put away. */
export interface OutdatedValue {
  /** What the shooter confirms who trusts the value without them. */
  id: string;
  proposalId: string;
  key: CalculatorKey;
  calibratedValue: unknown;
  overturned: readonly ReplacedResult[];
  isKept: boolean;
}

type ValuesInUse = Readonly<Record<CalculatorKey, unknown>>;

export interface ShotIn {
  temperatureC: number;
  firedAt: string;
}

interface InForce {
  /** The calibrated values that stand; all others are the record's own. */
  calibrated: Partial<Record<CalculatorKey, unknown>>;
  lapsed: readonly LapsedValue[];
  doubtful: readonly DoubtfulValue[];
  outdated: readonly OutdatedValue[];
  /** Those whose results say another value by now than was applied: the scope's record was corrected. */
  readAnew: readonly Pick<CalibratedValue, 'proposalId' | 'key' | 'value'>[];
  /** When the last result was shot that a value in use was found with; empty where none was. */
  lastShotAt: string;
  /** When the values in use were shot, and how warm it was: they have the powder's speed of that day in them. */
  shotIn: readonly ShotIn[];
  /** How far out they were shot: there, they make up for whatever else was off. */
  farthestM: number;
}

export interface KnownBeside {
  /** What the shooter has called right. */
  confirmedChanges?: readonly string[];
  /** The ledger without the results that were put away. */
  standing?: CalibrationLedger;
  /** What tells how warm it was when a velocity was measured, where the load doesn't. */
  chronographSessions?: LocalData['chronographSessions'];
}

/**
 * What the calibrations of a rifle and load decide about them, as the two records stand now. A value that the record has
 * taken back is told until somebody confirms it, and so is one that stands beside others than it was found with.
 */
export function calibratedValues(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
  told: KnownBeside = {},
): InForce {
  const { confirmedChanges = [], standing = ledger } = told;
  const isOpen = ({ id }: { id: string }) => !confirmedChanges.includes(id);
  const recorded = calculatorValuesOf(rifle, load);
  const calibrated: InForce['calibrated'] = {};
  const lapsed: LapsedValue[] = [];
  const latest = latestCalibrations(ledger, rifle, load.id);
  for (const { key, value, insteadOf, shot, proposalId } of latest) {
    const recordValue = recorded[key];
    const isNewBullet = key === 'bcG7' && !!shot?.load.bullet && !isSameBullet(shot.load, load);
    if (!isNewBullet && insteadOf.some((before) => isSameValue(before, recordValue))) calibrated[key] = value;
    else if (!isSameValue(value, recordValue)) {
      const id = `${proposalId} ${key} ${recordValue}`;
      lapsed.push({ id, proposalId, key, calibratedValue: value, recordValue, isNewBullet });
    }
  }
  const inUse = { ...recorded, ...calibrated };
  const doubtful = latest
    .filter(({ key }) => key in calibrated)
    .map((found) => ({
      found,
      changes: changesSince(found, inUse, { rifle, load }, told),
    }))
    .filter(({ changes }) => changes.length > 0)
    .map(({ found: { proposalId, key, value, isRefuted }, changes }) => {
      const open = changes.filter(isOpen);
      const isKept = open.length === 0;
      return { proposalId, key, calibratedValue: value, changes: isKept ? changes : open, isKept, isRefuted };
    });
  const outdated = latest
    .filter(({ key }) => key in calibrated)
    .flatMap(({ key, value: calibratedValue, proposalId }): OutdatedValue[] => {
      const overturned = overturnedBehind(ledger, requireProposal(ledger, proposalId), standing);
      if (overturned.length === 0) return [];
      const id = [proposalId, key, 'without', ...overturned.map(({ distanceM, by }) => by || distanceM)].join(
        ' ',
      );
      return [{ id, proposalId, key, calibratedValue, overturned, isKept: !isOpen({ id }) }];
    });
  const readAnew = latest.filter(
    ({ key, value, isReadAnew }) => isReadAnew && isSameValue(inUse[key], value),
  );
  const evidence = latest
    .filter(({ key }) => key in calibrated)
    .flatMap(({ proposalId }) => requireProposal(ledger, proposalId).evidence);
  const shots = evidence.flatMap(({ shotEventId }) => findShot(ledger, shotEventId) ?? []);
  const lastShotAt =
    shots
      .map(({ usedAt }) => usedAt)
      .sort()
      .at(-1) ?? '';
  const farthestM = Math.max(0, ...shots.map(({ target }) => target.distanceM));
  const shotIn = latest.flatMap(({ key, shot, firedAt: at }) => {
    const temperatureC = numberOrNull(shot?.environment.temperatureC);
    return key in calibrated && temperatureC !== null ? { temperatureC, firedAt: at } : [];
  });
  return {
    ...{ calibrated, lapsed: lapsed.filter(isOpen), doubtful, outdated, readAnew },
    ...{ lastShotAt, shotIn, farthestM },
  };
}

type Found = Pick<CalibratedValue, 'proposalId' | 'foundWith' | 'shot'> &
  Partial<Pick<CalibratedValue, 'key'>>;

export interface Pair {
  rifle: RifleProfile;
  load: LoadProfile;
}

/** What is another one by now than it was when a calibration was shot, as far as that may have gone into what was found. */
export const changesSince = (
  found: Found,
  inUse: ValuesInUse,
  pair: Pair,
  told: KnownBeside = {},
): DoubtfulValue['changes'] => [
  ...barrelSince(found, pair.rifle),
  ...roundSince(found, pair.load),
  ...valuesSince(found, inUse, pair).filter(
    ({ key, before, now }) =>
      key !== 'muzzleVelocityFps' || !isOfWarmth(Number(before), Number(now), found.shot?.load, pair, told),
  ),
];

/** Whether both velocities may be right, because cold powder is slower: then neither was a slip. */
function isOfWarmth(
  beforeFps: number,
  nowFps: number,
  loadThen: LoadProfile | undefined,
  { rifle, load }: Pair,
  { chronographSessions = [], confirmedChanges = [] }: KnownBeside,
): boolean {
  const document = { chronographSessions, confirmedChanges: [...confirmedChanges], rifles: [rifle] };
  const [then, now] = [
    { fps: beforeFps, of: loadThen ?? load },
    { fps: nowFps, of: load },
  ].map(({ fps, of }) => ({ fps, measuredAtC: velocityMeasuredAtC(fps, of, document) }));
  return (
    then?.measuredAtC != null &&
    now?.measuredAtC != null &&
    !isBeyondWarmth({ ...then, measuredAtC: then.measuredAtC }, { ...now, measuredAtC: now.measuredAtC })
  );
}

function barrelSince({ shot, proposalId }: Found, rifle: RifleProfile): ChangedBarrel[] {
  if (!shot || !isOfOtherBarrel(shot, rifle)) return [];
  const [before, now] = [barrelOf(shot.rifle), barrelOf(rifle)];
  const name = now.part || now.published || now.barrelLengthMm;
  return [{ id: `${proposalId} barrel ${name}`, key: 'barrel', before, now }];
}

const isOfOtherBarrel = (shot: Shot | undefined, rifle: RifleProfile): boolean =>
  !!shot && !stillHasBarrel(shot.rifle, rifle);

/** Whoever has called the value the bullet's is asked no more, whatever powder comes next. */
function roundSince({ shot, proposalId }: Found, load: LoadProfile): ChangedRound[] {
  const before = shot && roundThen(shot.load, load);
  return before && isOtherRound(load, before)
    ? [{ id: `${proposalId} round`, key: 'round', before, now: load }]
    : [];
}

/** With another scope or mount come others, and the former ones were no slips. */
const OF_SCOPE: readonly CalculatorKey[] = ['sightHeightMm', 'clickUnit', 'clickValue'];

type Shot = Pick<UsedSolutionShotEvent['snapshot'], 'rifle' | 'load'>;

function valuesSince(found: Found, inUse: ValuesInUse, { rifle, load }: Pair): ChangedValue[] {
  const { key: foundKey, foundWith, proposalId, shot } = found;
  const isRemounted = !!shot && !isSameMounted(mountedOn(shot.rifle), mountedOn(rifle));
  // Other rounds have another velocity, and the former one was no slip.
  const isOfOtherRound = roundSince(found, load).length > 0;
  return (
    (Object.keys(inUse) as CalculatorKey[])
      .map((key) => ({ id: `${proposalId} ${key}`, key, before: foundWith[key], now: inUse[key] }))
      // A value that the older ones don't hold is the record's own.
      .filter(
        ({ key, before, now }) =>
          key !== foundKey &&
          (before ?? null) !== null &&
          !isSameValue(before, now) &&
          matters(key, before, now) &&
          !(isRemounted && OF_SCOPE.includes(key)) &&
          !(isOfOtherRound && key === 'muzzleVelocityFps'),
      )
  );
}

/** A rifle is zeroed anew all the time. */
function matters(key: CalculatorKey, before: unknown, now: unknown): boolean {
  if (key === 'zeroDistanceM') return false;
  return key !== 'muzzleVelocityFps' || isOtherVelocity(Number(before), Number(now));
}

/** The rifle and load that the calculator sees. */
export function calibratedPair(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  load: LoadProfile,
): { rifle: RifleProfile; load: LoadProfile } {
  const { calibrated } = calibratedValues(ledger, rifle, load);
  const head = currentCalibrationProfileHead(ledger, rifle.id, load.id);
  if (!head || Object.keys(calibrated).length === 0) return { rifle, load };
  return applyCalibrationProfileVersion(rifle, load, { ...head, values: calibrated });
}

/** The G7 coefficient that solutions use in place of the load's own; null while they use its own. */
export function calibratedBcG7(
  { rifles, calibration }: Pick<LocalData, 'rifles' | 'calibration'>,
  load: LoadProfile,
): number | null {
  const rifle = rifles.find(({ id }) => id === load.rifleId);
  return rifle ? numberOrNull(calibratedValues(calibration, rifle, load).calibrated.bcG7) : null;
}

/** The ledger as if the calibration had never been applied. */
export const withoutCalibration = (ledger: CalibrationLedger, proposalId: string): CalibrationLedger => ({
  ...ledger,
  calibrationWorkflowEvents: ledger.calibrationWorkflowEvents.filter(
    (event) => event.proposalId !== proposalId,
  ),
});

/** Of a proposal's values, those that it set out to change: the others are only what it started from. */
export function changedValues(
  { changes }: Pick<CalibrationProposal, 'changes'>,
  values: CalibrationProfileValues,
): CalibrationProfileValues {
  const changed = new Set(itemsOf(changes).map(({ key }) => valueKey(key)));
  return Object.fromEntries(Object.entries(values).filter(([key]) => changed.has(key)));
}

/** A change calls "bc_g7" what the values call "bcG7". */
const valueKey = (changeKey: string) =>
  changeKey.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase());

/** For each value the last calibration that was applied to it and not reverted; where another barrel was shot then, this one's own. */
function latestCalibrations(
  ledger: CalibrationLedger,
  rifle: RifleProfile,
  loadId: string,
): CalibratedValue[] {
  let standing: CalibratedValue[] = [];
  for (const { type, proposalId, profileVersion } of profileEventsOf(ledger, rifle.id, loadId)) {
    if (type === 'reverted') {
      standing = standing.filter((calibrated) => calibrated.proposalId !== proposalId);
      continue;
    }
    const proposal = requireProposal(ledger, proposalId);
    const shotId = itemsOf(proposal.evidence)[0]?.shotEventId;
    const kept = shotId ? findShot(ledger, shotId) : undefined;
    const event = kept && asFired(kept, rifle);
    const shot = event?.snapshot;
    for (const [key, value] of Object.entries(changedValues(proposal, profileVersion.values))) {
      const before = proposal.baseProfile.values[key];
      const earlier = standing.findLast(
        (calibrated) =>
          calibrated.key === key &&
          (isSameValue(calibrated.value, before) ||
            calibrated.proposalId === sourceOf(ledger, proposal.baseProfile, standing)),
      );
      // A second calibration starts from the first one's value, while the record says what it always said.
      const insteadOf = [before, ...(earlier?.insteadOf ?? [])];
      const foundWith = { ...proposal.baseProfile.values, ...profileVersion.values };
      standing.push({
        key: key as CalculatorKey,
        value,
        proposalId,
        insteadOf,
        foundWith,
        shot,
        firedAt: event ? firedAt(event) : '',
      });
    }
  }
  const ofThisBarrel = standing.filter(
    ({ shot }) => !isOfOtherBarrel(shot, rifle) && shot && barrelOf(shot.rifle).part === barrelOf(rifle).part,
  );
  const latest = new Map(standing.map((calibrated) => [calibrated.key, calibrated]));
  return [...latest.values()]
    .map((last) =>
      isOfOtherBarrel(last.shot, rifle)
        ? (ofThisBarrel.findLast(({ key }) => key === last.key) ?? last)
        : last,
    )
    .map((last) => asReadNow(ledger, last, rifle));
}

function asReadNow(ledger: CalibrationLedger, found: CalibratedValue, rifle: RifleProfile): CalibratedValue {
  const now = found.key === 'bcG7' && fittedByNow(ledger, requireProposal(ledger, found.proposalId), rifle);
  if (!now) return found;
  const { bcG7: value, sight, isRefuted } = now;
  const isReadAnew = !isSameValue(value, found.value);
  return { ...found, value, isReadAnew, isRefuted, foundWith: { ...found.foundWith, ...sight } };
}

/** The calibration that a version stands on, whatever its results say by now. */
function sourceOf(
  ledger: CalibrationLedger,
  { sourceProposalId: id }: CalibrationProfileVersion,
  standing: readonly CalibratedValue[],
): string | null {
  if (!id || standing.some(({ proposalId }) => proposalId === id)) return id;
  const reverted = ledger.calibrationProposals.find((proposal) => proposal.id === id);
  return reverted ? sourceOf(ledger, reverted.baseProfile, standing) : null;
}

/** Older releases stored some numbers as text. */
export function isSameValue(a: unknown, b: unknown): boolean {
  const [first, second] = [a, b].map((value) => numberOrNull(value) ?? textOf(value));
  return first === second;
}

const isSameBullet = (then: LoadProfile, load: LoadProfile): boolean => {
  const [before, now] = [then, load].map(({ bullet }) => textOf(bullet).trim().toLowerCase()) as [
    string,
    string,
  ];
  return (
    numberOrNull(then.bulletWeightGrains) === numberOrNull(load.bulletWeightGrains) &&
    (before === now || isOnePart(load, before, now))
  );
};
