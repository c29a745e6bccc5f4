/*
 * Builds the four package parts that put one chart on a sheet. They form a chain: the sheet's
 * relationships lead to the drawing, the drawing's relationships lead to the chart, and the frame
 * inside the drawing picks the chart by its relationship id.
 */
import { element } from '../markup';
import { OFFICE_TYPE, type Part, RELATIONSHIPS, relationshipsPart } from './part';
import type { SheetChart } from './sheet';
import { xmlPart } from './xml';

/**
 * A chart covers a fixed number of cells, so its size follows the columns and rows beneath it:
 * anchored at column 5 and row 1, it ends at column 17 and row 23.
 */
const CHART_COLUMNS = 12;
const CHART_ROWS = 22;
const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006';

/** A chart, the drawing that places it, and what ties both to their sheet. */
export function chartParts(
  { anchorColumn, anchorRow, xml }: SheetChart,
  sheet: number,
  chart: number,
): Part[] {
  const corner = (name: string, column: number, row: number) =>
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`;
  const frame = element(
    'xdr:graphicFrame',
    { macro: '' },
    `<xdr:nvGraphicFramePr><xdr:cNvPr id="${chart + 1}" name="Chart ${chart}"/><xdr:cNvGraphicFramePr/></xdr:nvGraphicFramePr>`,
    '<xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>',
    element(
      'a:graphic',
      {},
      element(
        'a:graphicData',
        { uri: `${DRAWING}/chart` },
        element('c:chart', { 'xmlns:c': `${DRAWING}/chart`, 'r:id': 'rId1' }),
      ),
    ),
  );
  const drawing = element(
    'xdr:wsDr',
    {
      'xmlns:xdr': `${DRAWING}/spreadsheetDrawing`,
      'xmlns:a': `${DRAWING}/main`,
      'xmlns:r': RELATIONSHIPS,
    },
    element(
      'xdr:twoCellAnchor',
      {},
      corner('from', anchorColumn, anchorRow),
      corner('to', anchorColumn + CHART_COLUMNS, anchorRow + CHART_ROWS),
      frame,
      '<xdr:clientData/>',
    ),
  );
  // relationshipsPart numbers from rId1, the id that the frame asks for. The sheet's relationships
  // hold this drawing alone, so a second chart for the same sheet would repeat that part's name.
  return [
    { name: `xl/charts/chart${chart}.xml`, xml, type: `${OFFICE_TYPE}drawingml.chart+xml` },
    {
      name: `xl/drawings/drawing${chart}.xml`,
      xml: xmlPart(drawing),
      type: `${OFFICE_TYPE}drawing+xml`,
    },
    relationshipsPart(`xl/drawings/_rels/drawing${chart}.xml.rels`, [
      { type: `${RELATIONSHIPS}/chart`, target: `../charts/chart${chart}.xml` },
    ]),
    relationshipsPart(`xl/worksheets/_rels/sheet${sheet}.xml.rels`, [
      { type: `${RELATIONSHIPS}/drawing`, target: `../drawings/drawing${chart}.xml` },
    ]),
  ];
}
