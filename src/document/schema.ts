import { numberOr, type Stored } from '../shared/stored-values';

/** Grows when a release keeps something in the document that the one before would drop. 6 belongs to build 40. */
export const SCHEMA_VERSION = 6;

/**
 * The version that the row of a long document names, whose lists lie in other rows. Releases that don't know of those refuse
 * it as a newer one's, and so write nothing over it. Among phones and servers the document has its own version.
 */
export const IN_ROWS_VERSION = 1000;

/** A document that only a newer release understands. */
export class NewerDocument extends Error {
  override message = 'A newer release of TallowVane has written this record. Update the app to open it.';
}

/** Repairing such a document would drop all that this release doesn't know. */
export function refuseNewerDocument({ schemaVersion }: Stored): void {
  if (numberOr(schemaVersion, 0) > SCHEMA_VERSION) throw new NewerDocument();
}
