import { memo, useState } from 'react';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { type AskedInForm, withAnswers } from '../../records/forms/save-answers';
import type { RifleProfile } from '../../records/record-types';
import { lastChanges, type MountedChange } from '../../records/rifle/mounted-since';
import { grouped } from '../../shared/grouped';
import { dayText, localDateOnly } from '../../shared/times';
import { counted, listed } from '../../shared/words';
import { DropdownField } from '../../ui/DropdownField';
import { dayShotText } from '../shots/result-texts';
import { createFiredRuns, onSince, type Shooting, shotAround } from '../shots/scope/first-shot';
import { scopeQuestion, whatFirst, withFirstShot } from '../shots/scope/scope-question';

/** The last days before and after the change: nobody looks further for it. */
const NEAR = 10;
const NOTHING = 'nothing';
const ALL = 'all';

/**
 * Whoever tells of a new scope or barrel later than they shot with it says here what was shot first. Years of shots are looked through for
 * that, and not with every key that is typed into the form around it.
 */
export const MountedSince = memo(function MountedSince({
  rifleId,
  answers,
  answer,
}: AskedInForm & { rifleId: string }) {
  const answered = withAnswers(answers);
  const kept = useDocument((document) => answered(document).rifles.find(({ id }) => id === rifleId));
  const asked = useDocument((document) => kept && scopeQuestion(answered(document), kept));
  if (!kept) return null;
  const rifle = asked?.rifle ?? kept;
  return lastChanges(rifle).map((change) => (
    <FirstShot
      answer={answer}
      change={change}
      isAsked={change.since === asked?.change.since}
      isOnlyShown={rifle !== kept}
      key={change.parts.join()}
      rifle={rifle}
    />
  ));
});

interface FirstShotProps extends Pick<AskedInForm, 'answer'> {
  rifle: RifleProfile;
  change: MountedChange;
  /** There is a reason to: what counts until then is no answer. */
  isAsked: boolean;
  /** Only shots speak for it: the record of then may have been wrong. */
  isOnlyShown: boolean;
}

function FirstShot({ rifle, change, isAsked, isOnlyShown, answer }: FirstShotProps) {
  const calibration = useDocument((document) => document.calibration);
  const chronographSessions = useDocument((document) => document.chronographSessions);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  const runs = useStore(useSubject(createFiredRuns), ({ byRifle }) => byRifle);
  const [openDay, setOpenDay] = useState<string | null>(null);
  const shot = shotAround(rifle, change, { calibration, chronographSessions, loads }, runs().get(rifle.id));
  if (shot.length === 0) return null;
  const days = [...grouped(shot, dayOf)];
  const known = shot.find(({ until }) => until >= change.since);
  const knownDay = known ? dayOf(known) : NOTHING;
  const place = known ? days.findIndex(([day]) => day === knownDay) : days.length;
  const choices = days
    .map(([day, ofDay]) => ({ value: day, label: `${dayText(ofDay[0]!.until)}: ${namesOf(ofDay)}` }))
    .slice(Math.max(0, place - NEAR), place + NEAR)
    .reverse();
  const all = [
    { value: NOTHING, label: 'Nothing yet' },
    ...(isOnlyShown ? [{ value: ALL, label: 'All of it: there was no other one' }] : []),
    ...choices,
  ];
  const say = (first: Shooting | undefined) => {
    const since = onSince(first, shot, change);
    setOpenDay(null);
    answer({ change: withFirstShot(rifle.id, change, since), isEntered: true });
  };
  const choose = (day: string) => {
    const ofDay = day === ALL ? shot.slice(0, 1) : shot.filter((each) => dayOf(each) === day);
    // The scope may have been changed between two shots of one day: nothing counts before its owner says which.
    if (ofDay.length > 1) setOpenDay(day);
    else say(ofDay[0]);
  };
  const nameOf = ({ name, shot: fired }: Shooting) =>
    fired ? dayShotText(calibration, fired, settings) : name;
  const chosen = openDay ?? (change.isSaid ? knownDay : '');
  const ofDay = shot.filter((each) => dayOf(each) === chosen);
  return (
    <>
      <DropdownField
        choices={all}
        label={whatFirst(change.parts)}
        onChange={choose}
        placeholder={isAsked ? undefined : all.find(({ value }) => value === knownDay)?.label}
        value={chosen}
      />
      {ofDay.length > 1 && (
        <DropdownField
          choices={ofDay.map((each, i) => ({ value: `${i}`, label: nameOf(each) }))}
          label="Which of them was the first?"
          onChange={(value) => say(ofDay[Number(value)])}
          value={openDay === null && known ? `${ofDay.indexOf(known)}` : ''}
        />
      )}
    </>
  );
}

const dayOf = ({ until }: Shooting): string => localDateOnly(new Date(until));

/** "5 shots and Ladder" */
function namesOf(ofDay: readonly Shooting[]): string {
  const count = ofDay.filter(({ shot }) => shot).length;
  const others = ofDay.flatMap(({ name, shot }) => (shot ? [] : name));
  return listed([...(count > 0 ? [counted(count, 'shot')] : []), ...others]);
}
