/*
 * Lets a shot be entered for an earlier day and works out the solution as it stood then. The card
 * keeps the typed date and what was said of that day; `ShotOn` and `useSolutionThatDay` both read
 * the date through `earlierDays`, so the questions and the clicks rest on the same span of days.
 * Once the date can be read, `ThatDay` asks for the facts that may have differed, and each answer
 * goes back to the card, from which facts, warnings and solution are derived again.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useDocument, useSubject } from '../../core/core-context';
import { UNKNOWN_DAY } from '../../records/shot-time';
import { afterPress } from '../../ui/after-press';
import { Button } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { Field } from '../../ui/Field';
import { DoubtAnswers } from '../../ui/form/DoubtAnswers';
import type { DaySpan } from '../../ui/form/day-span';
import { dateDoubt } from '../../ui/form/typed-date';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import {
  boxNotThere,
  type DayFact,
  isBarrelOpen,
  isTypedAirLeftOut,
  solutionThatDay,
  UNKNOWN,
} from '../earlier-day';
import { createSolutionCard } from '../solution-card';
import { dayAmong, earlierDays, factsOfDays } from '../written-day';
import { useCard } from './use-card';

/** The same for the day that was entered: its clicks count from the zero of then, and are those of the scope that was on. */
export function useSolutionThatDay(solution: BallisticSolution): BallisticSolution {
  // Both may be missing from the card; an empty date then stands for no day entered.
  const { shotOn = '', saidOfDay } = useCard();
  const document = useDocument((now) => now);
  // Where no earlier day can be read, the solution comes back as the very same object, so whatever
  // compares it by identity sees no change.
  return useMemo(() => {
    const [days, said] = [earlierDays(shotOn), saidOfDay ?? {}];
    return days
      ? solutionThatDay(document, solution, dayAmong(document, solution, days, said), said)
      : solution;
  }, [document, solution, shotOn, saidOfDay]);
}

/** Whoever had to enter a day would invent one. */
const NOBODY_KNOWS = { label: 'NOBODY KNOWS THE DAY', enters: UNKNOWN_DAY };

/** Old notebooks hold hits, too: each counts from its own day. */
export function ShotOn({ shotOn, solution }: { shotOn: string; solution: BallisticSolution }) {
  const { enterShotOn, endEarlierDay } = useSubject(createSolutionCard);
  // Starts as true, so a date that was already in the card is judged at once. Typing sets it to
  // false, which keeps a half-written date such as "2024-0" from being called wrong before the
  // field is left.
  const [isLeft, setLeft] = useState(true);
  const days = useMemo(() => earlierDays(shotOn), [shotOn]);
  // A date that gives a span of days is never doubted here. Where a doubt offers readings or
  // something instead, those are the answers; only without them is the unknown day offered.
  const doubt = isLeft && !days ? dateDoubt(shotOn) : undefined;
  return (
    <>
      <View>
        <Field
          error={doubt?.message}
          label="Date shot"
          onBlur={() => afterPress(() => setLeft(true))}
          onChangeText={(typed) => {
            setLeft(false);
            enterShotOn(typed);
          }}
          onStrong
          placeholder="YYYY-MM-DD"
          value={shotOn}
        />
        {doubt && (
          <DoubtAnswers
            name="Date shot"
            onChange={enterShotOn}
            onConfirm={() => {}}
            onStrong
            problem={{
              key: 'shotOn',
              answer: doubt.readings || doubt.instead ? undefined : NOBODY_KNOWS,
              ...doubt,
            }}
            text={shotOn}
          />
        )}
      </View>
      {days && <ThatDay days={days} solution={solution} />}
      <Button label="IT WAS TODAY" onPress={endEarlierDay} onStrong variant="secondary" />
    </>
  );
}

/**
 * One shared object, since a fresh `{}` as the default would differ at every drawing and make the
 * `useMemo` below work anew each time.
 */
const NOTHING = {};

/** What the shot is kept with, where that may have been another one than today. */
function ThatDay({ days, solution }: { days: DaySpan; solution: BallisticSolution }) {
  const { sayOfDay } = useSubject(createSolutionCard);
  const { saidOfDay = NOTHING } = useCard();
  const document = useDocument((now) => now);
  // The dial is typed beside it.
  const [facts, day] = useMemo(() => {
    // Both functions take the same four arguments in the same order; `as const` keeps them a
    // tuple, which TypeScript needs to spread them into fixed parameters.
    const then = [document, solution, days, saidOfDay] as const;
    return [factsOfDays(...then), dayAmong(...then)];
  }, [document, solution, days, saidOfDay]);
  const lostBox = boxNotThere(document, solution, day, saidOfDay);
  // Gives undefined for a fact that is not among those asked for this day, so the hints below stay
  // away with their question.
  const saidOf = (fact: DayFact) => facts.find(({ key }) => key === fact)?.value;
  // An empty value becomes undefined, or `click && …` would hand React Native a bare string
  // outside a `Text`.
  const click = saidOf('click') || undefined;
  return (
    <>
      {lostBox !== '' && <Text style={cardStyles.warning}>{lostBox}</Text>}
      {facts.map(({ key, ...field }) => (
        <DropdownField {...field} key={key} onChange={(said) => sayOfDay({ [key]: said })} onStrong />
      ))}
      {click && (
        <Text style={textStyles.smallMutedOnDark}>
          Enter the dial as it was that day: one of its clicks is {click}.
        </Text>
      )}
      {isBarrelOpen(document, solution, day) && (
        <Text style={textStyles.smallMutedOnDark}>
          If the rifle had another barrel by then, enter that change at the rifle first, and choose the former
          one here.
        </Text>
      )}
      {isTypedAirLeftOut(document, day, saidOfDay) ? (
        <Text style={cardStyles.warning}>
          The weather that you entered is not kept with this shot. If it was that day’s, choose it above.
        </Text>
      ) : (
        saidOf('weather') === UNKNOWN && (
          <Text style={textStyles.smallMutedOnDark}>
            If you know the weather of that day, enter it under Range conditions and calculate first.
          </Text>
        )
      )}
    </>
  );
}
