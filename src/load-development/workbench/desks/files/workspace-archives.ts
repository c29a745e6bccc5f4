import { dropPickedCopy, requireSize } from '../../../../core/picked-file';
import { createWaysOut, type WaysOutPorts } from '../../../../paper/ways-out';
import type { DocumentPicker } from '../../../../platform/document-picker';
import { placeWhole } from '../../../../platform/place-whole';
import type { Platform } from '../../../../platform/platform';
import { safeFileName } from '../../../../shared/file-name';
import { MOST_ARCHIVE_BYTES } from '../../../archive/limits';
import {
  bareSha256,
  newArchiveFolder,
  type PortableZipArchive,
  recordKeyOf,
} from '../../../archive/portable-archive';
import { parseDevelopmentPortableZipArchive } from '../../../archive/read-archive';
import {
  createDevelopmentPortableRestorePlan,
  type PortableRestorePlan,
} from '../../../archive/restore-plan';
import {
  developmentPortableBinaryReferences,
  type PortableBinaryReference,
} from '../../../archive/retained-files';
import { createDevelopmentPortableZipArchive } from '../../../archive/write-archive';
import type { RifleProjectileProfile } from '../../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../../model/values/fingerprint';
import type { PortableRestoreStaging } from '../../../store/restore/archive-restore';
import type { Places } from '../../place';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
import { retainedFile } from './retained-file';

const DEVELOPMENT_PORTABLE_ZIP_MIME = 'application/vnd.quenlark.load-development+zip';
const PICKED_TYPES = [DEVELOPMENT_PORTABLE_ZIP_MIME, 'application/zip', 'application/octet-stream'];
const LIMIT = {
  bytes: MOST_ARCHIVE_BYTES,
  refusal: 'Portable archive exceeds the 100 MB compressed limit.',
};
const RESTORED = 'quenlark-load-development-restores/';

/** An archive, and what bringing it in would do. Nothing is written before the owner confirms that. */
export interface ReviewedRestore {
  archive: PortableZipArchive;
  plan: PortableRestorePlan;
}

/** What was reviewed is no longer what would be done: the owner has to look again. */
export class OutdatedReviewError extends Error {}

interface ArchivePorts extends WaysOutPorts, Pick<Platform, 'sha256'> {
  workbench: Workbench;
  documentPicker: DocumentPicker;
  /** The server may never have heard of what comes. */
  bringRecords(bring: () => Promise<void>): Promise<void>;
}

