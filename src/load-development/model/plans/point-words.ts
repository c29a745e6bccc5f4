import { textOf } from '../../../shared/stored-values';
import { counted } from '../../../shared/words';
import type { DevelopmentTestPoint } from '../records/plan-types';
import { developmentQuantityLabel, quantityText } from '../values/quantity';
import { isNoWeight } from './units';

// What the owner writes at a point may read like a charge. So it stands in quotes wherever a charge stands, too.

type Point = Pick<DevelopmentTestPoint, 'quantity' | 'value' | 'unit' | 'label'>;

export interface Varied {
  text: string;
  /** Whether the owner could have written anything there. */
  isOwnWords?: boolean;
}

/** What was entered there. Words have no unit, whatever was chosen for numbers: "Match gr". */
export function enteredAt({ quantity, value, unit }: Omit<Point, 'label'>): string {
  const unitOfText = /\p{L}/u.test(textOf(value)) ? '' : (unit ?? '');
  return developmentQuantityLabel(quantity, `${textOf(value)} ${unitOfText}`).trim();
}

/** What was changed at a test point; its label where nothing was entered. */
export function variedAt({ label, ...point }: Point): Varied {
  const { quantity, value } = point;
  const isCharge = quantity?.semantic === 'powder_charge';
  const isMeasure = isCharge || (quantity && isNoWeight(quantity.unit));
  const entered = quantity ? quantityText(quantity) : enteredAt(point);
  const text = textOf(value).trim() || quantity ? entered : label;
  return { text, isOwnWords: !isMeasure && !isByTheApp(text) };
}

/** Nobody has called the point anything. */
export const isByTheApp = (label: string): boolean => /^Point \d+$/.test(label);

export const quoted = (words: string): string => `“${words}”`;

/** "20 thou", "42.3 gr" of a charge ladder, and "“CCI 450”". */
export function variedText(point: Point): string {
  const { text, isOwnWords } = variedAt(point);
  return isOwnWords ? quoted(text) : text;
}

/** Some labels repeat what was changed there, as it was typed: "42,3 gr". */
const isOwnLabel = (label: string, { text, isOwnWords }: Varied): boolean =>
  !isByTheApp(label) && (isOwnWords || ![label, label.replace(',', '.')].includes(text));

/** "Point 2", or what the owner calls it: "“Cold barrel”". */
export function labelText(label: string, varied: Varied): string {
  if (isOwnLabel(label, varied)) return quoted(label);
  return isByTheApp(label) ? label : varied.text;
}

/** What the owner wrote at these points, as it may stand in a sentence about them. */
export const ownWords = (points: readonly Point[]): string[] =>
  points.flatMap((point) => {
    const varied = variedAt(point);
    return [
      ...(varied.isOwnWords ? [varied.text] : []),
      ...(isOwnLabel(point.label, varied) ? [point.label] : []),
    ];
  });

/** "40 gr to 42.4 gr, 35 shots": what tells two plans of one name apart. Empty until something is to be tested. */
export function testedText(testPoints: readonly (Point & { shotsPlanned: number })[]): string {
  const values = testPoints.filter((point) => point.quantity || point.value !== null).map(variedText);
  if (values.length === 0) return '';
  const ends = [...new Set([values[0], values.at(-1)])].join(' to ');
  return `${ends}, ${counted(
    testPoints.reduce((sum, { shotsPlanned }) => sum + shotsPlanned, 0),
    'shot',
  )}`;
}
