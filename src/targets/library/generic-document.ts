/*
 * Draws the printable pages of one generic target as SVG in fixed HTML. The input is checked
 * first, then one cell is drawn with header, artwork and footer, repeated at each corner of the
 * layout, and the finished page is repeated for the copies. Lengths are millimetres, except inside
 * the artwork's box, which counts in hundredths of the printed size. Line widths stand both here
 * and in genericStyle and must agree, since positions are worked out from them.
 */
import { fixedDocument, fixedPage, marked, pageDrawing } from '../../paper/fixed-pages';
import { isPngDataUri, logo } from '../../paper/logo';
import { decimal, element } from '../../paper/markup';
import { line, openPath, rectangle, text } from '../../paper/shapes';
import { genericArtwork, gridSquareMm } from './artwork';
import { type GenericTargetDesign, genericTargetDesign } from './designs';
import { genericStyle } from './generic-style';
import { createGenericTargetDocument, type GenericTargetInput } from './generic-target';
import { BAND_MM, type GenericTargetLayout, genericTargetLayout, MARGIN_MM } from './layout';

const BAND_TEXT = 'TALLOWVANE TARGET LIBRARY · PDF GEOMETRY IS FIXED · VERIFY THE 20 mm BAR AFTER PRINTING';

/** Lines lie inside the box that they frame, so that the box keeps its size. */
export const framed = (x: number, y: number, width: number, height: number, lineMm: number, look: string) =>
  rectangle([x + lineMm / 2, y + lineMm / 2], width - lineMm, height - lineMm, look);

/**
 * The line width of 0.5 is also that of the band class; framed moves the rectangle in by half of
 * it, so the outer edge stays on the margin.
 */
const band = (pageWidthMm: number) =>
  framed(MARGIN_MM, MARGIN_MM, pageWidthMm - 2 * MARGIN_MM, BAND_MM, 0.5, 'band') +
  text(BAND_TEXT, [pageWidthMm / 2, MARGIN_MM + BAND_MM / 2 + 0.8], { look: 'band-text', anchor: 'middle' });

/**
 * Must equal the stroke width of the cell class. With another width there, the frame would reach
 * past the cell or fall short of its edge.
 */
const FRAME_MM = 0.45;
/**
 * Contents start 2 mm inside the frame's inner edge, 2.45 mm from the cell's own edge.
 */
const INSET_MM = FRAME_MM + 2;
const HEADER_MM = 11;
const FOOTER_MM = 12;
const RULE_MM = 0.25;
const LOGO = { width: 25.3, height: 9 };

function cellHeader(title: string, right: number): string {
  const bottom = INSET_MM + HEADER_MM;
  const textX = INSET_MM + LOGO.width + 2;
  // Centres the logo in the room above the rule: (11 - 0.25 - 9) / 2 leaves 0.875 mm over and
  // under it, so it starts at 3.325 mm.
  const logoY = INSET_MM + (HEADER_MM - RULE_MM - LOGO.height) / 2;
  return (
    logo({ x: INSET_MM, y: logoY, ...LOGO, role: 'tallowvane-target-logo' }) +
    text(title, [textX, INSET_MM + 5.2], { look: 'design' }) +
    text('GENERIC · NOT LINKED TO A TEST OR RUN', [textX, INSET_MM + 7.7], { look: 'unlinked' }) +
    line([INSET_MM, bottom - RULE_MM / 2], [right, bottom - RULE_MM / 2], 'rule')
  );
}

const CHECK_MM = 20;
const CHECK_LINE_MM = 0.4;

/** A bracket whose outer edges stand 20 mm apart, with its caption. */
export function printCheck(centreX: number, captionY: number): string {
  // A stroke spreads half its width to either side of the path. The path reaches 9.8 mm from the
  // centre, the line adds 0.2 mm, and the outer edges stand 20 mm apart. The check class must keep
  // its width of 0.4, or the bar measures wrongly.
  const reach = (CHECK_MM - CHECK_LINE_MM) / 2;
  const bottom = captionY - 2.2 - CHECK_LINE_MM / 2;
  // Here too the line is counted in: from the open ends to the lower outer edge the bracket is 2.5
  // mm high.
  const top = bottom - 2.5 + CHECK_LINE_MM / 2;
  return element(
    'g',
    marked({ 'print-check-mm': CHECK_MM }),
    openPath(
      [
        [centreX - reach, top],
        [centreX - reach, bottom],
        [centreX + reach, bottom],
        [centreX + reach, top],
      ],
      'check',
    ),
    text(`${CHECK_MM} mm PRINT CHECK`, [centreX, captionY], { look: 'check-text', anchor: 'middle' }),
  );
}

