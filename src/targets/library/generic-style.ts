import { decimal } from '../../paper/markup';
import { MM_PER_POINT } from '../../paper/text-lines';
import { MM_PER_INCH } from '../../shared/units';

const INK = '#0f172a';
const MM_PER_PIXEL = MM_PER_INCH / 96;

const words = (points: number, weight = 700) =>
  `font-size: ${decimal(points * MM_PER_POINT)}px; font-weight: ${weight}`;

const HEAVY_PIXELS = 1.2;

/** Strokes are equally wide at every size of the artwork, whose box measures 100. */
const inBox = (pixels: number, physicalSizeMm: number) => (pixels * MM_PER_PIXEL * 100) / physicalSizeMm;

export const heavyLine = (physicalSizeMm: number): number => inBox(HEAVY_PIXELS, physicalSizeMm);

/** A laser printer loses finer or lighter strokes. */
function artworkStyle(physicalSizeMm: number): string {
  const pixels = (count: number) => decimal(inBox(count, physicalSizeMm));
  const stroke = (width: number, color = '#000') =>
    `fill: none; stroke: ${color}; stroke-width: ${pixels(width)}`;
  return `
  .heavy { ${stroke(HEAVY_PIXELS)} }
  .fine { ${stroke(0.45)} }
  .grid-major { ${stroke(0.7, '#334155')} }
  .grid-minor { ${stroke(0.45, '#475569')} }
  .tracking { stroke-dasharray: ${pixels(3)} ${pixels(2)} }
  .dot { fill: #000 }`;
}

/** How a generic page looks; lengths are in millimetres. */
export const genericStyle = (physicalSizeMm: number): string => `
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
  .artwork { overflow: visible }${artworkStyle(physicalSizeMm)}`;
