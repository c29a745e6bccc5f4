// Whether two names mean one powder, or one bullet, is asked in several places, and a thumb may slip: the last word counts.

export interface SaidOfTwo {
  names: readonly [name: string, other: string];
  isSame: boolean;
}

/** How answers of one kind are read. */
interface Kind {
  saidIn(answer: string): readonly SaidOfTwo[];
  isOne(name: string, other: string): boolean;
}

/** The answers kept so far that say the opposite of new ones. */
export function contradictedBy(
  said: readonly string[],
  kept: readonly string[],
  { saidIn, isOne }: Kind,
): string[] {
  const now = said.flatMap(saidIn);
  const isOpposite = ({ names: [name, other], isSame }: SaidOfTwo) =>
    now.some(
      ({ names: [one, two], isSame: isSameNow }) =>
        isSame !== isSameNow &&
        ((isOne(name, one) && isOne(other, two)) || (isOne(name, two) && isOne(other, one))),
    );
  return now.length === 0 ? [] : kept.filter((answer) => saidIn(answer).some(isOpposite));
}
