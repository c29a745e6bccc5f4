import { madeAt } from '../shared/ids';
import { localDateOnly, nowMs } from '../shared/times';

interface Shot {
  id: string;
  usedAt: string;
  /** When that was, where the id was made by a clock that was ahead. */
  enteredAt?: string;
}

/** The day that a shooter remembers: its `usedAt` may only tell the order. */
export const firedAt = ({ id, usedAt, enteredAt = usedAt }: Shot): string =>
  madeAt({ id, at: enteredAt < usedAt ? enteredAt : usedAt });

const EVER = '9999';

/** When a shot was entered, which may be years after its day. Ids of other makers don't say. */
export const enteredAt = ({ id, enteredAt }: Pick<Shot, 'id' | 'enteredAt'>): string =>
  enteredAt ?? madeAt({ id, at: EVER });

/** Whether only the day of a shot is known, because it was recorded on a later one. */
export function isOnlyDayKnown(shot: Shot): boolean {
  const at = enteredAt(shot);
  return at !== EVER && localDateOnly(new Date(at)) > localDateOnly(new Date(shot.usedAt));
}

/** When it was fired, in the words of the phone's own language; of an earlier day, nobody has said the hour. */
export function firedAtText(shot: Shot): string {
  const time = new Date(firedAt(shot));
  const year = time.getFullYear() === new Date(nowMs()).getFullYear() ? undefined : 'numeric';
  const clock = isOnlyDayKnown(shot) ? {} : ({ hour: '2-digit', minute: '2-digit' } as const);
  return time.toLocaleString([], { year, day: 'numeric', month: 'short', ...clock }).toUpperCase();
}
