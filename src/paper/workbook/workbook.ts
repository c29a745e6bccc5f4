/*
 * Turns a workbook into the bytes of an XLSX file, which is an archive of XML parts that name each
 * other. The parts are first listed with their names, types and relationships, then packed one
 * after another, and last put into one archive. Worksheets are generators, so their rows become
 * text only while they are packed, and each step yields the share done so far. The numbers in part
 * names, relationship ids and sheet ids all come from the order of the sheets and have to agree.
 */
import { asPart, type ShownSteps } from '../../shared/in-slices';
import { atOnce } from '../../shared/in-turns';
import { isoTimeOrNull } from '../../shared/record-integrity';
import { archiveOf, type PackedFile } from '../../shared/write-archive';
import { element } from '../markup';
import { chartParts } from './drawing';
import { PLAIN, stylesXml, type WorkbookLook } from './look';
import { packText } from './pack-text';
import { OFFICE_TYPE, PACKAGE, type Part, RELATIONSHIPS, relationshipsPart, SPREADSHEET } from './part';
import { pieceCountOf, type WorkbookSheet, worksheetXml } from './sheet';
import { xmlPart, xmlText } from './xml';

export const XLSX_MIME = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

export interface Workbook {
  title: string;
  /**
   * Absent or empty, it is left out of the properties.
   */
  description?: string;
  /** Everything in the file is dated so: the same records give the same bytes. */
  createdAt: string;
  /**
   * Their order gives the numbers: the first is sheet1.xml, with sheetId 1 and rId1.
   */
  sheets: readonly WorkbookSheet[];
  /** Without one, the workbook holds plain texts and numbers. */
  look?: WorkbookLook;
}

const SHEET_TYPE = `${OFFICE_TYPE}spreadsheetml.`;

/** The spreadsheet file of a workbook. */
export const workbookBytes = (workbook: Workbook): Uint8Array => atOnce(workbookSteps(workbook));

/** The same for long sheets: a phone works on them for seconds. */
export function* workbookSteps(workbook: Workbook): ShownSteps<Uint8Array> {
  const { sheets, look, createdAt } = workbook;
  const properties = propertyParts(workbook);
  const main: Part = {
    name: 'xl/workbook.xml',
    xml: workbookXml(workbook),
    type: `${SHEET_TYPE}sheet.main+xml`,
  };
  // Needed without a look too, because plain number cells also point to a style by its number.
  const styles: Part = {
    name: 'xl/styles.xml',
    xml: stylesXml(look ?? PLAIN),
    type: `${SHEET_TYPE}styles+xml`,
  };
  // The XML of a sheet can be run through only once. The piece count must match what it yields, or
  // the shares go wrong: 45 rows give 5 pieces, which are the start, 20, 20 and 5 rows, and the
  // end.
  const worksheets = sheets.map((sheet, i): Part => {
    return {
      name: `xl/worksheets/sheet${i + 1}.xml`,
      xml: worksheetXml(sheet, look),
      pieceCount: pieceCountOf(sheet),
      type: `${SHEET_TYPE}worksheet+xml`,
    };
  });
  // Charts are numbered on their own, apart from the sheets: if only the second sheet has one, it
  // is chart 1 on sheet 2.
  const charts = sheets.flatMap(({ chart }, i) => (chart ? [{ chart, sheet: i + 1 }] : []));
  const drawings = charts.flatMap(({ chart, sheet }, i) => chartParts(chart, sheet, i + 1));

  // The parts whose types are declared by name. The two relationship parts made below are left
  // out, as the default for the ending "rels" covers them.
  const typed = [main, styles, ...worksheets, ...drawings, ...properties];
  // In the workbook's relationships the sheets stand before the styles, because workbookXml gives
  // the sheets the ids from rId1 on.
  const parts: Part[] = [
    { name: '[Content_Types].xml', xml: contentTypesXml(typed) },
    relationshipsPart('_rels/.rels', [
      { type: `${RELATIONSHIPS}/officeDocument`, target: main.name },
      { type: `${PACKAGE}/relationships/metadata/core-properties`, target: 'docProps/core.xml' },
      ...(look ? [{ type: `${RELATIONSHIPS}/extended-properties`, target: 'docProps/app.xml' }] : []),
    ]),
    ...properties,
    main,
    relationshipsPart('xl/_rels/workbook.xml.rels', [
      ...sheets.map((_, i) => ({
        type: `${RELATIONSHIPS}/worksheet`,
        target: `worksheets/sheet${i + 1}.xml`,
      })),
      { type: `${RELATIONSHIPS}/styles`, target: 'styles.xml' },
    ]),
    styles,
    ...worksheets,
    ...drawings,
  ];
  const files: PackedFile[] = [];
  // A part that is one string counts as one piece.
  const whole = parts.reduce((sum, { pieceCount = 1 }) => sum + pieceCount, 0);
  let before = 0;
  for (const { name, xml, pieceCount = 1 } of parts) {
    // A string is wrapped in a list, since iterating over it would give single characters.
    const packing = packText(name, typeof xml === 'string' ? [xml] : xml, pieceCount);
    // Maps the part's own progress to its stretch of the whole: with 10 pieces in all, a part of 5
    // after 2 others runs from 0.2 to 0.7.
    files.push(yield* asPart(packing, before / whole, (before + pieceCount) / whole));
    before += pieceCount;
  }
  return archiveOf(files, createdAt);
}

