import { roundTo } from '../../shared/numbers';
import { numberOrNull } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import { caseLengthOf } from '../cartridges/case-capacities';
import { doubtOf, otherMeaning } from './plausible';

/** What of a round is measured from the base of its case, in millimetres. */
const MEASURED = ['caseLengthMm', 'cbtoMm', 'coalMm'] as const;
export type MeasuredLength = (typeof MEASURED)[number];

export const isMeasuredLength = (name: string): name is MeasuredLength =>
  MEASURED.some((each) => each === name);

/** What a length is judged beside, as far as it is known. */
export interface RoundBeside extends Partial<Readonly<Record<MeasuredLength, unknown>>> {
  cartridge?: string;
  /** How long its bullet is, where somebody has said that. */
  bulletMm?: number;
}

/** Fired cases have grown by tenths, and are measured to be trimmed. */
const GROWN_MM = 0.3;
const TRIMMED_MM = 2.5;

/** Not even the longest of them stands so far out of its case. */
const BULLET_MM = 65;

/** What is itself a slip says nothing of the others; not a number where nothing else is known. */
const soundMm = (name: MeasuredLength, beside: RoundBeside): number =>
  doubtOf(name, beside[name]) ? Number.NaN : numberOrNull(beside[name]) || Number.NaN;

/** Why a length can't be that of such a round. Of a part that is longer than the whole, only the part is asked about. */
function misfit(name: MeasuredLength, mm: number, beside: RoundBeside): string | undefined {
  const { cartridge = '', bulletMm } = beside;
  const caseMm = caseLengthOf(cartridge) ?? Number.NaN;
  if (name !== 'caseLengthMm' && bulletMm && mm >= caseMm + bulletMm) {
    return `longer than the case of a ${cartridge} and its bullet together, ${roundTo(caseMm + bulletMm, 2)} mm`;
  }
  const whole = soundMm('coalMm', beside);
  if (name === 'coalMm') {
    if (mm <= caseMm) return `no longer than the case of a ${cartridge}`;
    return mm > caseMm + BULLET_MM ? `longer than any ${cartridge}` : undefined;
  }
  if (mm >= whole) return `no shorter than the whole round, whose COAL is ${whole} mm`;
  // A bullet is measured in front of its case, or hardly behind the mouth. What is shorter may be a charge of the next column.
  if (name === 'caseLengthMm' && mm > caseMm + GROWN_MM)
    return `longer than the case of a ${cartridge} may be, ${caseMm} mm`;
  return mm < caseMm - TRIMMED_MM ? `shorter than the case of a ${cartridge}, ${caseMm} mm` : undefined;
}

/** Why a length looks like a slip, by itself or beside the others of its round. */
export function roundLengthDoubt(
  name: MeasuredLength,
  value: unknown,
  beside: RoundBeside,
): Doubt | undefined {
  const mm = numberOrNull(value);
  if (!mm) return undefined;
  const parts = [soundMm('caseLengthMm', beside), soundMm('cbtoMm', beside)];
  const isWhole = (coal: number) => !parts.some((part) => part >= coal || part + BULLET_MM <= coal);
  const fits = (other: number) => !misfit(name, other, beside) && (name !== 'coalMm' || isWhole(other));
  const doubt = doubtOf(name, mm, { fits });
  const wrong = doubt ? undefined : misfit(name, mm, beside);
  if (!wrong) return doubt;
  const { question, instead } = otherMeaning(name, mm, fits);
  return { message: `${mm} mm is ${wrong}. ${question}`, instead };
}
