/*
 * Sends small tables, sample files and binary beginnings through the file intake and checks which
 * velocities land at which frozen test point, what is put aside with which reason, and what the
 * owner is warned of. Cases build their draft with `read`, which wraps text or bytes as a picked
 * file for one of the shared runs, and short helpers then boil the draft down to strings that are
 * easy to compare. The runs are module constants used by many cases, so a case that needs other
 * labels spreads a copy. Some cases carry the draft further, into the form fields, the review and
 * the run itself.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { archiveOf, packFile } from '../../shared/write-archive';
import type { FiringOrder } from '../model/records/plan-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { shownShotTime } from '../run-editor/run-times';
import { applyReviewedDevelopmentIntake } from './apply';
import { intakeFields } from './fields';
import { createBuiltInDevelopmentIntakeProposal } from './range-file';
import { reviewDevelopmentIntakeRow } from './review';

const runOf = (...values: string[]) => createRun(createReadyPlan([ladder(values)]));
/**
 * Expectations rely on test points being numbered in the order of these values: 41 is point-1,
 * 41.5 is point-2 and 42 is point-3.
 */
const charges = runOf('41', '41.5', '42');
/**
 * With one test point, rows have only one place to go, so cases about units, days and velocities
 * need no column that names the point.
 */
const single = runOf('41.5');
/**
 * The spread leaves `charges` as it is. The letters are picked by index, so a fourth result would
 * be labelled “Bullet undefined”.
 */
const bullets = {
  ...charges,
  results: charges.results.map((result, i) => ({ ...result, testPointLabel: `Bullet ${'ABC'[i]}` })),
};
/** Seating depths of 2, 4 and 6 thousandths of an inch. */
const jumps = createRun(
  createReadyPlan([
    ladder(['2', '4', '6'], { kind: 'seating_depth', variable: 'custom', customVariable: 'Jump' }),
  ]),
);

const encode = (text: string) => new TextEncoder().encode(text);

/**
 * What a case may change about the picked file. The firing order belongs to the run's plan and is
 * handed over beside the source, not in it.
 */
interface Picked {
  fileName?: string;
  mimeType?: string | null;
  firingOrder?: FiringOrder;
}

/**
 * By default the name ends in .csv and there is no MIME type, so it is the content that decides
 * between table, companion document, archive and picture.
 */
function read(
  content: string | Uint8Array,
  run = charges,
  { fileName = 'session.csv', mimeType = null, firingOrder }: Picked = {},
) {
  const bytes = typeof content === 'string' ? encode(content) : content;
  // `byteLength` agrees with the bytes because the size limit looks at both. The short hash is
  // there to be found again in the line that names a picture.
  const source = {
    uri: 'file:///picked',
    fileName,
    mimeType,
    byteLength: bytes.length,
    sha256: 'ab12',
    bytes,
  };
  return createBuiltInDevelopmentIntakeProposal({ run, source, firingOrder });
}

/** Each proposed row as "its point: its velocities". */
const proposed = ({ rows }: ReturnType<typeof read>) =>
  rows.map(({ testPointId, proposed: { velocitiesFps } }) => `${testPointId}: ${velocitiesFps.join(' ')}`);

/**
 * “all” stands for an item without a row number: a file put aside whole, or the last item that
 * sums up the rows beyond the limit.
 */
const reasons = ({ quarantine }: ReturnType<typeof read>) =>
  quarantine.map(({ sourceRowNumber, reason }) => `${sourceRowNumber ?? 'all'}: ${reason}`);

const warnings = ({ rows }: ReturnType<typeof read>) => rows.flatMap((row) => row.warnings);

const sample = (name: string) => new Uint8Array(readFileSync(join(__dirname, '../../../samples', name)));

// The three cells belong to two shots at 41 gr and one at 41.5 gr; 42 gr has none. Shots of one
// point must agree or leave the cell blank: blank and 0.75 in give 19.05 mm, while 19 and 20 give
// no size but a warning that quotes the cells of that point, also the 21 of the next one being
// kept apart.
test.each([
  ['Group (mm)', ['19,5', '19,5', '21'], ['19.5 mm', '21 mm', '']],
  ['Group size (in)', ['', '0.75', '1'], ['19.05 mm', '25.4 mm', '']],
  ['Group MOA', ['0.6', '0.6', ''], ['0.6 MOA', '', '']],
  [
    'Group (mm)',
    ['19', '20', '21'],
    ['“Group (mm)” says 19, 20 of these shots: enter their group size yourself.', '21 mm', ''],
  ],
])('group sizes in a column %j go to their test points: %j', (header, [first, second, third], sizes) => {
  // Semicolons separate the cells so that a decimal comma such as 19,5 needs no quotes.
  const { rows } = read(
    `Charge (gr);Velocity (fps);${header}\n41;2541;${first}\n41;2546;${second}\n41.5;2565;${third}\n42;2590;`,
  );
  // Reduces a row to one string: millimetres first, then MOA, then a warning that quotes the
  // header. An empty string therefore means that there is neither a size nor a word about the
  // column.
  const told = rows.map(({ proposed: { groupSizeMm, groupSizeMoa }, warnings }) => {
    if (groupSizeMm !== null) return `${groupSizeMm} mm`;
    return groupSizeMoa === null
      ? (warnings.find((warning) => warning.includes(header)) ?? '')
      : `${groupSizeMoa} MOA`;
  });
  expect(told).toEqual(sizes);
});

