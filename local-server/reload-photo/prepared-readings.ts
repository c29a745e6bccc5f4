/** What this server can say of a photo, by the SHA-256 of its file. */
export type PreparedReadings = Readonly<Record<string, object>>;

const COLUMNS = ['cbto', 'case_length', 'case_weight', 'finished_round_weight', 'coal', 'powder_charge'];

/** The sheet in `samples/reloading-form.jpg`, with a doubt, a slip and a smudge as a reader of handwriting has them. */
const SAMPLE_ROUNDS = `
  1 | 54.32 | 48.62 | 165.2 | 351.4  | 71.12 | 41.5
  2 | 54.34 | 48.60 | 165.0 | 351.7? | 71.15 | 41.5
  3 | 54.31 | 48.61 | 164.8 | 351.0  | 71.10 | 41.6?
  4 | 54.35 | 48.63 | ?     | 351.3  | 71.14 | 41.5
  5 | 54.33 | 48.60 | 165.1 | 351.2  | 71.13 | 41.5`;

function cellOf(written: string, column: number) {
  const rawText = written.replace('?', '');
  const warnings = rawText ? ['One digit is unclear.'] : ['Nothing could be read here.'];
  const isDoubtful = written.endsWith('?');
  return {
    columnId: COLUMNS[column],
    rawText: rawText || null,
    proposedValue: rawText || null,
    confidence: rawText ? (isDoubtful ? 0.58 : 0.96) : 0,
    warnings: isDoubtful ? warnings : [],
  };
}

function roundOf(line: string) {
  const [roundNumber, ...cells] = line.split('|').map((text) => text.trim());
  return { roundNumber, cells: cells.map(cellOf) };
}

export const PREPARED_READINGS: PreparedReadings = {
  '5c99fa9a16ef3852ab5f4b7bc5b93d91e3115e8e2f56f4f6729935ffb930d0b7': {
    observedTemplateHash: 'QNR1|0TJKS4J|1',
    handwrittenIdentifiers: { batchNumber: '7', sheetNumber: '1' },
    rows: SAMPLE_ROUNDS.trim().split('\n').map(roundOf),
    warnings: [],
    unresolvedText: 'Long range / 140 match',
  },
};
