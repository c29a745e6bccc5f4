import { isSameContent } from '../../shared/same-content';
import { type FieldProblem, type FormField, ownUnitOf } from './fields';
import { toldWithSide } from './sides';
import { asItCounts } from './typed-number';
import { namesUnit } from './typed-unit';

/** What was entered as one, and changed elsewhere since: the texts of its fields by now, and those that stand here. */
export interface Overtaken {
  /** The first one asks for all. */
  keys: readonly string[];
  now: readonly string[];
  here: readonly string[];
}

/** What to ask where the record says something else `now`, because that was changed after these texts were entered. */
export function overtakenDoubt(
  fields: readonly FormField[],
  { now, here }: Pick<Overtaken, 'now' | 'here'>,
): FieldProblem | undefined {
  const [first] = fields;
  if (!first || fields.every((field, i) => isSameValue(field, here[i] ?? '', now[i] ?? ''))) return undefined;
  // A unit that is chosen before its number is told behind it.
  const isChosen = (i: number) => Number(fields[i]?.options !== undefined);
  const order = [...fields.keys()].sort((a, b) => isChosen(a) - isChosen(b));
  const [told, kept] = [now, here].map((texts) =>
    order.flatMap((i) => toldInField(fields[i]!, texts[i] ?? '') ?? []).join(' '),
  );
  return {
    key: first.key,
    message: `This was changed to ${told || 'nothing'} meanwhile, and here stands ${kept || 'nothing'}. Which one is right?`,
    mayStand: true,
    isFault: true,
    isPassing: true,
    answer: { label: told ? `CHANGE TO ${told}` : 'LEAVE IT EMPTY', enters: now[0] ?? '' },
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
export function toldInField(field: FormField, text: string): string | undefined {
  const { options, sides, suffix } = field;
  if (!text.trim()) return undefined;
  // What can't be chosen any more has no name here.
  if (options) return options.find(({ value }) => value === text)?.label ?? 'another one';
  const unit = suffix ?? ownUnitOf(field);
  const said = sides ? toldWithSide(text, sides) : asItCounts(text);
  return [said, namesUnit(text, unit) ? '' : unit].filter(Boolean).join('\u00a0');
}