describe('the files of chronographs', () => {
  test.each([
    ['shotview-session.csv', 8, 2730.643, 'garmin_csv'],
    ['labradar-report.csv', 10, 2705, 'labradar_legacy_csv'],
    ['labradar-series.zip', 10, 2705, 'labradar_legacy_csv'],
  ])('%s gives its shots under any name, and nothing else', (name, count, first, parser) => {
    // The misleading name and type are on purpose: the reader has to be found by content. The ZIP
    // gets through as well, because its first bytes are compared before the type and the name are
    // looked at.
    const intake = read(sample(name), single, { fileName: 'session.txt', mimeType: 'text/plain' });
    expect(intake).toMatchObject({
      source: 'chronograph_file',
      proposalStatus: 'proposed',
      parser: { id: parser },
    });
    const [row, ...others] = intake.rows;
    expect(others).toEqual([]);
    expect(row?.proposed.velocitiesFps).toHaveLength(count);
    expect(row?.proposed.velocitiesFps[0]).toBe(first);
  });

  test.each(['#,Speed (FPS),Clean Bore', 'Shot,Velocity (fps),Name'])(
    'say how somebody has called their rounds: %s',
    (header) => {
      // The title line above the header and the name of the file both reach the notes, name first.
      // In the name the ending is dropped and the underscore between digits becomes a point:
      // “ladder 42_6.csv” turns into “ladder 42.6”.
      const text = ['"RB150 42.6gr, 140.0gr",,', header, '1,2700,', '2,2710,'].join('\n');
      const { rows } = read(text, single, { fileName: 'ladder 42_6.csv' });
      expect(rows[0]?.proposed.notes).toMatch(/ladder 42\.6 · RB150 42\.6gr, 140\.0gr$/);
    },
  );

  test('are taken without a reading that no bullet can have', () => {
    // One impossible reading costs only itself: 2700 and 2710 stay in the row, and 5218.7 is told
    // in its first warning so that the owner can look it up.
    const misread = read('#,Speed (FPS),Clean Bore\n1,2700,\n2,5218.7,\n3,2710,', single);
    expect(proposed(misread)).toEqual(['point-1: 2700 2710']);
    expect(warnings(misread)[0]).toContain('5218.7 fps can’t be a muzzle velocity');
  });

  test('are put aside where nobody knows to which test point they belong', () => {
    // The same sample is accepted for a run with one test point. Here there are three and the
    // session names none, so no row is proposed and the whole draft counts as quarantined.
    const intake = read(sample('shotview-session.csv'));
    expect(intake).toMatchObject({ proposalStatus: 'quarantined', rows: [] });
    expect(reasons(intake)[0]).toContain('but this run has 3 frozen test points. TallowVane will not guess');
  });

  test('are put aside whole when their reader refuses them', () => {
    expect(reasons(read('Shot ID,Speed\n1,2700', single))).toEqual([
      'all: UNSUPPORTED LABRADAR FORMAT — LABRADAR LX IS NOT YET SUPPORTED',
    ]);
    // Here the raw text of the item carries the reader's own explanation instead of a row of the
    // file.
    const unitless = read('#,Speed\n1,2700', single, { fileName: 'garmin.csv' });
    expect(unitless.quarantine[0]?.raw).toBe(
      'unknown_unit: its speed column names neither feet nor metres per second.',
    );
  });

  test('are no list of one’s own, whatever its columns are called', () => {
    // Taken for a chronograph's session, this table would be put aside whole, since the run has
    // three test points. Read as a list, its charges 41,5 and 42 lead to point-2 and point-3.
    const list = read('Tir;Charge (gr);V0 (m/s)\n1;41,5;850,2\n2;42;852,1', charges);
    expect(list.rows.map(({ testPointId }) => testPointId)).toEqual(['point-2', 'point-3']);
  });

  // Two tables are refused because either could be the one that is meant; packed alone, b.csv is
  // read and its 41 gr leads to point-1. The last text only begins like an archive, which is
  // enough to send it to the archive reader despite its .csv name.
  test('an archive without one table that can be read is put aside', () => {
    const tables = ['a.csv', 'b.csv'].map((name) => packFile(name, 'Load,Velocity\n41,2700'));
    const packed = (files: typeof tables) => archiveOf(files, '2026-08-21T12:00:00.000Z');
    expect(reasons(read(packed(tables)))[0]).toContain('several tables');
    expect(proposed(read(packed(tables.slice(1))))).toEqual(['point-1: 2700']);
    expect(reasons(read('PK\x03\x04 and no archive'))[0]).toContain('not a ZIP archive');
  });
});

