import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, textOf } from '../../shared/stored-values';

/** A text by its lines, or a list by its values. */
type Lines = readonly unknown[];

/**
 * Members to which people add a line or value, and from which they take one. Neither of two versions takes the other's
 * place: what was added to either stands, and what was taken out of either is gone.
 */
const MET_LINE_BY_LINE: readonly string[] = ['notes', 'acceptedVelocitiesFps', 'rejectedVelocitiesFps'];

export const isMetLineByLine = (member: string): boolean => MET_LINE_BY_LINE.includes(member);

const linesOf = (value: unknown): Lines =>
  typeof value === 'string' ? (value === '' ? [] : value.split('\n')) : listOf(value);

const countIn = (lines: Lines, line: unknown): number => lines.filter((other) => other === line).length;

/** The lines of one version that another one lacks. */
export const linesLackedBy = (other: unknown, version: unknown): Lines => {
  const [lines, others] = [version, other].map(linesOf) as [Lines, Lines];
  return [...new Set(lines)].filter((line) => countIn(lines, line) > countIn(others, line));
};

/** The earlier version with what was added to the later one, each line where it stood. */
function withAdded(earlier: Lines, later: Lines): Lines {
  const joined = [...earlier];
  let at = 0;
  for (const line of later) {
    const next = joined.indexOf(line, at);
    if (next < 0 && countIn(joined, line) >= countIn(later, line)) continue;
    if (next < 0) {
      while (at < joined.length && !later.includes(joined[at])) at += 1;
      joined.splice(at, 0, line);
    } else at = next;
    at += 1;
  }
  return joined;
}

interface Version {
  value: unknown;
  /** Whether a line that only the other version has once stood in this one, too. */
  hasTakenOut(line: unknown): boolean;
}

/** Two versions as one, which is either of them if that says it all. */
export function meetLines(earlier: Version, later: Version): unknown {
  const staying = (own: Version, other: Version) => {
    const gone = linesLackedBy(other.value, own.value).filter(other.hasTakenOut);
    return linesOf(own.value).filter((line) => !gone.includes(line));
  };
  const lines = withAdded(staying(earlier, later), staying(later, earlier));
  const values = [later.value, earlier.value];
  const joined = values.some(Array.isArray) ? lines : lines.join('\n');
  return values.find((value) => isSameContent(value, joined)) ?? joined;
}

/** What two people have made of one text. */
export function meetTexts(base: string, earlier: string, later: string): string {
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
