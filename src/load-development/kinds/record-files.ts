import { isRecord, textOf } from '../../shared/stored-values';
import type { Collection, RecordIn } from '../model/records/snapshot';
import type { RecordFile } from './kind';
import { kindOf } from './kinds';
import { keyOf, valueAt, withValueAt } from './record-members';

export type MediaRecordType = RecordFile<unknown>['recordType'];

/** The file of one record, as the phone has it. */
export interface FileOfRecord {
  profileId: string;
  recordType: MediaRecordType;
  recordId: string;
  /** SHA-256. */
  contentHash: string;
  mimeType: string;
  localUri: string;
}

export const UNKNOWN_TYPE = 'application/octet-stream';

const MIME_TYPES: [ending: string, mimeType: string][] = [
  ['.pdf', 'application/pdf'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.png', 'image/png'],
];

/** Null for a kind without files. A record of the others may lack its file: then it names no place or no hash. */
export function fileOf<Name extends Collection>(name: Name, record: RecordIn<Name>): FileOfRecord | null {
  const { file } = kindOf(name);
  if (!file) return null;
  const textAt = (path: string | null): string => (path ? textOf(valueAt(record, path)) : '');
  const fileName = textAt(file.fileName).toLowerCase();
  const [, knownType] = MIME_TYPES.find(([ending]) => fileName.endsWith(ending)) ?? [];
  return {
    profileId: textAt('rifleProjectileProfileId'),
    recordType: file.recordType,
    recordId: keyOf(name, record),
    contentHash: textAt(file.hash),
    mimeType: textAt(file.mimeType) || knownType || UNKNOWN_TYPE,
    localUri: (file.places.map(textAt).find(Boolean) ?? '').trim(),
  };
}

/** The record as if its file lay elsewhere. Places that it doesn't name stay unnamed. */
export function withFileAt<Item extends object>(record: Item, places: readonly string[], uri: string): Item {
  return places
    .filter((path) => hasMember(record, path))
    .reduce((moved, path) => withValueAt(moved, path, uri), record);
}

function hasMember(record: unknown, path: string): boolean {
  const [name = '', ...inner] = path.split('.');
  if (!isRecord(record) || !Object.hasOwn(record, name)) return false;
  return inner.length === 0 || hasMember(record[name], inner.join('.'));
}
