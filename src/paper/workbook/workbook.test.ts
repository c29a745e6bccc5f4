/*
 * Builds small workbooks in memory and checks what a reader would find in them. Sheets go through
 * the real packing into an archive, which is opened again, so the expected strings are the XML as
 * stored. Plain and styled sheets are written by separate code, which is why some tests run with
 * the look and some without. Tests that change the time zone put it back when they finish.
 */
import { posix } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openArchive } from '../../shared/archive';
import { lineChartXml } from './chart';
import type { WorkbookLook } from './look';
import type { WorkbookSheet } from './sheet';
import { workbookBytes, workbookSteps } from './workbook';

const look: WorkbookLook = {
  font: { name: 'Aptos', sizePt: 10 },
  cells: {
    body: { line: 'D5E0E8', align: { vertical: 'top', wraps: true } },
    header: { font: { name: 'Aptos', sizePt: 10, isBold: true, colour: 'FFFFFF' }, fill: '15364F' },
    number: { line: 'D5E0E8' },
  },
  columnWidth: 18,
  rowHeightPt: 18,
};
const book = { title: 'Rounds & "more"', createdAt: '2026-05-01T10:20:30.000Z' };

function partsOf(sheets: WorkbookSheet[], withLook?: WorkbookLook): Map<string, string> {
  const entries = openArchive(workbookBytes({ ...book, sheets, look: withLook }), {
    entries: 100,
    unpackedBytes: 1e7,
  });
  // Keeps the order of the archive's entries, which the first test compares as well as their
  // names.
  return new Map(entries.map((entry) => [entry.name, entry.text()]));
}

/**
 * A sheet without rows has no match at all, hence the empty list.
 */
const rowsOf = (parts: Map<string, string>): string[] =>
  parts.get('xl/worksheets/sheet1.xml')!.match(/<row.*?<\/row>/g) ?? [];

const text = (content: string) => `<is><t xml:space="preserve">${content}</t></is>`;

test('a plain workbook holds texts, and numbers as they were written', () => {
  // 41.7 - 41 gives 0.7000000000000028, longer than 15 characters, so it is rounded to 12 digits
  // and written as 0.7. Without a look, true becomes a text and null an empty cell.
  const rows = [['a < b', 41.7 - 41, null], [], [true, { value: 41.5, decimals: 2 }]];
  const parts = partsOf([{ name: 'Batch', rows }]);
  expect([...parts.keys()]).toEqual([
    '[Content_Types].xml',
    '_rels/.rels',
    'docProps/core.xml',
    'xl/workbook.xml',
    'xl/_rels/workbook.xml.rels',
    'xl/styles.xml',
    'xl/worksheets/sheet1.xml',
  ]);
  expect(parts.get('xl/styles.xml')).toContain('formatCode="0.00"');
  expect(rowsOf(parts)).toEqual([
    `<row r="1"><c t="inlineStr">${text('a &lt; b')}</c><c s="0"><v>0.7</v></c><c/></row>`,
    '<row r="2"></row>',
    `<row r="3"><c t="inlineStr">${text('true')}</c><c s="3"><v>41.5</v></c></row>`,
  ]);
});

test('a stored time becomes the date that it was where the phone is', () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('TZ', 'Pacific/Auckland');
  // In December Auckland is 13 hours ahead of UTC. 05:00 becomes 18:00, three quarters of the day,
  // so .75; 23:30 becomes 12:30 on the next day, so 46381.52. A date without a time stays a whole
  // day in every zone, and what is no time stays a text.
  const times = ['2026-12-24T05:00:00.000Z', '2026-12-24T23:30:00.000Z', '2026-12-24', 'in spring', null];
  const rows = [times.map((time) => ({ time }))];
  // 46380 is 24 December 2026.
  expect(rowsOf(partsOf([{ name: 'Days', rows }]))).toEqual([
    `<row r="1"><c s="9"><v>46380.75</v></c><c s="9"><v>46381.52083333333</v></c><c s="8"><v>46380</v></c><c t="inlineStr">${text('in spring')}</c><c/></row>`,
  ]);
  const styled = partsOf([{ name: 'Days', rows }], look);
  expect(rowsOf(styled)[0]).toContain('<c r="C1" s="4"><v>46380</v></c>');
  expect(styled.get('xl/styles.xml')).toContain('formatCode="yyyy-mm-dd hh:mm"');
});