describe('to which test point a row belongs', () => {
  // The confidence tells how a point was found: 0.98 by a value or label, 0.55 by order or number
  // alone, 0.8 because there is no other point. Grams are matched with room for rounding: 2.69 g
  // is about 41.51 gr and means 41.5. For the depths 2, 4 and 6, loads called 1, 2, 3 are counted,
  // since 1 and 3 are no depths, whereas 6, 2, 4 are taken as values.
  test.each([
    ['a charge', charges, 'Charge', ['41.5', '41', '42'], ['point-2', 'point-1', 'point-3'], 0.98],
    [
      'a charge whose unit stands in the header',
      charges,
      'Charge (gr)',
      ['41.5', '42'],
      ['point-2', 'point-3'],
      0.98,
    ],
    ['a charge with its unit and a decimal comma', charges, 'Charge;x', ['"41,5 gr"'], ['point-2'], 0.98],
    [
      'a charge in the owner’s language',
      charges,
      'Ladung (gr)',
      ['41.5', '42'],
      ['point-2', 'point-3'],
      0.98,
    ],
    [
      'a charge in grams',
      charges,
      'charge_g',
      ['2.66', '2.69', '2.72'],
      ['point-1', 'point-2', 'point-3'],
      0.98,
    ],
    ['a charge in grams without their unit', charges, 'Lading', ['2.69'], ['point-2'], 0.98],
    ['a label', charges, 'Series', ['42 gr'], ['point-3'], 0.98],
    [
      'a label that could be a bullet’s line below the list',
      bullets,
      'Load',
      ['Bullet B'],
      ['point-2'],
      0.98,
    ],
    [
      'sessions by their order',
      charges,
      'String',
      ['Session 1', 'Session 2', 'Session 3'],
      ['point-1', 'point-2', 'point-3'],
      0.55,
    ],
    ['series by their order', charges, 'Series', ['C', 'A', 'B'], ['point-1', 'point-2', 'point-3'], 0.55],
    [
      'numbered series never by a value',
      jumps,
      'Series',
      ['1', '2', '3'],
      ['point-1', 'point-2', 'point-3'],
      0.55,
    ],
    [
      'series from the newest on',
      charges,
      'Series',
      ['3', '2', '1'],
      ['point-3', 'point-2', 'point-1'],
      0.55,
    ],
    [
      'sessions from the newest on',
      charges,
      'String',
      ['Session 12', 'Session 11', 'Session 9'],
      ['point-3', 'point-2', 'point-1'],
      0.55,
    ],
    [
      'points as the form counts them',
      charges,
      'Point',
      ['2', '1', '3'],
      ['point-2', 'point-1', 'point-3'],
      0.55,
    ],
    [
      'points of a ladder that was not shot to its end',
      charges,
      'Point',
      ['3', '1'],
      ['point-3', 'point-1'],
      0.55,
    ],
    ['numbered loads neither', jumps, 'Load', ['1', '2', '3'], ['point-1', 'point-2', 'point-3'], 0.55],
    ['values as such', jumps, 'Load', ['6', '2', '4'], ['point-3', 'point-1', 'point-2'], 0.98],
    ['the only point there is', single, 'Series', ['A', 'B'], ['point-1'], 0.8],
  ])('tells %s', (_, run, header, cells, points, confidence) => {
    const delimiter = header.includes(';') ? ';' : ',';
    // Columns after the first are filled with their own header, then comes a velocity that differs
    // from line to line. “Charge;x” thus gives the line "41,5 gr";x;2700.
    const lines = cells.map((cell, i) => [cell, ...header.split(';').slice(1), 2700 + i].join(delimiter));
    const { rows, quarantine } = read([`${header}${delimiter}Velocity (fps)`, ...lines].join('\n'), run);
    // Rows keep the order in which their points first appear in the file, so the expected lists
    // are not sorted. Series A and B both go to the only point and become one row.
    expect(rows.map(({ testPointId }) => testPointId)).toEqual(points);
    expect(new Set(rows.map((row) => row.confidence))).toEqual(new Set([confidence]));
    expect(quarantine).toEqual([]);
  });

  test('a column that names the points counts before one with their charge', () => {
    // The depths of this run are 2, 4 and 6, so 2,71 g fits none of them. The named point decides,
    // and the charge survives as a note with the unit from its header.
    const { rows } = read('Ladung g;Punkt;V0 m/s;Gruppe mm\n2,71;Punkt 2;851;14', jumps);
    expect(rows).toMatchObject([{ testPointId: 'point-2', proposed: { notes: '2,71 g', groupSizeMm: 14 } }]);
  });

  test('whoever verifies where shots belong reads what the file calls them', () => {
    // Falling numbers mean that the newest series stands first, so 7 is the last point. As the
    // match rests on order alone, the file's own name for the shots has to be the first warning.
    const { rows } = read('Series,Velocity (fps)\n7,2720\n6,2710\n5,2700', charges);
    expect(rows.map(({ testPointId, warnings }) => [testPointId, warnings[0]])).toEqual([
      ['point-3', 'In the file, these shots are “Series 7”.'],
      ['point-2', 'In the file, these shots are “Series 6”.'],
      ['point-1', 'In the file, these shots are “Series 5”.'],
    ]);
  });

  test('of a ladder that was fired downwards, the first series is the heaviest charge', () => {
    // Fired downwards, the earliest series has 42 gr, which is point-3. The lowest number counts
    // as the earliest wherever it stands: 21 leads to point-3 in both of the first two lists.
    const pointsOf = (...series: string[]) => {
      const text = ['Series,Velocity (fps)', ...series.map((each) => `${each},2700`)].join('\n');
      return read(text, charges, { firingOrder: 'descending' }).rows.map(({ testPointId }) => testPointId);
    };
    expect(pointsOf('21', '22', '23')).toEqual(['point-3', 'point-2', 'point-1']);
    expect(pointsOf('23', '22', '21')).toEqual(['point-1', 'point-2', 'point-3']);
    // These are the plan's own numbers.
    expect(pointsOf('3', '2', '1')).toEqual(['point-3', 'point-2', 'point-1']);
  });

  // The count is that of rows put aside, not of rows in the file. An unplanned 41.7 leaves its
  // neighbour 41 in place, but four series for three points spoil the order for all four. The
  // advice to add a charge column is given only where the run varies charges, hence the shorter
  // ending for the seating depths.
  test.each([
    [
      'more series than points',
      charges,
      'Series',
      ['A', 'B', 'C', 'D'],
      4,
      'What stands under “Series” is none of',
    ],
    [
      'a charge that was not planned',
      charges,
      'Charge',
      ['41', '41.7'],
      1,
      'under “Charge” is none of this run’s.',
    ],
    ['the charges of other points', single, 'Charge', ['41', '41.5', '42'], 2, 'under “Charge” is none of'],
    ['no name at all', charges, 'Series', ['', ''], 2, 'Nothing stands under “Series” in this row.'],
    [
      'a mere list',
      charges,
      'Shot',
      ['1', '2'],
      2,
      'add one called “Point”, with the number of the test point in each row, or “Charge (gr)”.',
    ],
    ['a mere list of another test', jumps, 'Shot', ['1', '2'], 2, 'number of the test point in each row.'],
  ])('puts %s aside, and says what is missing', (_, run, header, cells, count, missing) => {
    const intake = read([`${header},Velocity (fps)`, ...cells.map((cell) => `${cell},2700`)].join('\n'), run);
    expect(reasons(intake)).toHaveLength(count);
    for (const reason of reasons(intake)) {
      // Cuts off the row number, the colon and the blank. Three characters suffice because the
      // header is row 1 and no case has more than four rows below it.
      expect(reason.slice(3)).toMatch(/^Chronograph row cannot be mapped uniquely to a frozen test point\. /);
      expect(reason).toContain(missing);
    }
  });
});

