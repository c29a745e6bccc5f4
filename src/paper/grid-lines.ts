import { line, type Point } from './shapes';

interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** For edges that a division has moved by less than anybody can draw. */
const SLACK = 1e-6;

/** Whole squares from the origin to both edges, and whether it is the fifth from there, or the tenth. */
function counted(origin: number, square: number, from: number, length: number) {
  const first = Math.ceil((from - origin) / square - SLACK);
  const last = Math.floor((from + length - origin) / square + SLACK);
  return Array.from({ length: last - first + 1 }, (_, index) => {
    const squares = first + index;
    return { at: origin + squares * square, isFifth: squares % 5 === 0 };
  });
}

/** The lines of a grid. Somebody will count them from the origin, so a line goes through it, wherever the edges are. */
export function gridLines(
  { left, top, width, height }: Area,
  [x, y]: Point,
  square: number,
  look: string,
  everyFifth = look,
): string {
  const lookOf = (isFifth: boolean) => (isFifth ? everyFifth : look);
  return [
    ...counted(x, square, left, width).map(({ at, isFifth }) =>
      line([at, top], [at, top + height], lookOf(isFifth)),
    ),
    ...counted(y, square, top, height).map(({ at, isFifth }) =>
      line([left, at], [left + width, at], lookOf(isFifth)),
    ),
  ].join('');
}
