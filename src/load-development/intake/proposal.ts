import { dayShot } from '../../records/names/session-words';
import { nowIso } from '../../shared/times';
import type { ControlledIntake, IntakeParser, QuarantineItem } from '../model/records/intake-types';
import type { FiringOrder } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { CreationOptions } from '../model/values/creation';
import { readRunTime } from '../run-editor/run-times';
import { createDevelopmentControlledIntake, type ProposedRow } from './controlled-intake';
import { putAside } from './put-aside';

/** What the owner picked. */
export interface DevelopmentSourceFile {
  uri: string;
  fileName: string;
  mimeType: string | null;
  byteLength: number;
  /** In lower-case hexadecimal digits. */
  sha256: string;
  bytes: Uint8Array;
}

/** A picked file and the run that it is for. */
export interface RangeFile extends CreationOptions {
  run: DevelopmentRun;
  /** In which order its test points were fired, where the plan says so. */
  firingOrder?: FiringOrder;
  /** The powder in the rounds of a test point, where a name means another one. */
  powderInstead?: (name: string, testPointId: string) => string | undefined;
  source: DevelopmentSourceFile;
}

export type Format = Pick<IntakeParser, 'id' | 'detectedFormat'>;

export interface Proposal {
  proposedRows?: readonly ProposedRow[];
  quarantine?: readonly QuarantineItem[];
  warnings?: readonly string[];
  /** As the file writes its day. */
  firedOn?: string;
  /** Whose rounds are known one by one. */
  measured?: ControlledIntake['measured'];
}

/** What a reader found, as the draft that the owner reviews. */
export const proposalOf = (
  { source: { uri, fileName, sha256 }, firingOrder: _, powderInstead: __, ...file }: RangeFile,
  source: ControlledIntake['source'],
  format: Format,
  { proposedRows = [], quarantine, warnings = [], firedOn = '', measured }: Proposal,
): ControlledIntake =>
  createDevelopmentControlledIntake({
    ...file,
    source,
    sourceUri: uri,
    sourceFileName: fileName,
    sourceSha256: sha256,
    proposedRows,
    quarantine,
    measured,
    parser: { ...format, version: '1', warnings },
    firedAt: readRunTime(dayShot({ facts: { firedOn }, createdAt: nowIso() })),
  });

/** A file of which nothing can be taken. */
export function wholeAside(
  file: RangeFile,
  source: ControlledIntake['source'],
  format: Format,
  { raw, reason, warning = reason }: { raw: string; reason: string; warning?: string },
): ControlledIntake {
  const aside = putAside(format.id, file.randomSource);
  aside.add(null, raw, reason);
  return proposalOf(file, source, format, { quarantine: aside.items(), warnings: [warning] });
}

/** Names a file that can't be shown as text. */
export const fileLine = ({ fileName, byteLength, sha256 }: DevelopmentSourceFile): string =>
  `${fileName} · ${byteLength} bytes · ${sha256 || 'SHA-256 unavailable'}`;
