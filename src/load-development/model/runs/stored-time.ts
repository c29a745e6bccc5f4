const MIDNIGHT = 'T00:00:00.000Z';
const STORED = /^\d{4}-\d{2}-\d{2}/;

/**
 * A stored moment, or only its day where nobody has said more: that is stored as its midnight in UTC. Empty for what an older release let
 * somebody store in its place.
 */
export function dayOrMoment(stored: string | null): string {
  const time = new Date(stored ?? '');
  if (!stored || !STORED.test(stored) || Number.isNaN(time.getTime())) return '';
  const moment = time.toISOString();
  return moment.endsWith(MIDNIGHT) ? moment.slice(0, -MIDNIGHT.length) : moment;
}
