// What an archive may hold. The writer keeps to what every reader takes.

export const MOST_FILE_BYTES = 25_000_000;
export const MOST_ARCHIVE_BYTES = 100_000_000;
export const MOST_UNPACKED_BYTES = 100_000_000;
/** UTF-16 code units. */
export const MOST_SNAPSHOT_LENGTH = 25_000_000;

export const SNAPSHOT_PATH = 'snapshot.json';
export const MANIFEST_PATH = 'manifest.json';
