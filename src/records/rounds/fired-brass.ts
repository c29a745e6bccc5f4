// How often cases were fired is a state of their lot, and no name of it: "Norvik, lot 1, 3x fired". Each batch keeps its own.

const TIMES = String.raw`(?:\d+\s*(?:x|×|times?)|once|twice|never)`;
const FIRED = [
  String.raw`${TIMES}[\s-]*(?:fired|shot|reloaded)?`,
  String.raw`fired\s+${TIMES}`,
  String.raw`\d+(?:st|nd|rd|th)?\s+(?:firings?|reloads?)`,
  'unfired',
  'virgin',
  String.raw`new(?=\s*(?:[,;)]|$))`,
].join('|');
const STATE = new RegExp(String.raw`(?<![a-z\d])(?:${FIRED})(?![a-z\d])`, 'i');
const STATE_BEHIND = new RegExp(String.raw`[\s,;(]*${STATE.source}\)?`, 'i');

/** "3x fired"; empty where nobody has said it. */
export const firingsIn = (brass: string): string => brass.match(STATE)?.[0] ?? '';

/** "Norvik, lot 1" */
export const withoutFirings = (brass: string): string => brass.replace(STATE_BEHIND, '').trim();

/** What cases are called by now, as often fired as was said of them then. */
export function asFiredThen(now: string, then: string): string {
  const firings = firingsIn(then);
  if (firings === firingsIn(now)) return now;
  if (!firings) return withoutFirings(now);
  return firingsIn(now) ? now.replace(STATE, () => firings) : `${now}, ${firings}`;
}
