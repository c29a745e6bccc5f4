/*
 * Recognises tables that the app has exported and turns them back into proposals for a run.
 * `ownTableIntake` picks the table by its header, wraps each line so that cells are read by column
 * name, and lets that table's `read` decide. The results table is compared with the run shot by
 * shot, so that nothing fired once is counted twice; the manual sheet is taken as a whole or not
 * at all. What isn't proposed comes back as reasons, which are put aside with the file.
 */
import { RADIANS_PER_MIL, RADIANS_PER_MOA } from '../../ballistics/angles';
import { listTypedIn, typedVelocities, velocityListProblem } from '../../chronograph/velocity-lists';
import { delimitedCells, delimiterOf, filledLines } from '../../shared/delimited-text';
import { grouped } from '../../shared/grouped';
import { readNumber, roundTo } from '../../shared/numbers';
import { MM_PER_INCH } from '../../shared/units';
import { counted } from '../../shared/words';
import type { ControlledIntake } from '../model/records/intake-types';
import type { ProposedRow } from './controlled-intake';
import { type Format, fileLine, proposalOf, type RangeFile } from './proposal';
import { putAside } from './put-aside';

// Tables that the app itself has written. Their columns are known by name, and so is whose shots they tell of.

type Row = (column: string) => string;

interface Read {
  proposedRows?: readonly ProposedRow[];
  /** Why nothing is proposed, or why a part isn't. */
  reasons?: readonly string[];
}

interface OwnTable {
  format: Format;
  /** No other table has all of these. */
  columns: readonly string[];
  read(file: RangeFile, rows: readonly Row[]): Read;
}

const OTHER_RUN =
  'TallowVane wrote this of another run. If its shots are in your record there, reject this row: they were fired once.';

/** The test point with the value that a row names: the same one may have had another charge in another revision. */
function pointOf({ run: { results } }: RangeFile, row: Row): string | undefined {
  // Unit and decimal are compared as text, so both must be written alike. A point without a
  // quantity only matches an empty cell.
  const alike = results.filter(({ testPointQuantity: quantity }) =>
    quantity
      ? quantity.unit === row('test_point_unit') && quantity.canonicalDecimal === row('test_point_decimal')
      : row('test_point_decimal') === '',
  );
  // The id counts only among points with the same value. If it isn't there, a single point with
  // that value is taken; two of them give none, and a point without a quantity is found by its id
  // alone.
  const own = alike.find(({ testPointId }) => testPointId === row('test_point_id'));
  const [only, ...others] = alike.filter(({ testPointQuantity }) => testPointQuantity !== null);
  return (own ?? (others.length === 0 ? only : undefined))?.testPointId;
}

const allHeld = (shots: number) =>
  `TallowVane wrote this table itself, and the run holds its ${counted(shots, 'shot')} already. Only shots are read from it: correct group sizes at their test points.`;
const neverChanged = (shots: number) =>
  `This table gives another velocity for ${counted(shots, 'shot')} of this run. What is saved never changes: take it back under SHOT DISPOSITIONS, and type the right velocity.`;
const NO_SHOTS = 'TallowVane wrote this table itself, and no velocity of a single shot is in it.';

/** RAW + CURATED CSV: a line for each shot of all runs, with much else that was worked out of them. */
const results: OwnTable = {
  format: { id: 'generic_csv', detectedFormat: 'TallowVane results table' },
  columns: ['record_kind', 'run_id', 'shot_id', 'test_point_id', 'velocity_raw_fps'],
  read(file, rows) {
    const { run } = file;
    const ofRun = rows.filter((row) => row('run_id') === run.id);
    const held = new Map(
      run.results.flatMap(({ shots }) => shots.map((shot) => [shot.id, shot.velocityFps])),
    );
    // Lines of this run go first, and those of other runs in the table are then ignored. Only if
    // it has none are all lines read, as shots of another run.
    const shots = (ofRun.length > 0 ? ofRun : rows).filter(
      (row) => row('record_kind') === 'shot_observation',
    );
    const missing = shots.filter((row) => !held.has(row('shot_id')) && row('velocity_raw_fps') !== '');
    // The same shot id with another velocity. These are only reported and never proposed, because
    // they would otherwise stand beside the shot already held.
    const corrected = shots.filter((row) => {
      const velocityFps = held.get(row('shot_id'));
      return velocityFps !== undefined && velocityFps !== readNumber(row('velocity_raw_fps'));
    });
    const notTaken = corrected.length > 0 ? [neverChanged(corrected.length)] : [];
    if (missing.length === 0) {
      const isHeld = shots.length > 0 && ofRun.length > 0;
      return { reasons: notTaken.length > 0 ? notTaken : [isHeld ? allHeld(shots.length) : NO_SHOTS] };
    }
    // One proposal for each result in the table. Its first line names the test point for all its
    // shots.
    const points = [...grouped(missing, (row) => row('result_id')).values()].map((ofPoint) => ({
      ofPoint,
      first: ofPoint[0]!,
      testPointId: pointOf(file, ofPoint[0]!),
    }));
    return {
      proposedRows: points.flatMap(({ ofPoint, first, testPointId }) => {
        // Shots excluded there are still proposed with the others; the warning only tells how many
        // they were.
        const leftOut = ofPoint.filter((row) => row('velocity_disposition') === 'exclude').length;
        const warnings = [
          ...(ofRun.length > 0 ? [] : [OTHER_RUN]),
          ...(leftOut > 0 ? [`${counted(leftOut, 'shot')} of these didn’t count there.`] : []),
        ];
        const velocitiesFps = ofPoint.map((row) => row('velocity_raw_fps')).join(' ');
        // Within the same run the size stays null, as `allHeld` tells the owner. From another run,
        // the first line's size stands for the whole result.
        const groupSizeMm = ofRun.length > 0 ? null : first('group_size_mm_latest');
        return testPointId ? { testPointId, velocitiesFps, groupSizeMm, confidence: 0.9, warnings } : [];
      }),
      reasons: [
        ...notTaken,
        ...points.flatMap(({ ofPoint, first, testPointId }) =>
          testPointId
            ? []
            : `This run has no test point like “${first('test_point_label')}”, where ${counted(ofPoint.length, 'shot')} stood.`,
        ),
      ],
    };
  },
};

