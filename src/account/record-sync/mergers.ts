import type { PersonalRecord } from '../../cabinet/kinds';
import type { ProposalRecord } from '../../cabinet/proposal-types';
import { mergeCalibrationLedgerStates } from '../../calibration/ledger-merge';
import type { DocumentSettings, LocalData, StoredRecord } from '../../document/local-data';
import { preferStored } from '../../shared/prefer-stored';
import { isRecord, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { type CommonGround, versionOf } from './common-ground';
import { mergeRecordCopies } from './record-copies';
import { mergeReloadBatches } from './reload-batches';
import { indexedEntities } from './retention';
import { mergedOwner } from './state-owner';

/** One part of the document as both sides have it. */
export interface Sides<Part> {
  local: Part;
  remote: Part;
  /** The one in the document that changed last. */
  newer: Part;
  ground: CommonGround | null;
}

type Merger<Part> = (sides: Sides<Part>) => Part;

/** How each part of the document is made of two. A part that isn't named comes from the document that changed last. */
export const MERGERS: { readonly [Name in keyof LocalData]?: Merger<LocalData[Name]> } = {
  rifles: mergeList(mergeRecordCopies),
  loads: mergeList(mergeRecordCopies),
  components: mergeList(mergeRecordCopies),
  reloadingEquipment: mergeList(mergeRecordCopies),
  equipmentSettings: mergeList(mergeRecordCopies),
  reloadBatches: mergeBatchList,
  reloadPhotoDrafts: mergeList(mergeRecordCopies),
  dopeRecords: mergeList(mergeRecordCopies),
  chronographSessions: mergeList(mergeRecordCopies),
  proposals: mergeList(decidedProposal),
  deviceCaptures: (sides) => inCaptureOrder(mergeList(mergeRecordCopies)(sides)),
  chatMessages: mergeList(mergeRecordCopies),
  calibration: ({ local, remote }) => mergeCalibrationLedgerStates(local, remote),
  settings: mergeSettings,
};

/** The local records in their order, then what only the server has. What both have changed is the subject's affair. */
function mergeList<Item>(mergeCopies: (local: Item, remote: Item) => Item): Merger<Item[]> {
  return ({ local, remote, ground }) => {
    const remoteById = new Map(remote.map((item) => [idOf(item), item]));
    const localIds = new Set<string>();
    const merged: Item[] = [];
    for (const item of local) {
      const id = idOf(item);
      if (!id) continue;
      localIds.add(id);
      const other = remoteById.get(id);
      const isSame = other === undefined || other === item;
      merged.push(isSame ? item : (changedCopy(item, other, ground) ?? mergeCopies(item, other)));
    }
    for (const item of remote) {
      const id = idOf(item);
      if (id && !localIds.has(id)) merged.push(item);
    }
    return preferStored(local, merged);
  };
}

function mergeBatchList(sides: Sides<StoredRecord[]>): StoredRecord[] {
  indexedEntities(sides.local, 'Local reload batches');
  indexedEntities(sides.remote, 'Remote reload batches');
  return mergeList(mergeReloadBatches)(sides);
}

const idOf = (item: unknown): string => (isRecord(item) ? textOf(item.id) : '');

/** The copy of the only side that has changed the record, whatever the phones' clocks say. */
function changedCopy<Item>(local: Item, remote: Item, ground: CommonGround | null): Item | undefined {
  const localVersion = versionOf(local as PersonalRecord);
  const remoteVersion = versionOf(remote as PersonalRecord);
  if (!ground || !localVersion || !remoteVersion) return undefined;
  if (ground.agreed.has(remoteVersion) || ground.sent.has(remoteVersion)) return local;
  return ground.agreed.has(localVersion) ? remote : undefined;
}

/** A decision is final: the copy that still waits for one never takes its place. */
function decidedProposal(local: ProposalRecord, remote: ProposalRecord): ProposalRecord {
  return local.status === 'pending' ? remote : local;
}

/** Only the last captures of a long list are kept, so the latest must stand at its end. */
const inCaptureOrder = (captures: unknown[]): unknown[] =>
  [...captures].sort((a, b) => compareText(captureTime(a), captureTime(b)));

const captureTime = (capture: unknown): string => (isRecord(capture) ? textOf(capture.capturedAt) : '');

/** Where this phone sends its record, and when it last did, is its own affair. */
export function mergeSettings({
  local,
  remote,
  newer,
}: Pick<Sides<DocumentSettings>, 'local' | 'remote' | 'newer'>): DocumentSettings {
  const { serverAddress, lastSyncAt } = local;
  return preferStored(local, { ...newer, serverAddress, lastSyncAt, ...mergedOwner(local, remote) });
}
