import { recordFingerprint } from '../../shared/record-integrity';
import { compareText } from '../../shared/text-order';

/** What a session's logs have in common: events are only ever added, and never change. */
export interface ChronographEvent {
  id: string;
  sequence: number;
  at: string;
  /** Events of older releases may lack it. */
  recordFingerprint?: string;
}

export function chronographEventFingerprint(event: ChronographEvent): string {
  return recordFingerprint({ ...event, recordFingerprint: undefined });
}

/** The event with its fingerprint; refuses one whose content isn't what its fingerprint was taken of. */
export function normalizeFingerprintedChronographEvent<Event extends ChronographEvent>(
  event: Event,
  label: string,
): Event & { recordFingerprint: string } {
  const fingerprint = chronographEventFingerprint(event);
  if (event.recordFingerprint && event.recordFingerprint !== fingerprint) {
    throw new Error(`${label} ${event.id} fingerprint does not match its immutable content.`);
  }
  return { ...event, recordFingerprint: fingerprint };
}

/** The events of two copies of one log, each once, in the order in which they first appear. */
export function mergeImmutableChronographEvents<Event extends ChronographEvent>(
  first: readonly Event[],
  second: readonly Event[],
  label: string,
): (Event & { recordFingerprint: string })[] {
  const merged = new Map<string, Event & { recordFingerprint: string }>();
  for (const stored of [...first, ...second]) {
    const event = normalizeFingerprintedChronographEvent(stored, label);
    const known = merged.get(event.id);
    if (known && known.recordFingerprint !== event.recordFingerprint) {
      throw new Error(
        `${label} ${event.id} has conflicting immutable content on two devices. Merge stopped.`,
      );
    }
    if (!known) merged.set(event.id, event);
  }
  return [...merged.values()];
}

/** Two phones may each have added an event with the same number. */
export const inSequence = (a: ChronographEvent, b: ChronographEvent): number =>
  a.sequence - b.sequence || compareText(a.at, b.at) || compareText(a.id, b.id);

/** When a record last changed: its own word, unless one of its events came later. */
export function latestTime(recordTime: string, events: readonly ChronographEvent[]): string {
  return [recordTime, ...events.map(({ at }) => at)].sort().at(-1)!;
}
