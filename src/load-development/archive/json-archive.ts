/*
 * Builds the JSON form of an archive, writes it as text, and reads such text back. The fingerprint
 * made on creation is computed again on reading and must agree before the records are normalized
 * and validated. Reading either returns a whole archive or throws a sentence that names the step
 * that failed.
 */
import { isRecord } from '../../shared/stored-values';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type Instant, isoTime } from '../model/values/creation';
import { canonicalDevelopmentJson, developmentFingerprint } from '../model/values/fingerprint';
import { validateDevelopmentArchiveSnapshot } from './archive-check';
import { MOST_SNAPSHOT_LENGTH } from './limits';
import { archivedWorkspace, normalizeDevelopmentArchiveSnapshot } from './workspace-records';

export const JSON_ARCHIVE_TOO_LARGE = 'Load-development archive exceeds the 25 MB controlled intake limit.';

/** The older form of an archive: the records alone, without their files. */
export interface PortableArchive {
  format: 'quenlark-load-development';
  version: 1;
  exportedAt: string;
  accountId: string;
  rifleProjectileProfileId: string;
  payload: LoadDevelopmentSnapshot;
  payloadSha256: string;
}

export function createDevelopmentPortableArchive(request: {
  snapshot: LoadDevelopmentSnapshot;
  accountId: string;
  rifleProjectileProfileId: string;
  exportedAt?: Instant;
}): PortableArchive {
  const { snapshot, accountId, rifleProjectileProfileId, exportedAt } = request;
  // The fingerprint below is taken of this reduced payload, not of the full snapshot, because the
  // payload is what a reader can compute it from again.
  const payload = archivedWorkspace(snapshot, accountId, rifleProjectileProfileId);
  return {
    format: 'quenlark-load-development',
    version: 1,
    exportedAt: isoTime(exportedAt),
    accountId,
    rifleProjectileProfileId,
    payload,
    payloadSha256: developmentFingerprint(payload),
  };
}

export const stringifyDevelopmentPortableArchive = (archive: PortableArchive): string =>
  canonicalDevelopmentJson(archive);

export function parseDevelopmentPortableArchive(text: string, accountId: string): PortableArchive {
  // This counts UTF-16 code units, where the limit on the file counts bytes. Exactly 25,000,000
  // still passes.
  if (text.length > MOST_SNAPSHOT_LENGTH) {
    throw new Error(JSON_ARCHIVE_TOO_LARGE);
  }
  let archive: unknown;
  try {
    archive = JSON.parse(text);
  } catch {
    throw new Error('Load-development archive is not valid JSON.');
  }
  if (!isRecord(archive)) throw new Error('Load-development archive is invalid.');
  const { format, version, payload, payloadSha256, rifleProjectileProfileId } = archive;
  if (format !== 'quenlark-load-development' || version !== 1 || !payload) {
    throw new Error('Load-development archive format is unsupported.');
  }
  // The account is compared before the fingerprint, so an archive of another account gets this
  // sentence even if it is damaged as well.
  if (archive.accountId !== accountId) {
    throw new Error('Load-development archives cannot cross account boundaries.');
  }
  // The payload must be fingerprinted as it was parsed. Normalizing it first could change its
  // content, and an intact archive would then fail here.
  if (developmentFingerprint(payload) !== payloadSha256) {
    throw new Error('Load-development archive integrity check failed.');
  }
  const snapshot = normalizeDevelopmentArchiveSnapshot(payload as LoadDevelopmentSnapshot);
  validateDevelopmentArchiveSnapshot(snapshot, accountId, String(rifleProjectileProfileId));
  // The normalized records replace the parsed ones, while `payloadSha256` is still that of the
  // payload as it was read. Don't expect the two to agree after this point.
  return { ...(archive as unknown as PortableArchive), payload: snapshot };
}