/** One file that holds a workspace: made here, and brought in again on a phone of the same account. */
export function createWorkspaceArchives({ workbench, documentPicker, bringRecords, ...ports }: ArchivePorts) {
  const { files, sha256: digest } = ports;
  const waysOut = createWaysOut(ports, 'archive');

  /** A checked copy, where there is one: the record may name a place that only another phone has. */
  async function placeOf({ uri, recordType, recordId, declaredSha256 }: PortableBinaryReference) {
    const hash = bareSha256(declaredSha256 ?? '');
    return (hash && (await workbench.repository().findMediaLocation(recordType, recordId, hash))) || uri;
  }

  async function make({ profile, snapshot }: Places['plan'], without?: ReadonlySet<string>) {
    const { accountId, id, rifle, projectile } = profile;
    const { bytes, manifest } = await createDevelopmentPortableZipArchive({
      snapshot,
      accountId,
      rifleProjectileProfileId: id,
      readBytes: async (file) => files.readBytes(await placeOf(file)),
      digest,
      without,
    });
    const kept = await waysOut.keepFile({
      fileName: `${safeFileName(`tallowvane-${rifle.name}-${projectile.model}`)}.quenload.zip`,
      folder: newArchiveFolder(files),
      mediaType: DEVELOPMENT_PORTABLE_ZIP_MIME,
      bytes,
    });
    return { kept, manifest };
  }

  /** The phone's own files by the records that they belong to; empty where one is missing. */
  async function developmentCurrentBinarySha256ByRecordKey(
    snapshot: LoadDevelopmentSnapshot,
  ): Promise<Record<string, string>> {
    const found: Record<string, string> = {};
    for (const reference of developmentPortableBinaryReferences(snapshot)) {
      found[recordKeyOf(reference)] = await placeOf(reference)
        .then((uri) => files.readBytes(uri))
        .then(digest, () => '');
    }
    return found;
  }

  async function planned(archive: PortableZipArchive): Promise<PortableRestorePlan> {
    // What came from the server since may not have been read yet.
    await workbench.refresh();
    const { snapshot: currentSnapshot } = workbench.getState();
    const currentBinarySha256ByRecordKey = await developmentCurrentBinarySha256ByRecordKey(currentSnapshot);
    return createDevelopmentPortableRestorePlan({ archive, currentSnapshot, currentBinarySha256ByRecordKey });
  }

  async function readPicked(uri: string): Promise<Uint8Array> {
    try {
      await requireSize(files, uri, LIMIT);
      return await files.readBytes(uri);
    } finally {
      await dropPickedCopy({ files }, uri);
    }
  }

  /** Puts the archive's files beside the phone's own. Those that were written now can be taken back. */
  async function prepareDevelopmentPortableRestoreBinaries(
    { binaryFiles }: PortableZipArchive,
    { binaryWrites }: PortableRestorePlan,
  ): Promise<PortableRestoreStaging> {
    const folder = files.documents + RESTORED;
    const written: string[] = [];
    const rollback = async () => {
      for (const uri of written.reverse()) await files.delete(uri);
    };
    const uriByRecordKey: Record<string, string> = {};
    try {
      await files.makeFolder(folder);
      for (const entry of binaryWrites) {
        const { recordType, recordId, sha256, fileName, path, byteLength } = entry;
        const key = recordKeyOf(entry);
        const bytes = binaryFiles?.get(path);
        if (bytes?.length !== byteLength || (await digest(bytes)) !== sha256.toLowerCase()) {
          throw new Error(`Portable archive retained bytes for ${key} failed revalidation.`);
        }
        const name = [recordType, recordId, sha256.slice(0, 16), fileName]
          .map((part) => safeFileName(part))
          .join('-');
        const uri = folder + name;
        if (!(await files.info(uri)).exists) {
          await placeWhole(files, uri, (beside) => files.writeBytes(beside, bytes));
          written.push(uri);
        } else if ((await digest(await files.readBytes(uri))) !== sha256.toLowerCase()) {
          throw new Error(`Portable restore destination for ${key} already contains different bytes.`);
        }
        uriByRecordKey[key] = uri;
      }
      return { uriByRecordKey, rollback };
    } catch (error) {
      await rollback();
      throw error;
    }
  }

  return {
    /** Goes without the files of the records that are named. What couldn't be shared isn't recorded. */
    async share(place: Places['plan'], without?: ReadonlySet<string>): Promise<void> {
      const { kept, manifest } = await make(place, without);
      await waysOut.share(kept, 'Share complete portable load-development ZIP');
      const document = {
        ...(await retainedFile(ports, kept)),
        revision: place.revision,
        run: place.run,
        kind: 'portable_archive' as const,
        metadata: { archiveVersion: manifest.version, binaryEntryCount: manifest.entries.length },
        manifest: { ...manifest },
      };
      await requireDone(workbench, workbench.do.recordArtifact(document));
    },

    /** What an archive that the owner picks would bring; null when they pick none. An open workspace takes only its own. */
    async review(profile: RifleProjectileProfile | null): Promise<ReviewedRestore | null> {
      const [picked] = (await documentPicker.pick({ mediaTypes: PICKED_TYPES })) ?? [];
      if (!picked) return null;
      const bytes = await readPicked(picked.uri);
      const archive = await parseDevelopmentPortableZipArchive(bytes, workbench.ownerUserId, digest);
      const plan = await planned(archive);
      if (profile && archive.manifest.rifleProjectileProfileId !== profile.id) {
        throw new Error(
          'Open the exact rifle/projectile workspace named by this archive before restoring it.',
        );
      }
      return { archive, plan };
    },

    /** Brings in exactly what was reviewed, all of it or nothing. */
    async restore({ archive, plan }: ReviewedRestore): Promise<void> {
      if (canonicalDevelopmentJson(await planned(archive)) !== canonicalDevelopmentJson(plan)) {
        throw new OutdatedReviewError(
          'Local records or retained files changed after archive review. Validate the archive again.',
        );
      }
      await bringRecords(() =>
        requireDone(
          workbench,
          workbench.restoreArchive(archive, plan, prepareDevelopmentPortableRestoreBinaries),
        ),
      );
    },
  };
}
