/** A new record id: its kind, the time and a random part, so that phones working offline don't collide. */
export function makeId(prefix = 'item'): string {
  const random = Math.random().toString(36).slice(2, 10);
  return `${prefix}-${Date.now().toString(36)}-${random}`;
}
