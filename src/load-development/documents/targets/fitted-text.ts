import { element, escapeHtml } from '../../../paper/markup';
import type { Point } from '../../../paper/shapes';
import { type Lettering, lineWidthMm, MM_PER_POINT } from '../../../paper/text-lines';

/** Below this nobody reads it. */
const SMALLEST_PT = 4;

interface TextRoom extends Lettering {
  widthMm: number;
  look?: string;
  anchor?: 'middle' | 'end';
}

function cutTo(widthMm: number, content: string, lettering: Lettering): string {
  const width = lineWidthMm(content, lettering);
  if (width <= widthMm) return content;
  const letters = Array.from(content);
  let count = Math.floor((letters.length * widthMm) / width);
  const shown = () => `${letters.slice(0, count).join('').trimEnd()}…`;
  while (count > 0 && lineWidthMm(shown(), lettering) > widthMm) count -= 1;
  return shown();
}

/** A line that keeps to its room: a wide one is drawn smaller, and cut only where it couldn't be read any more. */
export function fittedText(
  content: string,
  [x, y]: Point,
  { widthMm, look, anchor, ...lettering }: TextRoom,
): string {
  const share = widthMm / lineWidthMm(content, lettering);
  const sizePt = share < 1 ? Math.max(SMALLEST_PT, lettering.sizePt * share * 0.999) : lettering.sizePt;
  return element(
    'text',
    { x, y, class: look, 'text-anchor': anchor, 'font-size': sizePt * MM_PER_POINT },
    escapeHtml(cutTo(widthMm, content, { ...lettering, sizePt })),
  );
}