/** The sheet of what was written by hand, as it was entered. */
const manualRecord: OwnTable = {
  format: { id: 'generic_csv', detectedFormat: 'TallowVane manual record' },
  columns: ['Run ID', 'Test point ID', 'Velocities as entered', 'Velocity unit', 'Group unit'],
  read({ run }, rows) {
    // One line of another run turns the whole sheet away, since its test point ids are used below
    // without being matched.
    if (rows.some((row) => row('Run ID') !== run.id)) return { reasons: [SHEET_OF_OTHER] };
    const proposedRows = rows.flatMap((row): ProposedRow[] => {
      const list = listTypedIn(row('Velocities as entered'), row('Velocity unit') === 'm/s' ? 'mps' : 'fps');
      const size = readNumber(row('Group size as entered'));
      // Fills only the field that the unit belongs to. 0.5 in gives 12.7 for millimetres and null
      // for MOA; a size already in the field's own unit isn't rounded.
      const sizeIn = (own: string, other: string, factor: number) =>
        size === null || ![own, other].includes(row('Group unit'))
          ? null
          : String(row('Group unit') === own ? size : roundTo(size * factor, 2));
      const notes = [row('User assessment'), row('Point notes')].filter(Boolean).join(' · ');
      if (list === '' && size === null && notes === '') return [];
      // A list with a problem doesn't drop the row: its size and notes are still proposed, and the
      // problem goes along as a warning.
      const problem = velocityListProblem(list);
      return [
        {
          testPointId: row('Test point ID'),
          velocitiesFps: typedVelocities(list).join(' '),
          groupSizeMm: sizeIn('mm', 'in', MM_PER_INCH),
          groupSizeMoa: sizeIn('MOA', 'mil', RADIANS_PER_MIL / RADIANS_PER_MOA),
          notes,
          confidence: 0.9,
          warnings: problem ? [problem] : [],
        },
      ];
    });
    return proposedRows.length > 0 ? { proposedRows } : { reasons: [EMPTY_SHEET] };
  },
};

/**
 * Declared after the table that uses them, which works because `read` runs only once the module
 * has loaded.
 */
const SHEET_OF_OTHER = 'TallowVane wrote this sheet itself, of another run. Open that one to bring it back.';
const EMPTY_SHEET = 'TallowVane wrote this sheet itself, and nothing was entered in it.';

/** The names of all columns stand there. */
const HEAD = 5000;

/** Null for a table that somebody else has written. */
export function ownTableIntake(file: RangeFile, text: string): ControlledIntake | null {
  // Only the start is split for the header, so a long file from elsewhere is turned down without
  // going through all its lines.
  const [first = ''] = filledLines(text.slice(0, HEAD));
  const delimiter = delimiterOf(first);
  const header = delimitedCells(first, delimiter);
  const table = [results, manualRecord].find(({ columns }) => columns.every((name) => header.includes(name)));
  if (!table) return null;
  const [, ...lines] = filledLines(text);
  const rows = lines.map((line): Row => {
    const cells = delimitedCells(line, delimiter);
    // A short line or an absent column gives an empty text, which is why the readers compare with
    // '' and not with undefined.
    return (column) => cells[header.indexOf(column)] ?? '';
  });
  const { proposedRows, reasons = [] } = table.read(file, rows);
  const aside = putAside(table.format.id, file.randomSource);
  for (const reason of reasons) aside.add(null, fileLine(file.source), reason);
  // All reasons are put aside above, but only the first one also becomes a warning of the whole
  // intake.
  const warnings = reasons.slice(0, 1);
  return proposalOf(file, 'controlled_form', table.format, {
    proposedRows,
    quarantine: aside.items(),
    warnings,
  });
}
