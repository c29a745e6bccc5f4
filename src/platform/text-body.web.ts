import { nextTurn, systemTimers } from '../shared/timers';
import type { TextBody } from './text-body';

/** The browser copies a text at once, and a record of 10 MB would hold up the screen for a tenth of a second. */
export const LONGEST_COPY = 200_000;

/** The text is joined outside of the page: there, one of 30 MB would hold up a cheap phone's screen for two seconds. */
export const textBody = (async (parts) => {
  const copied: Blob[] = [];
  let next: string[] = [];
  let length = 0;
  for (const part of parts) {
    next.push(part);
    length += part.length;
    if (length < LONGEST_COPY) continue;
    copied.push(new Blob(next));
    next = [];
    length = 0;
    await nextTurn(systemTimers);
  }
  return new Blob([...copied, ...next]);
}) satisfies TextBody;

/** The same for a text that is in one piece already. */
export function wholeTextBody(text: string): Promise<Blob> {
  const parts: string[] = [];
  for (let start = 0; start < text.length; ) {
    let end = Math.min(start + LONGEST_COPY, text.length);
    const last = text.charCodeAt(end - 1);
    // Both halves of a character that takes two code units belong to one part.
    if (end < text.length && last >= 0xd800 && last < 0xdc00) end -= 1;
    parts.push(text.slice(start, end));
    start = end;
  }
  return textBody(parts);
}
