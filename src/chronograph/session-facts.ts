import { weightsIn } from '../records/charges/numbers/weights-in-words';
import { weightsWritten } from '../records/rounds/charges-in-file';
import { delimitedCells, filledLines } from '../shared/delimited-text';
import { readNumber } from '../shared/numbers';
import { inGrains, temperatureText } from '../shared/units';
import type { InputFile } from './export-table';
import { notesOfRounds } from './shotview/shotview-rounds';
import type { GarminShotViewImport } from './shotview/shotview-types';

/** What a file says of its rounds beside their velocities. */
export interface SessionFacts {
  /** As the device writes it: "01-05-2026" may be the first of May. Empty when it says nothing. */
  firedOn: string;
  bulletWeightGrains: number | null;
  /** How warm it was when they were fired, where somebody has said so. */
  temperatureC?: number;
  /** What the owner has written of weights, in grains, in the file's name or notes: one may be the charge. */
  writtenGrains?: number[];
  /** What they have written of these very rounds: there, a number without its unit may be the charge, too. */
  notes?: readonly string[];
}

/** ", at 6 °C", where somebody has said how warm it was. */
export const warmthText = (
  { facts: { temperatureC } = {} }: { facts?: Pick<SessionFacts, 'temperatureC'> },
  units: Parameters<typeof temperatureText>[1],
): string => (temperatureC === undefined ? '' : `, at ${temperatureText(temperatureC, units)}`);

export function sessionFacts(files: readonly InputFile[], notes: readonly string[] = []): SessionFacts {
  const weight = stated(files, WEIGHT, (cell) => readNumber(cell) !== null);
  const unit = /\bg(?:rams?)?\b/i.test(weight?.name ?? '') ? 'g' : 'gr';
  return {
    firedOn: stated(files, DATE, (cell) => /\d/.test(cell))?.value ?? '',
    bulletWeightGrains: weight && inGrains(readNumber(weight.value)!, unit),
    writtenGrains: [
      ...new Set([...files.flatMap(writtenIn), ...notes.flatMap(weightsIn)].map(({ grains }) => grains)),
    ],
    ...(notes.length > 0 && { notes }),
  };
}

/** Tables are long, and hardly a line says anything of weights. */
const writtenIn = ({ fileName, text }: InputFile) =>
  [fileName, ...(text.match(/^.*\d[ \u00a0.-]?gr.*$/gim) ?? [])].flatMap(weightsIn);

/** The same of a saved session, whose owner may have given it another name since. */
export const factsByNow = (session: {
  facts?: SessionFacts;
  fileName?: string;
  garminShotViewImport?: GarminShotViewImport;
}): SessionFacts => ({
  ...{ firedOn: '', bulletWeightGrains: null },
  // Older releases kept them only beside their rounds.
  notes: session.garminShotViewImport && notesOfRounds(session.garminShotViewImport),
  ...session.facts,
  writtenGrains: weightsWritten(session),
});

const WEIGHT = /^(?:projectile|proj\.?|bullet) weight/i;
const DATE = /^date(?:\W*(?:and\W*)?time)?$/i;
/** The files of a round's way downrange are long, and say neither. */
const MAY_SAY = /weight|date/i;

/** Each chronograph tells it in another place: beside its name, or beneath it as a column. */
function stated(files: readonly InputFile[], name: RegExp, isValue: (cell: string) => boolean) {
  for (const { text } of files.filter((file) => MAY_SAY.test(file.text))) {
    const lines = filledLines(text);
    for (const delimiter of [';', ',', '\t']) {
      const cellsOf = (line = '') => delimitedCells(line, delimiter);
      for (const [i, line] of lines.entries()) {
        const cells = cellsOf(line);
        const column = cells.findIndex((cell) => name.test(cell));
        if (column < 0) continue;
        const value = [cells[column + 1], cellsOf(lines[i + 1])[column]].find(
          (cell) => cell && isValue(cell),
        );
        if (value) return { name: cells[column]!, value };
      }
    }
  }
  return null;
}
