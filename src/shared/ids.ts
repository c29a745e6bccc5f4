import { nowMs } from './times';

/** A new record id: its kind, the time and a random part, so that phones working offline don't collide. */
export function makeId(prefix = 'item'): string {
  const random = Math.random().toString(36).slice(2, 10);
  return `${prefix}-${nowMs().toString(36)}-${random}`;
}

export interface Entered {
  id: string;
  /** When that was, where the clock that the id was made by was ahead. */
  enteredAt?: string;
}

/**
 * When something was really made. Where a clock was ahead, the times of what follows only tell the order, perhaps for a
 * year; the id tells what the clock said.
 */
export function madeAt({ id, at, enteredAt = at }: Entered & { at: string }): string {
  const [, made] = /-([0-9a-z]{8})-[0-9a-z]{1,8}$/.exec(id) ?? [];
  const time = made ? new Date(Number.parseInt(made, 36)).toISOString() : at;
  return [at, enteredAt, time].sort()[0]!;
}
