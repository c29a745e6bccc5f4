/** "Harrier" and "Harier", "Kestrel N7" and "Kestral N7": one letter, or two that changed places. Another digit is another powder. */
export function isSlip(one: string, other: string): boolean {
  if (Math.min(one.length, other.length) < 5) return false;
  const [ends, otherEnds] = withoutSameStart(one, other).map(reversed) as [string, string];
  const [rest, otherRest] = withoutSameStart(ends, otherEnds);
  if (/\d/.test(rest + otherRest)) return false;
  return Math.max(rest.length, otherRest.length) < 2 || (rest.length === 2 && rest === reversed(otherRest));
}

const reversed = (text: string): string => [...text].reverse().join('');

function withoutSameStart(one: string, other: string): [string, string] {
  let at = 0;
  while (at < one.length && one[at] === other[at]) at += 1;
  return [one.slice(at), other.slice(at)];
}
