import { normalizeEnvironment } from '../../ballistics/environment/environment';
import { normalizeEnvironmentProvenance } from '../../ballistics/environment/provenance';
import { normalizeStoredSolution } from '../../ballistics/stored-solution';
import { isPersonalItemVisible } from '../../cabinet/lifecycle';
import { normalizeCalibrationLedger } from '../../calibration/ledger';
import { preferStored } from '../../shared/prefer-stored';
import { isRecord, listOf, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { createDefaultData } from '../defaults';
import type { LocalData, StoredRecord } from '../local-data';
import { normalizeChronographSessions, withSessionsDropped } from './chronograph-session';
import { normalizeComponents } from './component';
import { normalizeEquipment, normalizeEquipmentSettings } from './equipment';
import { normalizeLoads } from './load';
import { normalizeProposals } from './proposal';
import { personalListNormalizer } from './record-list';
import { normalizeRifles } from './rifle';
import { normalizeSettings } from './settings';
import { canonicalTime, type Stored } from './values';

const MOST_DEVICE_CAPTURES = 500;

/** Records that stay as they are stored; only what isn't a record at all goes, because no screen could show it. */
const normalizeStoredRecords = personalListNormalizer((stored) => stored as StoredRecord);

interface Reading {
  /** As it was stored, before any repair. */
  stored: Stored;
  /** When the document last changed: stands in for times that its parts lack. */
  documentTime: string;
}

type PartNormalizer<Part> = (stored: unknown, document: LocalData, reading: Reading) => Part;

/**
 * Each part of the document with the rule of the subject that it belongs to. They run in this order, and each
 * sees those before it in their normal form. A part that isn't named here stays as it is stored.
 */
const PARTS: { [Name in keyof LocalData]?: PartNormalizer<LocalData[Name]> } = {
  settings: normalizeSettings,
  rifles: (rifles) => normalizeRifles(rifles),
  loads: (loads, { rifles }) => normalizeLoads(loads, rifles),
  activeRifleId: (id, { rifles }) => selected(rifles, id),
  activeLoadId: (id, { loads, activeRifleId }) =>
    selected(activeRifleId ? loads.filter((load) => load.rifleId === activeRifleId) : [], id),
  components: (components) => normalizeComponents(components),
  reloadingEquipment: (equipment) => normalizeEquipment(equipment),
  equipmentSettings: (settings, { rifles, loads }) => normalizeEquipmentSettings(settings, { rifles, loads }),
  reloadBatches: (batches) => normalizeStoredRecords(batches),
  reloadPhotoDrafts: (drafts) => normalizeStoredRecords(drafts),
  dopeRecords: (records) => normalizeStoredRecords(records),
  chronographSessions: (sessions) => normalizeChronographSessions(sessions),
  proposals: (proposals, _document, { documentTime }) => normalizeProposals(proposals, documentTime),
  deviceCaptures: (captures) => latest(listOf(captures), MOST_DEVICE_CAPTURES),
  chatMessages: listOf,
  environment: normalizeEnvironment,
  environmentProvenance: (provenance, _document, { documentTime }) =>
    normalizeEnvironmentProvenance(provenance, documentTime),
  lastSolution: normalizeStoredSolution,
  calibration: (ledger, { dopeRecords, chronographSessions }, { stored, documentTime }) =>
    normalizeCalibrationLedger(ledger, {
      dopeRecords,
      chronographSessions: withSessionsDropped(chronographSessions, stored.chronographSessions),
      fallbackCapturedAt: documentTime,
    }),
};

/** An archived or trashed record can't be the one in use. */
function selected(items: readonly { id: string }[], stored: unknown): string {
  const id = textOf(stored);
  const item = items.find((candidate) => candidate.id === id);
  return item && isPersonalItemVisible(item) ? item.id : '';
}

const latest = (entries: unknown[], most: number): unknown[] =>
  entries.length > most ? entries.slice(-most) : entries;

/**
 * The sound document that any stored value gives; one that is sound already comes back as the same object. Fails
 * only when the calibration ledger breaks one of its rules: its history is never repaired by guessing.
 */
export function normalizeData(value: unknown): LocalData {
  if (!isRecord(value)) return createDefaultData();
  const document: LocalData = { ...createDefaultData(), ...value };
  const reading = { stored: value, documentTime: canonicalTime(document.updatedAt) ?? nowIso() };
  const parts = document as unknown as Record<string, unknown>;
  for (const [name, normalize] of Object.entries(PARTS)) {
    parts[name] = normalize(value[name], document, reading);
  }
  return preferStored(value, document);
}
