import { isOneByAnswer, type NamedParts } from '../charges/names/one-by-answer';
import { calledAnew, isAmong } from '../parts/part-names';

/**
 * A load as it was, with the names that its powder and bullet are about to get, where its owner has said that both mean one: what was found out
 * with it is true by either name, and is asked about by none.
 */
export const calledAsSaid = <Load extends NamedParts | undefined>(
  stored: Load,
  now: NamedParts,
  answers: readonly string[] = [],
): Load =>
  (['powder', 'bullet'] as const).reduce(
    (load, part) =>
      load && !isAmong([load[part]], now[part]) && isOneByAnswer(part, load, now, answers)
        ? calledAnew(load, part, now[part])
        : load,
    stored,
  );
