import { environment, environmentProvenance, lastSolution } from '../ballistics/document-parts';
import { chatMessages, proposals } from '../cabinet/document-parts';
import { calibration, confirmedChanges, dopeRecords } from '../calibration/document-parts';
import { timeOfNextEntry } from '../calibration/ledger/ledger-time';
import { firedBoxes } from '../calibration/ledger/rounds-then';
import { rangeDayId } from '../calibration/range-day/own-day';
import { chronographSessions, deviceCaptures } from '../chronograph/document-parts';
import { seenAbove } from '../records/charges/ended-warnings';
import { publishedCharges, toldMaxima } from '../records/charges/published/published-charges';
import { rifleMaxima } from '../records/charges/published/rifle-maxima';
import { statedMaxima } from '../records/charges/published/stated-maxima';
import {
  activeLoadId,
  activeRifleId,
  components,
  equipmentSettings,
  lastLoads,
  lastPair,
  loads,
  reloadingEquipment,
  rifles,
} from '../records/document-parts';
import { formerRecords } from '../records/names/former-records';
import {
  reloadBatches,
  reloadPhotoDrafts,
  withWorksheets,
  worksheetSettings,
} from '../reloading/document-parts';
import { seenClicks, zeroings } from '../solution/document-parts';
import { targetPhotoWorkspace } from '../targets/document-parts';
import type { DocumentPart } from './document-part';
import { overruledEdits } from './join/overruled-edits';
import { unreadable } from './join/unreadable';
import type { DocumentParts, LocalData } from './local-data';
import { settingsPart } from './settings';

/**
 * Every part of the document, described by the subject that it belongs to. Defaults, repair, synchronisation and its
 * simulation read this table. Parts are repaired in this order: each may look at those before it.
 */
const DOCUMENT_PARTS: { readonly [Name in keyof DocumentParts]: DocumentPart<DocumentParts[Name]> } = {
  settings: withWorksheets(settingsPart(worksheetSettings)),
  rifles,
  loads,
  activeRifleId,
  activeLoadId,
  lastPair,
  lastLoads,
  formerRecords,
  components,
  confirmedChanges,
  statedMaxima,
  rifleMaxima,
  publishedCharges,
  toldMaxima,
  reloadingEquipment,
  equipmentSettings,
  reloadBatches,
  reloadPhotoDrafts,
  dopeRecords,
  chronographSessions,
  proposals,
  deviceCaptures,
  chatMessages,
  environment,
  environmentProvenance,
  lastSolution,
  seenClicks,
  calibration,
  firedBoxes,
  rangeDayId,
  zeroings,
  targetPhotoWorkspace,
  overruledEdits,
  seenAbove,
  unreadable,
};

export type PartName = keyof DocumentParts;
export const PART_NAMES = Object.keys(DOCUMENT_PARTS) as PartName[];

/** The description of a part whose name isn't known beforehand. */
export const partOf = (name: PartName) => DOCUMENT_PARTS[name] as DocumentPart<unknown>;

/** What a part has become, with what it notes of the edit. */
export function withEdit(name: PartName, before: LocalData, after: unknown): unknown {
  const part = partOf(name);
  const isEdited = part.belongsTo === 'account' && part.edited && after !== before[name];
  return isEdited ? part.edited!(before[name], after, (at) => timeOfNextEntry(before, at)) : after;
}