describe('the unit of a velocity', () => {
  // Without a unit, the numbers of a column are judged together: 200 alone is read as metres per
  // second and becomes 656.168, while 650 beside 2700 stays in feet. A comma before three digits
  // can mean either thing: 850,250 m/s is 850.25, and “1,200” m/s is 1200.
  test.each([
    ['Speed (m/s)', ['300', '850'], '984.252 2788.714', ''],
    ['Velocity (fps)', ['698', '2702'], '698 2702', ''],
    ['Custom speed', ['2700'], '2700', ''],
    ['Velocity', ['850 m/s', '2800 fps'], '2788.714 2800', ''],
    ['Velocity', ['698', '702'], '2290.026 2303.15', 'provisionally treated as m/s'],
    ['Velocity', ['200'], '656.168', 'provisionally treated as m/s'],
    ['Velocity', ['700'], '700', 'taken as fps'],
    ['Velocity', ['650', '2700'], '650 2700', 'taken as fps'],
    ['Velocity', ['2700', '1400'], '2700 1400', ''],
    ['Velocity (m/s)', ['850,250', '"1,200"'], '2789.534 3937.008', ''],
    ['Velocity (fps)', ['2,800', '850.500'], '2800 850.5', ''],
  ])('under "%s" makes %j %s fps', (header, cells, velocities, warning) => {
    const lines = cells.map((cell) => `${cell};1`);
    const intake = read([`${header};Lane`, ...lines].join('\n'), single);
    expect(proposed(intake)).toEqual([`point-1: ${velocities}`]);
    const told = warnings(intake).filter((text) => /unit/.test(text));
    // The count is what proves silence, since any text contains an empty string. The pair 698 and
    // 702 is the one case with two warnings that speak of a unit.
    expect(told).toHaveLength(warning ? 1 + Number(cells.join() === '698,702') : 0);
    expect(told.join()).toContain(warning);
  });
});

