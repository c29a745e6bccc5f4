/**
 * Adds to a history whatever agrees with it; the rest comes back. `add` fails when the history and the entries
 * contradict each other. An entry may lean on those before it.
 */
export function addAgreeing<History, Entry>(
  history: History,
  entries: readonly Entry[],
  add: (history: History, entries: readonly Entry[]) => History,
): { history: History; contradicting: readonly Entry[] } {
  if (entries.length === 0) return { history, contradicting: [] };
  try {
    return { history: add(history, entries), contradicting: [] };
  } catch {
    if (entries.length === 1) return { history, contradicting: entries };
  }
  // Few contradict, so halves find them quickly.
  const middle = entries.length >> 1;
  const first = addAgreeing(history, entries.slice(0, middle), add);
  const second = addAgreeing(first.history, entries.slice(middle), add);
  return { history: second.history, contradicting: [...first.contradicting, ...second.contradicting] };
}
