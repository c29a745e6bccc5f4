import { hasColumns, readExportTable } from '../export-table';
import { readLabradarFile } from '../labradar/labradar-files';
import { SHOT_NUMBER, SPEED } from '../shotview/shotview-rounds';

/** What a session's own columns look like stands near its beginning. */
const HEAD = 20_000;

const isShotViewHeader = hasColumns(SHOT_NUMBER, SPEED, /^(?:clean|cold) bore$/i);

/** The chronograph that wrote a text, whatever the file is called; null where its columns don't tell. */
export function writtenBy(text: string): 'labradar' | 'garmin' | null {
  const head = text.slice(0, HEAD);
  if (readLabradarFile(head)) return 'labradar';
  return readExportTable(head, isShotViewHeader) && 'garmin';
}