// The offer is the same number read as metres per second: 832 becomes 2729.659 fps. A header that
// says fps raises the bar, so 900 is no longer questioned there, and a 2700 in the same row rules
// metres out.
test.each([
  ['Velocity', '832 831', '2729.659, 2726.378'],
  ['Velocity', '900', '2952.756'],
  ['Velocity (fps)', '832', '2729.659'],
  ['Velocity (fps)', '900', undefined],
  ['Velocity', '900 2700', undefined],
])('under "%s" the owner of %s is asked about metres', (header, cells, instead) => {
  const [row] = read(
    [`${header};Lane`, ...cells.split(' ').map((cell) => `${cell};1`)].join('\n'),
    single,
  ).rows;
  const velocities = intakeFields(row!, 1).find(({ label }) => label === 'Velocities fps')!;
  // The second argument is left undefined, so the doubt has to come from the velocities alone.
  expect(velocities.doubt?.(row!.proposed.velocitiesFps, undefined as never)?.instead).toBe(instead);
});

test('who chose metres per second reads and types the rows in them', () => {
  // The intake keeps feet per second whatever the field shows: 2713 fps is displayed as 826.92
  // m/s, and a typed 831 is stored as 2726.378. Loading the field again must give back the figures
  // that were typed, not a rounding of the stored ones.
  const intake = read('Velocity (fps);Lane\n2713;1', single);
  const velocities = intakeFields(intake.rows[0]!, 1, 'mps').find(({ label }) => label === 'Velocities m/s')!;
  expect(velocities.load(intake)).toBe('826.92');
  const corrected = velocities.enter(intake, '826.9 831');
  expect(corrected.rows[0]!.proposed.velocitiesFps).toEqual([2712.927, 2726.378]);
  expect(velocities.load(corrected)).toBe('826.9, 831');
  // Taken for feet per second at first, 832 is 832 in the field again.
  const unnamed = read('Velocity;Lane\n832;1', single).rows[0]!;
  const doubted = intakeFields(unnamed, 1, 'mps').find(({ key }) => key.endsWith('velocitiesFps'))!;
  expect(doubted.doubt?.(unnamed.proposed.velocitiesFps, undefined as never)?.instead).toBe('832');
  // What its owner types there is in metres per second already.
  const slow = doubted.doubt?.(doubted.read('250 251'), undefined as never);
  expect([slow?.message, slow?.instead]).toEqual([expect.stringMatching(/^\S+ fps is slower/), undefined]);
});

test('columns beside the velocities name their unit, and the shots that don’t count', () => {
  // The header row is row 1, so the ignored third shot is row 4. An empty cell and “no” both let a
  // shot count, and 810.8 m/s becomes 2660.105 fps without any warning, as the unit is named
  // beside it.
  const lines = [
    'Charge,Shot,Speed,Units,Ignore',
    '41,1,810.8,m/s,',
    '41,2,811.4,m/s,no',
    '41,3,790,m/s,Yes',
  ];
  const intake = read(lines.join('\n'));
  expect(proposed(intake)).toEqual(['point-1: 2660.105 2662.073']);
  expect(warnings(intake)).toEqual([]);
  expect(reasons(intake)).toEqual([expect.stringMatching(/^4: The file says that this shot doesn’t count/)]);
});

