import { textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import { kindOf } from '../kinds/kinds';
import { keyOf, valueAt } from '../kinds/record-members';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type PortableBinaryEntry, recordKeyOf } from './portable-archive';

/** A file that a record points to, as the phone that writes an archive has it. */
export interface PortableBinaryReference
  extends Pick<PortableBinaryEntry, 'recordType' | 'recordId' | 'sourceUriField' | 'fileName' | 'mediaType'> {
  uri: string;
  /** SHA-256 as the record states it; null where it states none. */
  declaredSha256: string | null;
}

const LONGEST_NAME = 140;
const NAMELESS = 'source.bin';

/** A name that every phone can write. Two dots in a row would lead out of a folder somewhere. */
export function safeArchiveName(name: string): string {
  const safe = name
    .replace(/[^a-zA-Z0-9_.-]+/g, '-')
    .replace(/\.{2,}/g, '.')
    .replace(/^-+|-+$/g, '')
    .slice(0, LONGEST_NAME);
  return safe && safe !== '.' ? safe : NAMELESS;
}

function nameInUri(uri: string): string {
  const name = /[^/]*$/.exec(uri.replace(/[?#].*$/s, ''))?.[0] ?? '';
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  pdf: 'application/pdf',
  csv: 'text/csv',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
};
const UNKNOWN_TYPE = 'application/octet-stream';

const mediaTypeOf = (fileName: string): string =>
  MEDIA_TYPES[fileName.toLowerCase().split('.').at(-1) ?? ''] ?? UNKNOWN_TYPE;

const trimmed = (record: object, path: string): string => textOf(valueAt(record, path)).trim();

/** Of each record at most one file. Those that only the server has aren't there to be taken along. */
export function developmentPortableBinaryReferences({
  artifacts,
  evidence,
}: Pick<LoadDevelopmentSnapshot, 'artifacts' | 'evidence'>): PortableBinaryReference[] {
  const ofArtifacts = artifacts.flatMap((record): PortableBinaryReference[] => {
    const { uri, fileName, sha256, metadata } = record;
    if (!uri || metadata?.canonicalMetadataOnly === true) return [];
    return [
      {
        recordType: 'artifact',
        recordId: keyOf('artifacts', record),
        uri,
        sourceUriField: 'uri',
        fileName: safeArchiveName(fileName || nameInUri(uri)),
        mediaType: mediaTypeOf(fileName),
        declaredSha256: sha256,
      },
    ];
  });
  const ofEvidence = evidence.flatMap((record): PortableBinaryReference[] => {
    const place = kindOf('evidence').file!.places.find((path) => trimmed(record, path));
    if (!place) return [];
    const uri = trimmed(record, place);
    return [
      {
        recordType: 'evidence',
        recordId: keyOf('evidence', record),
        uri,
        sourceUriField: place.split('.').at(-1) as PortableBinaryEntry['sourceUriField'],
        fileName: safeArchiveName(trimmed(record, 'payload.sourceFileName') || nameInUri(uri)),
        mediaType: trimmed(record, 'payload.mimeType') || UNKNOWN_TYPE,
        declaredSha256: trimmed(record, 'payload.sourceSha256') || null,
      },
    ];
  });
  return [...ofArtifacts, ...ofEvidence].sort((a, b) => compareText(recordKeyOf(a), recordKeyOf(b)));
}