/**
 * A part without a type gets no entry of its own and falls under the default for its ending.
 */
const contentTypesXml = (parts: readonly Part[]): string =>
  xmlPart(
    element(
      'Types',
      { xmlns: `${PACKAGE}/content-types` },
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
      '<Default Extension="xml" ContentType="application/xml"/>',
      ...parts.flatMap(({ name, type }) =>
        type ? element('Override', { PartName: `/${name}`, ContentType: type }) : [],
      ),
    ),
  );

function propertyParts({ title, description, createdAt, sheets, look }: Workbook): Part[] {
  // A spreadsheet program refuses a whole workbook for a time that is none.
  const time = isoTimeOrNull(createdAt);
  const core: Part = {
    name: 'docProps/core.xml',
    type: 'application/vnd.openxmlformats-package.core-properties+xml',
    xml: xmlPart(
      element(
        'cp:coreProperties',
        {
          'xmlns:cp': `${PACKAGE}/metadata/core-properties`,
          'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
          'xmlns:dcterms': 'http://purl.org/dc/terms/',
          'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
        },
        element('dc:title', {}, xmlText(title)),
        '<dc:creator>TallowVane</dc:creator>',
        description ? element('dc:description', {}, xmlText(description)) : '',
        time ? element('dcterms:created', { 'xsi:type': 'dcterms:W3CDTF' }, time) : '',
      ),
    ),
  };
  // The package's relationships name docProps/app.xml under the same condition; the two must
  // change together, or a target would be absent.
  if (!look) return [core];
  // The vector's size is taken from this list, so it fits the entries even when there are no
  // sheets.
  const names = sheets.map(({ name }) => element('vt:lpstr', {}, xmlText(name)));
  const extended: Part = {
    name: 'docProps/app.xml',
    type: `${OFFICE_TYPE}extended-properties+xml`,
    xml: xmlPart(
      element(
        'Properties',
        {
          xmlns: 'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties',
          'xmlns:vt': 'http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes',
        },
        '<Application>TallowVane</Application>',
        element(
          'TitlesOfParts',
          {},
          element('vt:vector', { size: names.length, baseType: 'lpstr' }, ...names),
        ),
      ),
    ),
  };
  return [core, extended];
}

/**
 * The format fixes the order of these elements: views before the sheets, calculation after them.
 * With a look, the program is told to calculate all formulas when it opens the file.
 */
const workbookXml = ({ sheets, look }: Workbook): string =>
  xmlPart(
    element(
      'workbook',
      { xmlns: SPREADSHEET, 'xmlns:r': RELATIONSHIPS },
      look ? '<workbookPr/><bookViews><workbookView activeTab="0"/></bookViews>' : '',
      element(
        'sheets',
        {},
        ...sheets.map(({ name }, i) => element('sheet', { name, sheetId: i + 1, 'r:id': `rId${i + 1}` })),
      ),
      look ? '<calcPr calcId="191029" fullCalcOnLoad="1"/>' : '',
    ),
  );
