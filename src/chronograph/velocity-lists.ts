import { roundTo } from '../shared/numbers';
import { numberOrNull } from '../shared/stored-values';
import { METRES_PER_FOOT } from '../shared/units';
import type { ListTexts } from '../ui/form/fields';
import { namedVelocityUnit, toFps, type VelocityUnit } from './export-units';
import { isPlausibleVelocity } from './velocity-filter';

/** The one reading of a written list of velocities, in its order. What is no number is passed over. */
export const parseVelocityList = (text: string | null | undefined): number[] =>
  (text?.match(/[^\s,;]+/g) ?? []).flatMap((piece) => numberOrNull(piece) ?? []);

/** What people write for a unit behind a velocity. */
const UNIT = String.raw` ?(?:fps|ft\/s|m\/s|mps)(?![a-z])`;
const UNITS = new RegExp(UNIT, 'gi');
const UNIT_AT_END = new RegExp(`${UNIT}(\\s*)$`, 'i');

/** A list that isn't in feet per second says so at its end: "832.5 831 m/s". So it is read alike wherever it waits. */
const NAMES: Record<VelocityUnit, string> = { fps: 'fps', mps: 'm/s' };

/** The unit that was written last; numbers without one are in the same as their neighbours. */
export const unitOfList = (text: string): VelocityUnit =>
  namedVelocityUnit(text.match(UNITS)?.at(-1) ?? '') ?? 'fps';

const namesUnit = (text: string): boolean => text.search(UNITS) >= 0;

/** The list as it stands in a field for this unit; one that was begun in another unit keeps its name. */
export const listShownIn = (text: string, unit: VelocityUnit): string => {
  // A space at the end stays: whoever types goes on behind it.
  const list = text.replace(UNIT_AT_END, '$1');
  if (namesUnit(list)) return text;
  if (unitOfList(text) === unit || list.trim() === '') return list;
  return namesUnit(text) ? text : `${text} ${NAMES.fps}`;
};

/** What was typed into a field for this unit. */
export const listTypedIn = (typed: string, unit: VelocityUnit): string =>
  unit === 'fps' || typed.trim() === '' || namesUnit(typed) ? typed : `${typed} ${NAMES[unit]}`;

/** The same numbers, as whoever meant the other unit would have said. */
export const withOtherUnit = (text: string): string =>
  `${text.replace(UNITS, '').trimEnd()} ${NAMES[unitOfList(text) === 'fps' ? 'mps' : 'fps']}`;

/** "2,712" is one velocity, and so is "2712,5": no rifle shoots at 2 or 5. */
const NUMBER = String.raw`\d,\d{3}(?!\d|,\d)|\d{3,},\d{1,2}(?!\d)|\d+(?:\.\d+)?(?=${UNIT})`;
const PIECES = new RegExp(`(?:${NUMBER})(?:${UNIT})?|[^\\s,;]+`, 'gi');
const IN_THOUSANDS = /^(\d),(\d{3})$/;

/** Each velocity of a list; one in another unit than the list keeps its own. */
function piecesOf(text: string, unit = unitOfList(text)): string[] {
  return (text.match(PIECES) ?? []).flatMap((piece) => {
    const bare = piece.replace(UNIT_AT_END, '');
    return namesUnit(piece) && unitOfList(piece) !== unit ? piece : bare || [];
  });
}

/** As it was written, in whichever unit. */
const numberOf = (piece: string): number | null =>
  numberOrNull(piece.replace(UNIT_AT_END, '').replace(IN_THOUSANDS, '$1$2').replace(',', '.'));

/** In feet per second, as every velocity is kept; null for what is no number. */
function fpsOf(piece: string, listUnit: VelocityUnit): number | null {
  const unit = namesUnit(piece) ? unitOfList(piece) : listUnit;
  const value = numberOf(piece);
  return value === null || unit === 'fps' ? value : roundTo(toFps(value, unit), 3);
}

function velocityOf(piece: string, listUnit: VelocityUnit): number | null {
  const fps = fpsOf(piece, listUnit);
  return fps !== null && isPlausibleVelocity(fps) ? fps : null;
}

/** What of a typed list becomes shots. All else stays in its field: a saved shot can't be mended. */
export const typedVelocities = (text = ''): number[] =>
  piecesOf(text).flatMap((piece) => velocityOf(piece, unitOfList(text)) ?? []);

/** A number at the end may still grow, and so may its unit. */
const UNFINISHED = /(^|[\s;])[\d.,]+ ?[a-z/]*$/i;

/** What somebody has to know of a list before it is saved; while they type, of what they have finished. */
export function velocityListProblem(text: string, isTyping = false): string | undefined {
  const unit = unitOfList(text);
  const finished = isTyping ? text.replace(UNIT_AT_END, '').replace(UNFINISHED, '') : text;
  const unread = piecesOf(finished, unit).filter((piece) => velocityOf(piece, unit) === null);
  return unread.length > 0
    ? `Not a velocity in ${NAMES[unit]}, and not saved: ${unread.join(', ')}`
    : undefined;
}

/** What is left of a list once an earlier state of it was saved. */
export function velocitiesLeft(text: string, saved: string): string {
  const held = piecesOf(saved).filter((piece) => velocityOf(piece, unitOfList(saved)) !== null);
  const left = piecesOf(text).filter((piece) => {
    const place = held.indexOf(piece);
    if (place >= 0) held.splice(place, 1);
    return place < 0;
  });
  const unit = unitOfList(text);
  return left.length > 0 && (unit === 'mps' || namesUnit(left.join(' ')))
    ? `${left.join(' ')} ${NAMES[unit]}`
    : left.join(' ');
}

/** All numbers of a list in feet per second, also what was misread; null for each that is none. */
export const readingsIn = (text: string): (number | null)[] =>
  piecesOf(text).map((piece) => fpsOf(piece, unitOfList(text)));

const unitCalled = (name: string): VelocityUnit => namedVelocityUnit(name) ?? 'fps';

/** To a tenth, as chronographs show it; what is no number stays as it was typed. */
const toldIn = (unit: VelocityUnit, fps: number | null, typed: string): string =>
  fps === null ? typed : String(roundTo(unit === 'mps' ? fps * METRES_PER_FOOT : fps, 1));

/** For a field that keeps its list in feet per second. */
export const VELOCITY_LIST: ListTexts = {
  shown: (stored, unitName) =>
    piecesOf(stored)
      .map((piece) => toldIn(unitCalled(unitName), fpsOf(piece, 'fps'), piece))
      .join(', '),

  entered(typed, unitName, before) {
    const unit = unitCalled(unitName);
    const list = listTypedIn(typed, unit);
    const known = piecesOf(before);
    const entered = piecesOf(list).map((piece) => {
      // What nobody has changed stays as exact as it was measured.
      const place = known.findIndex(
        (each) => toldIn(unit, fpsOf(each, 'fps'), each) === String(numberOf(piece)),
      );
      return place < 0 ? (fpsOf(piece, unitOfList(list)) ?? piece) : known.splice(place, 1);
    });
    return entered.join(', ');
  },

  note(typed, unitName) {
    const unit = unitCalled(unitName);
    const list = listTypedIn(typed, unit);
    const pieces = piecesOf(list);
    const isOpen = pieces.some((piece) => unitOfList(list) !== unit || /,/.test(piece) || namesUnit(piece));
    const told = pieces.map((piece) => toldIn(unit, fpsOf(piece, unitOfList(list)), piece));
    return isOpen ? `Counts as ${told.join(', ')} ${NAMES[unit]}.` : undefined;
  },
};
