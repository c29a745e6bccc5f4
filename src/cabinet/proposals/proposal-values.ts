/*
 * Reads numbers out of a proposal's loosely typed payload and puts them to use: as values to set,
 * as a test of whether there is anything to set, and as lines for the user. Two tables pair a
 * payload key with its label, its unit and, for some, an older key. The exported functions go
 * through one lookup over these tables, so a number is found under the same names whether it is
 * tested, taken over or shown. What was heard in a voice draft is kept inside the payload and read
 * separately.
 */
import type { DocumentSettings } from '../../document/local-data';
import { roundTo } from '../../shared/numbers';
import { membersOf, numberOrNull } from '../../shared/stored-values';
import { decimalsIn } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { phrasesFor } from '../../voice/readback';
import type { ProposalKind, ProposalRecord } from './proposal-types';

/**
 * The type parameter holds the literal key, which is how `numbersIn` can return a record with
 * exactly the keys of the table it was given.
 */
interface ProposedValue<Member extends string = string> {
  member: Member;
  /** What older payloads call it. */
  otherName?: string;
  label: string;
  unit?: string;
}

/**
 * Infers each key as a literal instead of a plain string; widened keys would leave the result of
 * `numbersIn` without named members.
 */
const value = <Member extends string>(member: Member, label: string, unit?: string, otherName?: string) =>
  ({ member, label, unit, otherName }) satisfies ProposedValue<Member>;

/** What approving a proposal can set. */
export const PROPOSED_VALUES = {
  reload: [
    value('rounds', 'Rounds', undefined, 'quantity'),
    value('powderChargeGrains', 'Powder charge', 'gr', 'charge'),
    value('coalMm', 'COAL', 'mm'),
    value('cbtoMm', 'CBTO', 'mm'),
    value('shoulderBumpMm', 'Shoulder bump', 'mm'),
    value('neckTensionMm', 'Neck tension', 'mm'),
    value('caseLengthMm', 'Case length', 'mm'),
    value('annealCycle', 'Anneal cycle'),
  ],
  dope: [
    value('elevationMoa', 'Elevation', 'MOA', 'elevation'),
    value('windMoa', 'Wind', 'MOA', 'wind'),
    value('impactVerticalCm', 'Impact vertical', 'cm'),
    value('impactHorizontalCm', 'Impact horizontal', 'cm'),
  ],
  profile: [
    value('muzzleVelocityFps', 'Muzzle velocity', 'fps'),
    value('bcG7', 'G7 BC'),
    value('powderChargeGrains', 'Powder charge', 'gr'),
  ],
  note: [],
} as const satisfies Readonly<Record<ProposalKind, readonly ProposedValue[]>>;

/** The conditions of a DOPE record: they go with its values, and are none by themselves. */
export const PROPOSED_CONDITIONS = [
  value('distanceM', 'Distance', 'm', 'distance'),
  value('temperatureC', 'Temperature', '°C'),
  value('pressureHpa', 'Pressure', 'hPa'),
  value('humidityPct', 'Humidity', '%'),
  value('windSpeedKmh', 'Wind speed', 'km/h'),
  value('windFromClock', 'Wind from', 'o’clock'),
] as const;

type Payload = ProposalRecord['payload'];

/**
 * The current name wins, and the older one counts only where the current one gives null, so a 0
 * under the current name stands. For a reload, `{ charge: 41.5 }` gives 41.5 as
 * `powderChargeGrains`; for a profile it gives null, because that table names no older key.
 */
const numberIn = (payload: Payload, { member, otherName = member }: ProposedValue): number | null =>
  numberOrNull(payload[member]) ?? numberOrNull(payload[otherName]);

/** The numbers that a payload gives, with something else for each that it doesn't. */
export const numbersIn = <Member extends string, Otherwise>(
  payload: Payload,
  values: readonly ProposedValue<Member>[],
  otherwise: (member: Member) => Otherwise,
) =>
  Object.fromEntries(
    values.map((proposed) => [proposed.member, numberIn(payload, proposed) ?? otherwise(proposed.member)]),
  ) as Record<Member, number | Otherwise>;

/** Whether approving it changes a record. Words and zeros set nothing, and would leave a record of zeros. */
export const setsValues = ({ kind, payload }: Pick<ProposalRecord, 'kind' | 'payload'>): boolean =>
  PROPOSED_VALUES[kind].some((proposed) => numberIn(payload, proposed));

/** The distance that a proposal speaks of. */
export const proposedDistanceM = ({ payload }: Pick<ProposalRecord, 'payload'>): number | null =>
  numberIn(payload, PROPOSED_CONDITIONS[0]) ??
  numberOrNull(membersOf(membersOf(payload.voiceDraft).targetDistanceM).value);

/** What was understood, a line for each thing. */
export function proposalLines(
  { kind, payload }: Pick<ProposalRecord, 'kind' | 'payload'>,
  settings?: DocumentSettings,
): string[] {
  const draft = membersOf(payload.voiceDraft);
  const heard = phrasesFor((field) => numberOrNull(membersOf(draft[field]).value), 'en', settings);
  // Conditions come first for DOPE and are shown even where `setsValues` is false: a payload with
  // a distance alone gets its line, yet has nothing to set.
  const values = kind === 'dope' ? [...PROPOSED_CONDITIONS, ...PROPOSED_VALUES.dope] : PROPOSED_VALUES[kind];
  return [
    ...(heard ? [`Heard: ${heard}.`] : []),
    ...values.flatMap((proposed: ProposedValue) => {
      const { label, unit = '' } = proposed;
      const number = numberIn(payload, proposed);
      // Only null is left out. A zero is shown here, although `setsValues` doesn't count it.
      if (number === null) return [];
      // Trimming takes away the space that a missing unit leaves, so 50 rounds read "Rounds: 50".
      const line = `${label}: ${`${roundTo(number, decimalsIn(unit))} ${unit}`.trim()}`;
      // The finished text is what gets converted, so number and unit must stand in the line by
      // now. Without settings it keeps the units of the table.
      return settings ? withChosenUnits(line, settings) : line;
    }),
  ];
}
