import { memo } from 'react';
import type { DocumentChange } from '../../document/document-store';
import { dayText } from '../../shared/times';
import { listed } from '../../shared/words';
import { DropdownField } from '../../ui/DropdownField';
import { lastChanges, type MountedChange, onSince, shotAround, withMountedSince } from '../mounted-since';
import type { RifleProfile } from '../record-types';
import type { RecordScreenProps } from './record-screen';

/** The last ones before and after the change: nobody looks further for it. */
const NEAR = 10;
const NOTHING = 'nothing';

interface MountedSinceProps extends Pick<RecordScreenProps, 'document' | 'firedRuns'> {
  rifle: RifleProfile | undefined;
  onSay(change: DocumentChange): void;
}

/**
 * Whoever tells of a new scope or barrel later than they shot with it says here what was shot first. Years of shots are looked through for
 * that, and not with every key that is typed into the form around it.
 */
export const MountedSince = memo(function MountedSince({ rifle, ...asked }: MountedSinceProps) {
  if (!rifle) return null;
  return lastChanges(rifle).map((change) => (
    <FirstShot {...asked} change={change} key={change.parts.join()} rifle={rifle} />
  ));
});

interface FirstShotProps extends MountedSinceProps {
  rifle: RifleProfile;
  change: MountedChange;
}

function FirstShot({ rifle, change, document, firedRuns, onSay }: FirstShotProps) {
  const shot = shotAround(rifle, change, document, firedRuns?.().get(rifle.id));
  if (shot.length === 0) return null;
  const after = shot.findIndex(({ until }) => until >= change.since);
  const place = after < 0 ? shot.length : after;
  const choices = shot
    .map(({ name, until }, i) => ({ value: `${i}`, label: `${dayText(until)}: ${name}` }))
    .slice(Math.max(0, place - NEAR), place + NEAR)
    .reverse();
  const choose = (value: string) => {
    const since = onSince(shot[Number(value)], shot, change);
    onSay((current) => ({
      ...current,
      rifles: current.rifles.map((each) =>
        each.id === rifle.id ? withMountedSince(each, change, since) : each,
      ),
    }));
  };
  const all = [{ value: NOTHING, label: 'Nothing yet' }, ...choices];
  const known = after < 0 ? NOTHING : `${after}`;
  return (
    <DropdownField
      choices={all}
      label={`What did you shoot first with the new ${listed(change.parts)}?`}
      onChange={choose}
      placeholder={all.find(({ value }) => value === known)?.label}
      value={change.isSaid ? known : ''}
    />
  );
}
