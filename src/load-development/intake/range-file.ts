import type { ControlledIntake } from '../model/records/intake-types';
import { archiveIntake, csvIntake } from './chronograph-file';
import { structuredCompanionIntake } from './companion';
import { fileLine, type RangeFile, wholeAside } from './proposal';

export const INTAKE_LIMIT_BYTES = 25_000_000;

/** What a file is by its first bytes: cameras and clouds call it what they like. */
const SIGNATURES: readonly [kind: Kind, at: number, begins: string][] = [
  ['archive', 0, 'PK\x03\x04'],
  ['PDF', 0, '%PDF-'],
  ['photo', 0, '\xff\xd8\xff'],
  ['photo', 0, '\x89PNG'],
  ['photo', 0, 'GIF8'],
  ['photo', 4, 'ftyphei'],
  ['photo', 4, 'ftypmif1'],
  ['photo', 8, 'WEBP'],
];

type Kind = 'photo' | 'PDF' | 'archive' | 'text';

function kindOf({ source: { bytes, mimeType, fileName } }: RangeFile): Kind {
  const beginning = String.fromCharCode(...bytes.subarray(0, 16));
  const known = SIGNATURES.find(([, at, begins]) => beginning.startsWith(begins, at));
  if (known) return known[0];
  const type = (mimeType ?? '').toLowerCase();
  if (type.startsWith('image/') || /\.(?:jpe?g|png|heic|webp)$/i.test(fileName)) return 'photo';
  return type.includes('pdf') || /\.pdf$/i.test(fileName) ? 'PDF' : 'text';
}

/**
 * Reads what can be read for certain in a completed range record. All else is put aside with its reason, and nothing
 * enters the run before the owner has reviewed it.
 */
export function createBuiltInDevelopmentIntakeProposal(file: RangeFile): ControlledIntake {
  const { source } = file;
  if (source.byteLength > INTAKE_LIMIT_BYTES || source.bytes.length > INTAKE_LIMIT_BYTES) {
    throw new Error('Controlled intake exceeds the 25 MB source limit.');
  }
  const kind = kindOf(file);
  if (kind === 'archive') return archiveIntake(file);
  if (kind !== 'text') return pictureIntake(file, kind);
  const text = new TextDecoder().decode(source.bytes);
  const isJson =
    /json/i.test(source.mimeType ?? '') || /\.json$/i.test(source.fileName) || /^\s*\{/.test(text);
  return isJson
    ? structuredCompanionIntake(file, text)
    : csvIntake(file, { fileName: source.fileName, text });
}

/** Nobody but the owner reads a picture. */
const pictureIntake = (file: RangeFile, kind: 'photo' | 'PDF'): ControlledIntake =>
  wholeAside(
    file,
    kind === 'photo' ? 'target_photo' : 'controlled_form',
    { id: 'binary_review_required', detectedFormat: `${kind} requiring visual review` },
    {
      raw: fileLine(file.source),
      reason: `${kind} remains quarantined until a user or controlled visual-review provider maps and confirms its values.`,
      warning: `${kind} content was not interpreted by the deterministic parser.`,
    },
  );
