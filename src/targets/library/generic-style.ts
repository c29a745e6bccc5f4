/*
 * Writes the style sheet for the classes that the generic page and its artwork use. Text and
 * frames are set in the page's millimetres, while artwork strokes are set in hundredths of the
 * printed size, so each width depends on the box it is drawn in.
 */
import { decimal } from '../../paper/markup';
import { MM_PER_POINT } from '../../paper/text-lines';
import { MM_PER_INCH } from '../../shared/units';
import { artworkLines } from './artwork';
import type { GenericTargetDesign } from './designs';

const INK = '#0f172a';
const MM_PER_PIXEL = MM_PER_INCH / 96;

/**
 * The px here are units of the drawing, which are millimetres, hence the conversion from points.
 */
const words = (points: number, weight = 700) =>
  `font-size: ${decimal(points * MM_PER_POINT)}px; font-weight: ${weight}`;

/** The artwork's box measures 100. A mark's lines grow with it, those to measure by stay as fine as a laser printer can. */
function artworkStyle(design: GenericTargetDesign, physicalSizeMm: number): string {
  const stroke = (width: number, color = '#000') =>
    `fill: none; stroke: ${color}; stroke-width: ${decimal(width)}`;
  // Undoes the scaling of the box: 0.7 pixels are about 0.185 mm, which is 0.185 units at 100 mm
  // and 0.37 at 50 mm. A heavy line of 5 units, by contrast, is 2 mm wide at 40 mm.
  const inBox = (pixels: number) => (pixels * MM_PER_PIXEL * 100) / physicalSizeMm;
  const { heavy, fine } = artworkLines(design);
  return `
  .heavy { ${stroke(heavy)} }
  .fine { ${stroke(fine)} }
  .grid-major { ${stroke(inBox(0.7), '#334155')} }
  .grid-minor { ${stroke(inBox(0.45), '#475569')} }
  .tracking { stroke-dasharray: 3 2 }
  .dot { fill: #000 }`;
}

/** How a generic page looks; lengths are in millimetres. */
export const genericStyle = (design: GenericTargetDesign, physicalSizeMm: number): string => `
  text { fill: ${INK} }
  .band { fill: #fff; stroke: ${INK}; stroke-width: 0.5 }
  .cell { fill: #fff; stroke: ${INK}; stroke-width: 0.45 }
  .rule { stroke: #64748b; stroke-width: 0.25 }
  .check { fill: none; stroke: #000; stroke-width: 0.4 }
  .band-text { ${words(6.5, 900)} }
  .design { ${words(7)} }
  .unlinked { ${words(4.4)} }
  .check-text { ${words(4.6)} }
  .scale-text { ${words(4.5, 900)} }
  .artwork { overflow: visible }${artworkStyle(design, physicalSizeMm)}`;
