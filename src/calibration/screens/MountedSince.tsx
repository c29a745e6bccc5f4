import { memo } from 'react';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { type AskedInForm, withAnswers } from '../../records/forms/save-answers';
import { nameAmong } from '../../records/names/name-among';
import { dayShot, sessionFigures, shotOn } from '../../records/names/session-words';
import type { RifleProfile } from '../../records/record-types';
import { lastChanges, type MountedChange } from '../../records/rifle/mounted-since';
import { grouped } from '../../shared/grouped';
import { dayText, localDateOnly } from '../../shared/times';
import { counted, listed } from '../../shared/words';
import { DropdownField } from '../../ui/DropdownField';
import type { CalibrationLedger } from '../ledger/ledger-types';
import { dayShotText } from '../shots/result-texts';
import { roundsFired } from '../shots/rounds-fired';
import { createFiredRuns, onSince, type Shooting, shotAround } from '../shots/scope/first-shot';
import { scopeQuestion, whatFirst, withFirstShot } from '../shots/scope/scope-question';

/** The last days before and after the change, with room for a slip of years. */
const NEAR = 40;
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
  const shot = shotAround(rifle, change, { calibration, chronographSessions, loads }, runs().get(rifle.id));
  if (shot.length === 0) return null;
  const days = [...grouped(shot, dayOf)];
  const known = shot.find(({ isWithNew }) => isWithNew);
  const knownDay = known ? dayOf(known) : NOTHING;
  const place = known ? days.findIndex(([day]) => day === knownDay) : days.length;
  const nameOf = ({ name, session }: Shooting) => {
    const load = loads.find(({ id }) => id === session?.loadId);
    return session && load
      ? [
          session.source === 'manual' ? [] : name,
          nameAmong('load', load, { loads, settings }),
          sessionFigures(session, settings).at(-1) ?? [],
        ]
          .flat()
          .join(', ')
      : name;
  };
  const choices = days
    .map(([day, ofDay]) => ({
      value: day,
      label: `${dayToldOf(ofDay[0]!) || dayText(ofDay[0]!.until)}: ${namesOf(calibration, ofDay, nameOf)}`,
    }))
    .slice(Math.max(0, place - NEAR), place + NEAR)
    .reverse();
  const all = [
    { value: NOTHING, label: 'Nothing yet' },
    ...(isOnlyShown ? [{ value: ALL, label: 'All of it: there was no other one' }] : []),
    ...choices,
  ];
  const say = (first: Shooting | undefined) => {
    const since = onSince(first, shot, change);
    answer({ change: withFirstShot(rifle.id, change, since), isEntered: true });
  };
  // A day counts whole until its owner says that the scope was changed between two shots of it: an answer that waits for another one is lost.
  const choose = (day: string) => say(day === ALL ? shot[0] : shot.find((each) => dayOf(each) === day));
  const chosen = change.isSaid ? knownDay : '';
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
          choices={ofDay.map((each, i) => ({
            value: `${i}`,
            label: each.shot ? dayShotText(calibration, each.shot, settings) : nameOf(each),
          }))}
          label="Which of them was the first?"
          onChange={(value) => say(ofDay[Number(value)])}
          value={known ? `${ofDay.indexOf(known)}` : ''}
        />
      )}
    </>
  );
}

/** In its owner’s words, where they leave it open. */
const dayToldOf = ({ shot, session }: Shooting): string =>
  shot?.snapshot.writtenDay ?? (session && !dayShot(session) ? shotOn(session) : '');

const dayOf = (shooting: Shooting): string => dayToldOf(shooting) || localDateOnly(new Date(shooting.until));

/** "5 shots and Ladder" */
function namesOf(
  calibration: CalibrationLedger,
  ofDay: readonly Shooting[],
  nameOf: (shooting: Shooting) => string,
): string {
  const count = roundsFired(
    calibration,
    ofDay.flatMap(({ shot }) => shot ?? []),
  );
  const others = ofDay.flatMap((each) => (each.shot ? [] : nameOf(each)));
  return listed([...(count > 0 ? [counted(count, 'shot')] : []), ...others]);
}
