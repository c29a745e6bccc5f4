import { isSameContent } from '../../shared/same-content';
import { type FieldProblem, type FormField, ownUnitOf } from './fields';
import { toldWithSide } from './sides';
import { asItCounts } from './typed-number';

/** What to ask of a text whose record says something else `now`, because that was changed after the text was typed. */
export function overtakenDoubt(field: FormField, typed: string, now: string): FieldProblem | undefined {
  if (isSameValue(field, typed, now)) return undefined;
  const [told, kept] = [now, typed].map((text) => toldIn(field, text));
  return {
    key: field.key,
    message: `This was changed to ${told ?? 'nothing'} after you had entered ${kept ?? 'nothing'}. Which one is right?`,
    mayStand: true,
    isFault: true,
    isPassing: true,
    answer: { label: told ? `CHANGE TO ${told}` : 'LEAVE IT EMPTY', enters: now },
    kept: kept ? `KEEP ${kept}` : 'KEEP IT EMPTY',
  };
}

/** "42.0" says what "42" does. */
function isSameValue({ read }: FormField, typed: string, now: string): boolean {
  try {
    return typed.trim() === now.trim() || isSameContent(read(typed), read(now));
  } catch {
    return false;
  }
}

/** The value with its unit, side or name; none of an empty field. */
function toldIn(field: FormField, text: string): string | undefined {
  const { options, sides, suffix } = field;
  if (!text.trim()) return undefined;
  // What can't be chosen any more has no name here.
  if (options) return options.find(({ value }) => value === text)?.label ?? 'another one';
  const unit = suffix ?? ownUnitOf(field);
  return [sides ? toldWithSide(text, sides) : asItCounts(text), unit].filter(Boolean).join('\u00a0');
}
