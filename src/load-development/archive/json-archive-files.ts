/*
 * Writes an archive as a `.quenload.json` file, shares it, and turns a picked file back into a
 * checked archive. Sharing is built on the save function, so a shared archive is also a kept one.
 * The way in runs from the picker through a read with a size limit to the parser, which compares
 * the archive's account with the one given.
 */
import { readPickedText } from '../../core/picked-file';
import { createWaysOut, type KeptDocument, type WaysOutPorts } from '../../paper/ways-out';
import type { DocumentPicker } from '../../platform/document-picker';
import { safeFileName } from '../../shared/file-name';
import {
  JSON_ARCHIVE_TOO_LARGE,
  type PortableArchive,
  parseDevelopmentPortableArchive,
  stringifyDevelopmentPortableArchive,
} from './json-archive';
import { MOST_FILE_BYTES } from './limits';
import { newArchiveFolder } from './portable-archive';

const JSON_TYPE = 'application/json';
/**
 * The general binary type is let in too, as a file's source may not report it as JSON; the parser
 * decides what it really is.
 */
const PICKED_TYPES = [JSON_TYPE, 'text/json', 'application/octet-stream'];
const LIMIT = { bytes: MOST_FILE_BYTES, refusal: JSON_ARCHIVE_TOO_LARGE };

/** The older archives as files: kept, shared, and picked again. */
export function createJsonArchiveFiles({
  documentPicker,
  ...ports
}: WaysOutPorts & { documentPicker: DocumentPicker }) {
  const { files } = ports;
  const waysOut = createWaysOut(ports, 'archive');

  // The folder is made anew on each call, so saving twice under one name overwrites nothing.
  const saveDevelopmentPortableArchive = (
    archive: PortableArchive,
    baseName = `tallowvane-load-development-${archive.rifleProjectileProfileId}`,
  ): Promise<KeptDocument> =>
    waysOut.keepFile({
      fileName: `${safeFileName(baseName, 120, 'load-development')}.quenload.json`,
      folder: newArchiveFolder(files),
      mediaType: JSON_TYPE,
      bytes: new TextEncoder().encode(stringifyDevelopmentPortableArchive(archive)),
    });

  return {
    saveDevelopmentPortableArchive,

    shareDevelopmentPortableArchive: waysOut.outputOf(
      saveDevelopmentPortableArchive,
      'Share portable load-development archive',
    ).share,

    /** Null when the user picks none. */
    async pickDevelopmentPortableArchive(accountId: string): Promise<PortableArchive | null> {
      // A null from the picker becomes an empty list, which leaves `picked` undefined. Of several
      // files, the first alone is read.
      const [picked] = (await documentPicker.pick({ mediaTypes: PICKED_TYPES })) ?? [];
      if (!picked) return null;
      return parseDevelopmentPortableArchive(await readPickedText(files, picked.uri, LIMIT), accountId);
    },
  };
}
