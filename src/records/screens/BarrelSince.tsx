/*
 * Asks what was shot first with a new barrel, and moves the barrel's change to fit the answer. The
 * current choice is derived from the stored time of the change, so no state is held here. Nothing
 * is shown without a former barrel or without anything shot.
 */
import { dayText } from '../../shared/times';
import { DropdownField } from '../../ui/DropdownField';
import { onSince, shotAround, withBarrelSince } from '../barrel-since';
import type { RifleProfile } from '../record-types';
import type { RecordScreenProps } from './record-screen';

/** The last ones before and after the change: nobody looks further for it. */
const NEAR = 10;
const NOTHING = 'nothing';

interface BarrelSinceProps extends Pick<RecordScreenProps, 'document' | 'documents' | 'firedRuns'> {
  rifle: RifleProfile | undefined;
}

/** Whoever tells of a new barrel later than they shot with it says here what was shot first. */
export function BarrelSince({ rifle, document, documents, firedRuns }: BarrelSinceProps) {
  const since = rifle?.formerBarrels?.at(-1)?.until;
  if (!rifle || !since) return null;
  const shot = shotAround(rifle, document, firedRuns?.().get(rifle.id));
  if (shot.length === 0) return null;
  // Finding the first one at or after the change relies on the list running from oldest to newest.
  const after = shot.findIndex(({ until }) => until >= since);
  const place = after < 0 ? shot.length : after;
  // Values are indexes into the whole list, so they are set before slicing. With 30 entries and
  // the change at 12, entries 2 to 21 are offered, newest first.
  const choices = shot
    .map(({ name, until }, i) => ({ value: `${i}`, label: `${dayText(until)}: ${name}` }))
    .slice(Math.max(0, place - NEAR), place + NEAR)
    .reverse();
  const choose = (value: string) => {
    // "nothing" becomes NaN, which finds no entry, so no time is passed on.
    const first = shot[Number(value)];
    const on = first ? onSince(first, shot) : undefined;
    documents.update((current) => ({
      ...current,
      rifles: current.rifles.map((each) => (each.id === rifle.id ? withBarrelSince(each, on) : each)),
    }));
  };
  return (
    <DropdownField
      choices={[{ value: NOTHING, label: 'Nothing yet' }, ...choices]}
      label="What did you shoot first with the new barrel?"
      onChange={choose}
      value={after < 0 ? NOTHING : `${after}`}
    />
  );
}
