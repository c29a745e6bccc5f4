import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, textOf } from '../../shared/stored-values';

/** A text by its lines, or a list by its values. */
type Lines = readonly unknown[];

/**
 * Members to which people add a line or value, and from which they take one. Neither of two versions takes the other's
 * place: what was added to either stands, and what was taken out of either is gone.
 */
const MET_LINE_BY_LINE: readonly string[] = [
  'notes',
  'names',
  'acceptedVelocitiesFps',
  'rejectedVelocitiesFps',
];

export const isMetLineByLine = (member: string): boolean => MET_LINE_BY_LINE.includes(member);

const linesOf = (value: unknown): Lines =>
  typeof value === 'string' ? (value === '' ? [] : value.split('\n')) : listOf(value);

const countIn = (lines: Lines, line: unknown): number => lines.filter((other) => other === line).length;

/** The lines of one version that another one lacks. */
export const linesLackedBy = (other: unknown, version: unknown): Lines => {
  const [lines, others] = [version, other].map(linesOf) as [Lines, Lines];
  return [...new Set(lines)].filter((line) => countIn(lines, line) > countIn(others, line));
};

/** How many lines both have in the same order, from each pair of places on. */
function linesInCommon(one: Lines, other: Lines): number[][] {
  const common = Array.from({ length: one.length + 1 }, () => Array<number>(other.length + 1).fill(0));
  for (let i = one.length - 1; i >= 0; i -= 1) {
    for (let j = other.length - 1; j >= 0; j -= 1) {
      const isSame = one[i] === other[j];
      common[i]![j] = isSame ? common[i + 1]![j + 1]! + 1 : Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
    }
  }
  return common;
}

interface Version {
  value: unknown;
  /** Whether a line that only the other version has once stood in this one, too. */
  hasTakenOut(line: unknown): boolean;
}

/** Two versions as one, which is either of them if that says it all. Each line stays where it stood. */
export function meetLines(earlier: Version, later: Version): unknown {
  const [first, second] = [earlier, later].map(({ value }) => linesOf(value)) as [Lines, Lines];
  const takenByLater = linesLackedBy(second, first).filter(later.hasTakenOut);
  const takenByEarlier = linesLackedBy(first, second).filter(earlier.hasTakenOut);
  const isMoved = (line: unknown) => line !== '' && countIn(first, line) >= countIn(second, line);
  const common = linesInCommon(first, second);
  const lines: unknown[] = [];
  let [i, j] = [0, 0];
  const isLaterNext = () => {
    if (i === first.length || j === second.length) return i === first.length;
    const [ifLater, ifEarlier] = [common[i]![j + 1]!, common[i + 1]![j]!];
    // What was written in place of a line stands there.
    return ifLater > ifEarlier || (ifLater === ifEarlier && i > 0 && takenByLater.includes(first[i - 1]));
  };
  while (i < first.length || j < second.length) {
    const [own, other] = [first[i], second[j]];
    if (own === other) {
      lines.push(own);
      i += 1;
      j += 1;
    } else if (isLaterNext()) {
      if (!takenByEarlier.includes(other) && !isMoved(other)) lines.push(other);
      j += 1;
    } else {
      if (!takenByLater.includes(own)) lines.push(own);
      i += 1;
    }
  }
  const values = [later.value, earlier.value];
  const joined = values.some(Array.isArray) ? lines : lines.join('\n');
  return values.find((value) => isSameContent(value, joined)) ?? joined;
}

/** What two people have made of one text. */
export function meetTexts(base: string, earlier: string, later: string): string {
  // Whoever only puts lines in another order has changed them, too.
  if (earlier === base) return later;
  if (later === base) return earlier;
  const versionOf = (value: string): Version => {
    const gone = linesLackedBy(value, base);
    return { value, hasTakenOut: (line) => gone.includes(line) };
  };
  return textOf(meetLines(versionOf(earlier), versionOf(later)));
}

/** The notes in a form that was begun with others than stand there now: what was typed, and what has arrived. */
export function notesMet<Form extends object>(begun: Form, now: Form, typed: Form): object {
  const [base, theirs, mine] = [begun, now, typed].map((form) => membersOf(form).notes);
  return typeof mine === 'string' ? { notes: meetTexts(textOf(base), textOf(theirs), mine) } : {};
}