/**
 * Both arguments are the inner edges of the cell, already moved in by INSET_MM. The bracket's
 * centre is 14 mm from the left one, so the bar starts 4 mm inside it.
 */
function cellFooter(right: number, bottom: number): string {
  const ruleY = bottom - FOOTER_MM + RULE_MM / 2;
  const textY = bottom - 0.4;
  return (
    line([INSET_MM, ruleY], [right, ruleY], 'rule') +
    printCheck(INSET_MM + 14, textY) +
    text('100% / ACTUAL SIZE · NEVER FIT TO PAGE', [right, textY], { look: 'scale-text', anchor: 'end' })
  );
}

/** Only at 100 mm are the squares of every grid 10 mm wide: whoever counts them must know. */
function titleOf(design: GenericTargetDesign, physicalSizeMm: number): string {
  // A tracking grid at 75 mm gives 7.5, which goes into the title; a plain mark gives null and
  // keeps its label alone.
  const squareMm = gridSquareMm(design, physicalSizeMm);
  return squareMm === null ? design.label : `${design.label} · SQUARES OF ${decimal(squareMm)} mm`;
}

function cell(design: GenericTargetDesign, physicalSizeMm: number, layout: GenericTargetLayout): string {
  const { cellWidthMm, cellHeightMm } = layout;
  const [right, bottom] = [cellWidthMm - INSET_MM, cellHeightMm - INSET_MM];
  // The artwork is centred between header and footer, not in the whole cell. In a cell 134 mm high
  // the body runs from 13.45 to 119.55 mm, so its centre is at 66.5 mm.
  const bodyCentreY = (INSET_MM + HEADER_MM + bottom - FOOTER_MM) / 2;
  return (
    framed(0, 0, cellWidthMm, cellHeightMm, FRAME_MM, 'cell') +
    cellHeader(titleOf(design, physicalSizeMm), right) +
    element(
      'svg',
      {
        class: 'artwork',
        x: (cellWidthMm - physicalSizeMm) / 2,
        y: bodyCentreY - physicalSizeMm / 2,
        width: physicalSizeMm,
        height: physicalSizeMm,
        viewBox: '0 0 100 100',
        role: 'img',
        'aria-label': design.label,
      },
      genericArtwork(design, physicalSizeMm),
    ) +
    cellFooter(right, bottom)
  );
}

/** The cells' top left corners, from left to right and from top to bottom. */
const corners = ({ columns, rows, cellWidthMm, cellHeightMm, gapMm }: GenericTargetLayout) =>
  Array.from({ length: columns * rows }, (_, index) => ({
    x: MARGIN_MM + (index % columns) * (cellWidthMm + gapMm),
    y: MARGIN_MM + BAND_MM + Math.floor(index / columns) * (cellHeightMm + gapMm),
  }));

/** Pages of equal targets at exactly their size. */
export function createGenericTargetHtml(
  input: GenericTargetInput,
  { tallowVaneLogoDataUri }: { tallowVaneLogoDataUri: string },
): string {
  // Throws on input outside the limits, so the drawing below can count on a size that fits its
  // cell.
  const { designId, paperSize, numberUp, physicalSizeMm, pageCopies } = createGenericTargetDocument(input);
  if (!isPngDataUri(tallowVaneLogoDataUri)) {
    throw new Error('Generic targets require the approved embedded TallowVane PNG logo.');
  }
  const design = genericTargetDesign(designId);
  const layout = genericTargetLayout(paperSize, numberUp);
  const size = { widthMm: layout.pageWidthMm, heightMm: layout.pageHeightMm };
  const marks = marked({
    purpose: 'generic-unlinked',
    design: designId,
    'physical-size-mm': decimal(physicalSizeMm),
  });
  // Drawn once from its own origin at 0, 0; each copy on the page differs only in its translation.
  const target = cell(design, physicalSizeMm, layout);
  const cells = corners(layout).map(({ x, y }) =>
    element('g', { ...marks, transform: `translate(${decimal(x)} ${decimal(y)})` }, target),
  );
  const page = fixedPage(
    { paper: paperSize, 'number-up': numberUp },
    pageDrawing(size, design.label, band(size.widthMm), ...cells),
  );
  return fixedDocument({
    title: `TallowVane ${design.label}`,
    ...size,
    style: genericStyle(design, physicalSizeMm),
    pages: Array.from({ length: pageCopies }, () => page),
    logoDataUri: tallowVaneLogoDataUri,
  });
}
