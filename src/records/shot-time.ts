import { type Entered, madeAt } from '../shared/ids';
import { dayText, localDateOnly, nowMs } from '../shared/times';

/** What a notebook without any date tells. */
export const UNKNOWN_DAY = 'unknown day';

interface Shot extends Entered {
  usedAt: string;
  snapshot?: {
    /** "spring '22": all that its shooter knows of its day. Its `usedAt` is one that this can mean. */
    writtenDay?: string;
  };
}

/** The day that a shooter remembers: its `usedAt` may only tell the order. */
export const firedAt = ({ id, usedAt, enteredAt }: Shot): string => madeAt({ id, at: usedAt, enteredAt });

/** "YYYY-MM-DD" */
export const firedOn = (shot: Shot): string => localDateOnly(new Date(firedAt(shot)));

const EVER = '9999';

/** When a shot or what else is sealed was entered, which may be years after its day. Ids of other makers don't say. */
export const enteredAt = ({ id, enteredAt }: Entered): string => enteredAt ?? madeAt({ id, at: EVER });

/** The same of a shot; where nobody knows when it was entered, it was on its own day. */
export const recordedAt = (shot: Shot): string => {
  const at = enteredAt(shot);
  return at === EVER ? firedAt(shot) : at;
};

/** What a shot keeps that is noted anew, perhaps days later: by its new id alone, it would be one of an earlier day. */
export function entryOf(shot: Entered): Pick<Entered, 'enteredAt'> {
  const at = enteredAt(shot);
  return at === EVER ? {} : { enteredAt: at };
}

/** Whether only the day of a shot is known, because it was recorded on a later one. */
export function isOnlyDayKnown(shot: Shot): boolean {
  const at = enteredAt(shot);
  return at !== EVER && localDateOnly(new Date(at)) > localDateOnly(new Date(shot.usedAt));
}

/** "14 May", or "spring '22" where nobody knows more. */
export const dayFiredText = (shot: Shot): string => shot.snapshot?.writtenDay ?? dayText(firedAt(shot));

/** "in spring '22", also where somebody wrote "in" themselves */
export const whenWrittenText = (writtenDay: string): string =>
  writtenDay === UNKNOWN_DAY ? `on an ${UNKNOWN_DAY}` : `in ${writtenDay.replace(/^in\s+/i, '')}`;

/** "on 14 May", "in spring '22" */
export function whenFiredText(shot: Shot): string {
  const { writtenDay } = shot.snapshot ?? {};
  return writtenDay ? whenWrittenText(writtenDay) : `on ${dayFiredText(shot)}`;
}

/** When it was fired, in the words of the phone's own language; of an earlier day, nobody has said the hour. */
export function firedAtText(shot: Shot): string {
  const { writtenDay } = shot.snapshot ?? {};
  if (writtenDay) return writtenDay.toUpperCase();
  const time = new Date(firedAt(shot));
  const year = time.getFullYear() === new Date(nowMs()).getFullYear() ? undefined : 'numeric';
  const clock = isOnlyDayKnown(shot) ? {} : ({ hour: '2-digit', minute: '2-digit' } as const);
  return time.toLocaleString([], { year, day: 'numeric', month: 'short', ...clock }).toUpperCase();
}
