import { isoTimeOrNull } from '../../shared/record-integrity';

const TYPED_TIME = /^(\d{4}-\d{2}-\d{2})(?:[T ]+(\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?) ?(Z|[+-]\d{2}:\d{2})?)?$/i;

/** A recorded time as all phones read it: without a zone it is UTC. Null when it can't be read. */
export function utcTime(text: string | null | undefined): string | null {
  const [, day, clock = '00:00', zone = 'Z'] = TYPED_TIME.exec(text?.trim() ?? '') ?? [];
  return day ? isoTimeOrNull(`${day}T${clock}${zone.toUpperCase()}`) : null;
}

/** The first of these times that can be read: the owner types some of them, and "Saturday" is none. */
export function firstTime(...times: readonly (string | null | undefined)[]): string {
  for (const text of times) {
    const time = utcTime(text);
    if (time) return time;
  }
  throw new Error('The record has no time that can be read.');
}
