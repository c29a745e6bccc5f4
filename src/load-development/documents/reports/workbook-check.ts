import { strFromU8 } from 'fflate';
import { openArchive } from '../../../shared/archive';
import { asPart, type ShownSteps } from '../../../shared/in-slices';
import { inTurns } from '../../../shared/in-turns';
import { systemTimers } from '../../../shared/timers';

const NEEDED = [
  '[Content_Types].xml',
  '_rels/.rels',
  'xl/workbook.xml',
  'xl/_rels/workbook.xml.rels',
  'xl/styles.xml',
];

/** Far above what a workbook of ours can hold. */
const LIMITS = { entries: 1000, unpackedBytes: 1e9 };

export const validateDevelopmentResultsXlsx = (bytes: Uint8Array): Promise<string[]> =>
  inTurns(checkedSheetNames(bytes), systemTimers);

/** Opens a finished workbook as a spreadsheet program would, and gives the names of its sheets. */
export function* checkedSheetNames(bytes: Uint8Array): ShownSteps<string[]> {
  if (bytes.length < 4 || bytes[0] !== 80 || bytes[1] !== 75) {
    throw new Error('Results XLSX is not an OOXML ZIP.');
  }
  const beginnings = yield* beginningsOf(bytes);
  for (const name of NEEDED) if (!beginnings.has(name)) throw new Error(`Results XLSX is missing ${name}.`);
  const sheetNames = Array.from(
    beginnings.get('xl/workbook.xml')!.matchAll(/<sheet name="([^"]+)"/g),
    ([, name]) => name!,
  );
  if (sheetNames.length === 0) throw new Error('Results XLSX has no worksheets.');
  for (let sheet = 1; sheet <= sheetNames.length; sheet += 1) {
    if (beginnings.get(`xl/worksheets/sheet${sheet}.xml`)?.includes('<sheetData>')) continue;
    throw new Error(`Results XLSX worksheet ${sheet} is missing or malformed.`);
  }
  return sheetNames;
}

/** Holds the whole list of sheets, and of a sheet all that stands before its rows. */
const BEGINNING_BYTES = 65_536;

/** Each part is unpacked whole, which proves its checksum, and let go of: a sheet can take as much room as a film. */
function* beginningsOf(workbook: Uint8Array): ShownSteps<Map<string, string>> {
  const beginnings = new Map<string, string>();
  try {
    const parts = openArchive(workbook, LIMITS);
    const whole = parts.reduce((sum, { byteLength }) => sum + byteLength, 0);
    let before = 0;
    for (const part of parts) {
      const after = before + part.byteLength;
      const bytes = yield* asPart(part.unpacking(), before / whole, after / whole);
      before = after;
      beginnings.set(part.name, strFromU8(bytes.subarray(0, BEGINNING_BYTES), true));
    }
    return beginnings;
  } catch {
    throw new Error('Results XLSX could not be reopened or failed CRC validation.');
  }
}
