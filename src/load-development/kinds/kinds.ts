import type { Collection, RecordIn } from '../model/records/snapshot';
import { artifacts, dispositions, evidence, evidenceProjections } from './evidence-kinds';
import type { RecordKind } from './kind';
import { acceptedLoads, analyses, audits, decisions } from './outcome-kinds';
import { branches, plans, profiles, revisions, safetyAcknowledgements, templates } from './plan-kinds';
import { batchAllocations, developmentBatches, runs } from './run-kinds';

/**
 * Every kind of record, by its list in the snapshot. Saving, tables, archives, synchronisation, file transfers and restores
 * read what they need from here, so a new kind is one description. Parents stand before their children: records written in
 * this order find theirs.
 */
export const RECORD_KINDS: { readonly [Name in Collection]: RecordKind<RecordIn<Name>> } = {
  profiles,
  plans,
  branches,
  revisions,
  safetyAcknowledgements,
  runs,
  developmentBatches,
  batchAllocations,
  dispositions,
  analyses,
  decisions,
  acceptedLoads,
  templates,
  evidence,
  evidenceProjections,
  artifacts,
  audits,
};

export const COLLECTIONS = Object.keys(RECORD_KINDS) as readonly Collection[];

/** What is known of a kind whose name is only known while the app runs. */
export const kindOf = <Name extends Collection>(name: Name): RecordKind<RecordIn<Name>> => RECORD_KINDS[name];

/** The kinds whose records have a file. */
export const FILED = COLLECTIONS.filter((name) => RECORD_KINDS[name].file);
