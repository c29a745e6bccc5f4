import { grouped } from '../../shared/grouped';
import type {
  CalibrationProfileVersion,
  CalibrationProposal,
  CalibrationRangeDay,
  CalibrationWorkflowEvent,
  DopeObservation,
  LegacyEvidenceRecord,
  RangeDayEvent,
  RangeDayRow,
  UsedSolutionShotEvent,
} from './ledger-types';

/** A stored value before its rules have passed: any member may be missing. */
export type Unchecked<Value> = Value extends object
  ? { readonly [Member in keyof Value]?: Unchecked<Value[Member]> | null }
  : Value;

/** A stored record that is known to have its id, and nothing else. */
type Identified<Item extends { id: string }> = Unchecked<Item> & { readonly id: string };

/** One form with the members of every kind of event: a stored one may say it is any of them. */
type AnyOf<Event> = {
  [Member in Event extends unknown ? keyof Event : never]: Event extends Record<Member, infer Value>
    ? Value
    : never;
};

export type StoredShot = Identified<UsedSolutionShotEvent>;
export type StoredObservation = Identified<DopeObservation>;
export type StoredRangeDay = Identified<CalibrationRangeDay>;
export type StoredRangeDayEvent = Identified<AnyOf<RangeDayEvent>>;
export type StoredProposal = Identified<CalibrationProposal>;
export type StoredWorkflowEvent = Identified<AnyOf<CalibrationWorkflowEvent>>;
export type StoredProfile = Identified<CalibrationProfileVersion>;
export type StoredLegacyEvidence = Identified<LegacyEvidenceRecord>;

export interface StoredLedger {
  shotEvents: readonly StoredShot[];
  dopeObservations: readonly StoredObservation[];
  rangeDays: readonly StoredRangeDay[];
  calibrationProposals: readonly StoredProposal[];
  calibrationWorkflowEvents: readonly StoredWorkflowEvent[];
  profileVersions: readonly StoredProfile[];
  legacyEvidence: readonly StoredLegacyEvidence[];
}

export interface PlannedRow {
  day: StoredRangeDay;
  row: Unchecked<RangeDayRow>;
}

/** Who names whom in a ledger, found once for all rules. */
export interface LedgerLinks {
  shots: ReadonlyMap<unknown, StoredShot>;
  observations: ReadonlyMap<unknown, StoredObservation>;
  observationsOfShot: ReadonlyMap<unknown, readonly StoredObservation[]>;
  /** By row id; of two days that plan one row, the first. */
  rows: ReadonlyMap<unknown, PlannedRow>;
  proposals: ReadonlyMap<unknown, StoredProposal>;
  eventsOfProposal: ReadonlyMap<unknown, readonly StoredWorkflowEvent[]>;
  profiles: ReadonlyMap<unknown, StoredProfile>;
}

export function linkLedger(ledger: StoredLedger): LedgerLinks {
  const rows = new Map<unknown, PlannedRow>();
  for (const day of ledger.rangeDays) {
    for (const row of itemsOf(day.rows)) {
      if (row && !rows.has(row.id)) rows.set(row.id, { day, row });
    }
  }
  return {
    shots: byId(ledger.shotEvents),
    observations: byId(ledger.dopeObservations),
    observationsOfShot: grouped(ledger.dopeObservations, (observation) => observation.shotEventId),
    rows,
    proposals: byId(ledger.calibrationProposals),
    eventsOfProposal: grouped(ledger.calibrationWorkflowEvents, (event) => event.proposalId),
    profiles: byId(ledger.profileVersions),
  };
}

/** The items of a stored list; none where something else was stored. */
export function itemsOf<Item>(list: readonly Item[] | null | undefined): readonly Item[] {
  return Array.isArray(list) ? list : [];
}

export function byId<Item extends { id: string }>(items: readonly Item[]): Map<unknown, Item> {
  return new Map(items.map((item) => [item.id, item]));
}