// A run has one time, so a table with shots of two days gives it none, and the day is shown as an
// empty string.
test.each([
  ['shotview-session.csv', sample('shotview-session.csv'), '2026-05-01'],
  ['a table of one day', 'Velocity (fps),Date\n2700,2026-12-30 10:15\n2710,2026-12-30 10:16', '2026-12-30'],
  ['a table of two days', 'Velocity (fps),Date\n2700,2026-12-29\n2710,2026-12-30', ''],
  ['a table without days', '#,Velocity (fps)\n1,2700\n2,2710', ''],
])('the run knows the day of %s', (_, content, day) => {
  const intake = read(content, single);
  // Rows enter the run only once accepted. Each review returns a new intake, so the result of one
  // is passed on to the next; reviewing the first draft again and again would keep just the last
  // verdict.
  const approved = intake.rows.reduce(
    (each, { id }) => reviewDevelopmentIntakeRow(each, id, 'approved'),
    intake,
  );
  expect(shownShotTime(applyReviewedDevelopmentIntake(single, approved))).toBe(day);
});

test('a velocity that is none never becomes a shot', () => {
  // The cells stand in rows 2 to 8. Rows 2 to 5 hold no positive number that can be read, among
  // them 2.800,5 with its two different marks. Rows 6 and 7 are numbers, but 140 and 850250 are no
  // speeds of a bullet, which is why they get another reason.
  const cells = ['', '0', '-2700', '2.800,5', '140', '850250', '2700'];
  const intake = read(['Velocity (fps);Lane', ...cells.map((cell) => `${cell};1`)].join('\n'), single);
  expect(proposed(intake)).toEqual(['point-1: 2700']);
  expect(reasons(intake)).toEqual([
    ...[2, 3, 4, 5].map((row) => `${row}: Velocity is missing or not a positive number.`),
    ...[6, 7].map((row) => `${row}: This can’t be a muzzle velocity.`),
  ]);
});

// The figures are chosen to pass as shots: an average of 2705, a projectile weight of 1400 or a
// deviation of 3005 would all be plausible velocities. Only the words beside them give them away.
test.each([
  ['Shot,Velocity (fps)', ['1,2700', '2,2710', '-,', 'AVG,2705', 'ES,10']],
  ['Load,Velocity (fps)', ['41.5,2700', '41.5,2710', 'Average speed,2705', 'Projectile weight (gr),1400']],
  ['Velocity (fps),Lane', ['2700,1', '2710,1', 'Mean: 2705,', 'Std Dev 3005,']],
])('the lines below a list that sum it up are no shots: %s', (header, lines) => {
  const intake = read([header, ...lines].join('\n'), single);
  expect(proposed(intake)).toEqual(['point-1: 2700 2710']);
  // The first two lines are the shots. The lines that sum them up are kept in quarantine rather
  // than dropped without a word.
  expect(intake.quarantine).toHaveLength(lines.length - 2);
});

test('rows of one point become one, with their notes and the line breaks in them', () => {
  // The quoted note runs over two lines of text but is one cell, so the table can't simply be
  // split at line breaks. The notes of both shots are joined in the order of the file.
  const intake = read('Charge,Velocity (fps),Notes\n41,2700,"Pulled\nleft"\n41,2710,wind');
  expect(intake.rows[0]?.proposed).toMatchObject({
    velocitiesFps: [2700, 2710],
    notes: 'Pulled\nleft · wind',
  });
});