test('a workbook with a look writes every value as what it is', () => {
  // The longest row has four values, so the shorter ones are filled up to column D with empty
  // cells that still carry their style. NaN can't stand in a number cell and leaves it empty,
  // while false is kept as a boolean 0.
  const rows = [['Speed'], [2712.5, false, '', 'fps'], [Number.NaN]];
  const parts = partsOf([{ name: 'Rounds', rows, headerRows: [1], freezeRows: 1, autoFilterRow: 1 }], look);
  expect(rowsOf(parts)).toEqual([
    `<row r="1"><c r="A1" s="2" t="inlineStr">${text('Speed')}</c><c r="B1" s="2"/><c r="C1" s="2"/><c r="D1" s="2"/></row>`,
    `<row r="2"><c r="A2" s="3"><v>2712.5</v></c><c r="B2" s="1" t="b"><v>0</v></c><c r="C2" s="1"/><c r="D2" s="1" t="inlineStr">${text('fps')}</c></row>`,
    '<row r="3"><c r="A3" s="1"/><c r="B3" s="1"/><c r="C3" s="1"/><c r="D3" s="1"/></row>',
  ]);
  expect(parts.get('xl/worksheets/sheet1.xml')).toContain('<autoFilter ref="A1:D3"/>');
});

// The limit itself, 32,767, passes uncut; one character more is cut to 32,715 and gets the mark of
// 32, which makes 32,747. Only a lone half of a surrogate pair is dropped, so the emoji survives.
test.each([
  ['control characters', 'a\u0007\tb\u0000', 'a\tb'],
  ['half a character', 'a\ud83d', 'a'],
  ['a whole one', '🎯', '🎯'],
  ['as much text as a cell holds', 'x'.repeat(32_767), 'x'.repeat(32_767)],
  ['more than that', 'x'.repeat(32_768), `${'x'.repeat(32_715)}… [truncated at XLSX cell limit]`],
])('a text with %s leaves the workbook sound', (_, written, read) => {
  for (const withLook of [look, undefined]) {
    expect(rowsOf(partsOf([{ name: 'Notes', rows: [[written]] }], withLook))[0]).toContain(text(read));
  }
});

test('every part that another one names is there', () => {
  // Column 27 is counted from 0, so it is the 28th, AB. The three values fill rows 2 to 4, and
  // null leaves out its point while the count stays 3.
  const numbers = { sheetName: 'Graph', column: 27, values: [1, null, 3] };
  const xml = lineChartXml({
    title: 'Velocity',
    x: { title: 'm', id: 1 },
    y: { title: 'fps', id: 2 },
    series: [
      { index: 0, name: 'A & B', categories: numbers, values: numbers, colour: '008F86', widthEmu: 9000 },
    ],
  });
  expect(xml).toContain('<c:f>&#39;Graph&#39;!$AB$2:$AB$4</c:f>');
  expect(xml).toContain(
    '<c:ptCount val="3"/><c:pt idx="0"><c:v>1</c:v></c:pt><c:pt idx="2"><c:v>3</c:v></c:pt>',
  );
  const chart = { anchorColumn: 1, anchorRow: 1, xml };
  // The chart sits on the second sheet, so that sheet number 2 and chart number 1 can't be mixed
  // up unnoticed.
  const parts = partsOf(
    [
      { name: 'Table', rows: [] },
      { name: 'Graph', rows: [], chart },
    ],
    look,
  );
  for (const [name, content] of parts) {
    if (!name.endsWith('.rels')) continue;
    // Targets are relative to the folder that holds `_rels`: those in xl/_rels/workbook.xml.rels
    // start from xl.
    const folder = posix.join(posix.dirname(name), '..');
    for (const [, target] of content.matchAll(/Target="([^"]+)"/g)) {
      expect(parts.has(posix.join(folder, target!))).toBe(true);
    }
  }
  for (const [, name] of parts.get('[Content_Types].xml')!.matchAll(/PartName="\/([^"]+)"/g)) {
    expect(parts.has(name!)).toBe(true);
  }
  // The loops above only follow names that are written somewhere, so they would pass if this part
  // were absent.
  expect(parts.has('xl/worksheets/_rels/sheet2.xml.rels')).toBe(true);
});

test('a long sheet is made in many short steps, which say how far it is', () => {
  const rows = Array.from({ length: 2000 }, (_, i) => [i]);
  // 2000 rows at 20 a piece make 100 pieces, and the sheet's start and end two more. Spreading
  // collects the shares that are yielded, not the file that is returned.
  const steps = [...workbookSteps({ ...book, sheets: [{ name: 'Shots', rows }], look })];
  expect(steps.length).toBeGreaterThan(100);
  expect(steps).toEqual([...steps].sort((a, b) => a - b));
  expect(steps[50]).toBeCloseTo(0.45, 1);
  expect(steps.at(-1)).toBe(1);
});

test('the same records give the same file, wherever the phone is', () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  // The two zones lie on either side of UTC, so a local clock time anywhere in the file would make
  // the bytes differ.
  const files = ['Africa/Johannesburg', 'America/Denver'].map((place) => {
    vi.stubEnv('TZ', place);
    return workbookBytes({ ...book, sheets: [{ name: 'A', rows: [['1']] }] });
  });
  expect(files[0]).toEqual(files[1]);
});