// Each case gives the cell, the expected note, the expected doubts and, where it isn't “Charge
// (gr)”, the header. The point is already named, so a charge can only confirm or contradict it:
// 41,0 equals the planned 41, while 2.79 g is about 43.06 gr and raises a doubt. A bullet weight
// or a cartridge length is noted but never compared with the charge.
test.each([
  ['41,0', '41,0 gr', []],
  ['43.0', '43.0 gr', ['In the file, these rounds have 43.0 gr, and this test point has 41 gr.']],
  ['2.79', '2.79 g', ['In the file, these rounds have 2.79 g, and this test point has 41 gr.'], 'Charge (g)'],
  [
    '43 gr H4350',
    '43 gr H4350',
    ['In the file, these rounds have 43 gr H4350, and this test point has 41 gr.'],
    'Load data',
  ],
  ['H4350', 'H4350', [], 'Powder'],
  ...['45.2 Varget', 'Varget 45.2'].map((cell): [string, string, string[], string] => [
    cell,
    cell,
    [`In the file, these rounds have ${cell}, and this test point has 41 gr.`],
    'Powder',
  ]),
  ['43', '43 gr', ['In the file, these rounds have 43 gr, and this test point has 41 gr.'], 'Kruit'],
  ['77', 'Bullet (gr): 77', [], 'Bullet (gr)'],
  ['71.1', 'Load COAL (mm): 71.1', [], 'Load COAL (mm)'],
])(
  'a charge beside the name of a test point stays with its shots: %s',
  (charge, notes, doubts, header = 'Charge (gr)') => {
    const lines = [1, 2].map((shot) => `Point 1;${shot};27${shot}0;${charge}`);
    // The points get labels that the first column repeats, so they are matched by label with 0.98.
    // A contradicting charge then lowers this to 0.6 without moving the shots.
    const points = charges.results.map((result, i) => ({ ...result, testPointLabel: `Point ${i + 1}` }));
    const table = [`Test point;Shot;Velocity (fps);${header}`, ...lines].join('\n');
    const intake = read(table, { ...charges, results: points });
    expect(intake.rows).toMatchObject([
      { testPointId: 'point-1', proposed: { velocitiesFps: [2710, 2720], notes } },
    ]);
    expect(warnings(intake).filter((text) => text.includes('rounds have'))).toEqual(doubts);
    expect(intake.rows[0]!.confidence).toBe(doubts.length > 0 ? 0.6 : 0.98);
  },
);

// The header isn't one known for charges, so the numbers themselves have to speak: 42,6 and 42,8
// rise with the plan, and 2,76 g is about 42.6 gr. A column in millimetres, one that stays at 42
// or one in the thousands remains a plain note. The warning says “seems” because the meaning is
// inferred.
test.each([
  ['dose', ['42,6', '42,8'], 'dose: 42,6', '42,6 gr'],
  ['chg', ['42.6 gr', '?'], 'chg: 42.6 gr', '42.6 gr'],
  ['RB 150', ['2,76', '2,77'], 'RB 150: 2,76', '2,76 g'],
  ['Rosata (mm)', ['42,6', '41,8'], 'Rosata (mm): 42,6', ''],
  ['Humedad', ['42', '42'], 'Humedad: 42', ''],
  ['Energia', ['3650', '3662'], 'Energia: 3650', ''],
])(
  'numbers under “%s” that run beside the plan’s charges are these rounds’',
  (head, cells, notes, charge) => {
    const lines = cells.map((cell, i) => `${i + 1};${cell};290${i}`);
    const intake = read([`punto;${head};v0`, ...lines].join('\n'));
    expect(intake.rows[0]?.proposed.notes).toBe(notes);
    const doubts = warnings(intake).filter((text) => text.includes('rounds have'));
    // An empty `charge` makes the whole expression an empty string, which matches the fallback for
    // a row without a doubt.
    expect(doubts[0] ?? '').toBe(
      charge &&
        `In the file, “${head}” seems to say that these rounds have ${charge}, and this test point has 41 gr.`,
    );
  },
);

test('a number that each shot has otherwise was measured, and is no remark on its test point', () => {
  // Both shots belong to point 1. Their energies differ and are dropped, while the 12 that they
  // share is kept as a note. In the cases above, a point has a single shot, so nothing shows there
  // that the number varies.
  const { rows } = read('punto;Energia;Canna;v0\n1;3650;12;2700\n1;3662;12;2710');
  expect(rows[0]?.proposed.notes).toBe('Canna: 12');
});

test.each(['Bemerkung', 'Notiz', 'Kommentar', 'Opmerking', 'Remarks', 'Wat ek gesien het'])(
  'remarks under “%s” stay with their shots',
  (header) => {
    // The remark and the powder both contain 41,8 or 41.8 beside a planned charge of 41. The text
    // has to reach the notes unshortened, not be reduced to its number.
    const { rows } = read(`Charge;Velocity (fps);${header};Pulver\n41;2700;hatte 41,8 gr;Kestrel Gold 41.8`);
    expect(rows[0]?.proposed.notes).toContain('hatte 41,8 gr');
    expect(rows[0]?.proposed.notes).toContain('Kestrel Gold 41.8');
  },
);

const NO_VELOCITIES =
  'all: CSV has no recognized velocity/speed/V0 header; no blank values were proposed. Call the column “Velocity (m/s)” or “Velocity (fps)”, and give each shot a row of its own.';

// The header is looked for only near the top: after forty other lines it counts as absent. A
// header without rows below it is a different failure and gets its own reason.
test.each([
  ['Load\n41', NO_VELOCITIES],
  [`${'x\n'.repeat(40)}Load,Velocity\n41,2700`, NO_VELOCITIES],
  ['Load,Velocity', 'all: CSV contains no data rows after its velocity header.'],
])('puts a file without a table of velocities aside: %j', (text, reason) => {
  expect(reasons(read(text))).toEqual([reason]);
});

describe('pictures', () => {
  const jpeg = Uint8Array.of(0xff, 0xd8, 0xff, 0xe0);
  // Type, name and first bytes can each identify a picture. Content goes first, so a JPEG called
  // download.csv is never read as a table.
  test.each([
    ['a photo by its type', 'x', { fileName: 'scan', mimeType: 'image/heic' }, 'target_photo'],
    ['a photo by its content', jpeg, { fileName: 'download.csv' }, 'target_photo'],
    ['a PDF by its name', 'x', { fileName: 'Form.PDF' }, 'controlled_form'],
    ['a PDF by its content', '%PDF-1.7', { fileName: 'download' }, 'controlled_form'],
  ] as const)('%s waits for its owner', (_, content, picked, source) => {
    const intake = read(content, charges, picked);
    expect(intake).toMatchObject({ source, rows: [], proposalStatus: 'quarantined' });
    expect(intake.quarantine).toHaveLength(1);
    // The length of the text equals its number of bytes only because these contents are plain
    // ASCII, as with the 8 bytes of %PDF-1.7.
    expect(intake.quarantine[0]?.raw).toBe(`${picked.fileName} · ${content.length} bytes · ab12`);
  });
});

describe('a companion document', () => {
  // The given members are spread last, so a case can replace the version or the rows of an
  // otherwise valid document.
  const companion = (members: object) =>
    JSON.stringify({ format: 'quenlark-load-development-intake', version: 1, rows: [], ...members });

  test('gives the rows that name one test point, and puts the others aside', () => {
    // Values are taken one by one: “x” is dropped, “2710” becomes a number, a list in one string
    // is split, and a note that is no text becomes empty. The value 43 is not planned and null is
    // no row, so these two are put aside as rows 3 and 4, counted from 1 because there is no
    // header.
    const rows = [
      { testPointLabel: '41.5 gr', velocitiesFps: [2700, 'x', '2710'], groupSizeMm: 12.5, notes: 7 },
      { testPointValue: 42, velocitiesFps: '2720, 2730', groupSizeMoa: '0,4' },
      { testPointValue: 43 },
      null,
    ];
    // The text decides, whatever the file is called.
    const intake = read(`  ${companion({ rows })}`, charges, { fileName: 'form.csv' });
    expect(intake.rows.map((row) => [row.testPointId, row.proposed])).toEqual([
      ['point-2', { velocitiesFps: [2700, 2710], groupSizeMm: 12.5, groupSizeMoa: null, notes: '' }],
      ['point-3', { velocitiesFps: [2720, 2730], groupSizeMm: null, groupSizeMoa: 0.4, notes: '' }],
    ]);
    expect(intake.quarantine.map((item) => [item.sourceRowNumber, item.raw])).toEqual([
      [3, '{"testPointValue":43}'],
      [4, 'null'],
    ]);
  });

  // A lone brace is enough to be treated as JSON, despite the .csv name. The version has to be the
  // number 1, so the string “1” is refused.
  test.each([
    ['{', 'JSON syntax is invalid; no values were inferred.'],
    [
      companion({ version: '1' }),
      'JSON is not a compatible TallowVane load-development companion document; no values were inferred.',
    ],
    [companion({}), 'Structured companion contains no result rows.'],
  ])('that says nothing is put aside: %s', (text, reason) => {
    expect(reasons(read(text))).toEqual([`all: ${reason}`]);
  });

  test('of another run is refused', () => {
    // The account matches, so it is the run alone that is refused. This throws instead of putting
    // the document aside: no draft may exist for a run that the document wasn't made for.
    const scope = { accountId: charges.accountId, runId: 'another' };
    expect(() => read(companion({ scope }))).toThrow('Structured intake runId crosses the frozen run scope.');
  });
});

test('a file is limited, and so is the list of what it holds in vain', () => {
  // One byte above the limit. The size is checked before the content is looked at or decoded.
  expect(() => read(new Uint8Array(25_000_001))).toThrow('Controlled intake exceeds the 25 MB source limit.');
  // The header is row 1, so rows 2 to 201 fill the 200 single items. The other 800 are summed up
  // in one more item that starts at row 202, which makes 201.
  const { quarantine } = read(`Load,Velocity\n${'41,none\n'.repeat(1000)}`);
  expect(quarantine).toHaveLength(201);
  expect(quarantine.at(-1)?.reason).toContain('800 more rows from row 202 on');
});
