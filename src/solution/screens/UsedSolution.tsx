/*
 * Lets the shooter record a solution as fired. As long as the ledger has no shot of the solution,
 * the dial is asked for: a suggested dial is overlaid with what was typed, and each distinct
 * possibility becomes a button that records it. What is typed lives in the state of the card, not
 * in these components, and so does the day of the shot, which switches the entry between today and
 * an earlier day. Once a shot is found, the entry gives way to the record, with buttons for its
 * result or for taking it as a mistake.
 */
import { StyleSheet, Text, View } from 'react-native';
import { dialText } from '../../ballistics/dial-text';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { createCalibration } from '../../calibration/calibration';
import type { UsedSolutionShotEvent } from '../../calibration/ledger/ledger-types';
import { effectiveObservationForShot } from '../../calibration/ledger/shot-results';
import { shotOfSolution } from '../../calibration/shots/entry/mistake';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { learnedMisses } from '../../calibration/shots/learned/learned-miss';
import { useDocument, useSubject } from '../../core/core-context';
import { firedAtText, whenWrittenText } from '../../records/shot-time';
import { dayText } from '../../shared/times';
import { distanceText } from '../../shared/units';
import { capitalized } from '../../shared/words';
import { Button, buttonStyles } from '../../ui/Button';
import { Field, type FieldProps, KEYBOARDS } from '../../ui/Field';
import { SideChoice } from '../../ui/form/SideChoice';
import { useSidedTyping } from '../../ui/form/use-sided-typing';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { besideResults, correctionsOf } from '../beside-clicks';
import {
  DIAL_FIELDS,
  type DialTexts,
  dialChoices,
  dialNote,
  dialOfEarlierDay,
  dialProblem,
  dialsByResults,
  eachDialOnce,
  untypedDial,
} from '../dial-choices';
import { missedRowText } from '../sheet-being-shot';
import { createSolution } from '../solution';
import { createSolutionCard } from '../solution-card';
import { earlierDays } from '../written-day';
import { RoundsBeingShot, SheetBeingShot } from './BeingShot';
import { CautionLine } from './CautionLine';
import { ShotOn, useSolutionThatDay } from './EarlierDay';
import { useBoxBeingShot } from './use-box-being-shot';
import { useCard } from './use-card';
import { useCautionsNow } from './use-cautions-now';

interface UsedSolutionProps {
  solution: BallisticSolution;
  /**
   * False disables the buttons that record; the fields can still be typed in.
   */
  canBeUsed: boolean;
  /** Why the clicks are no longer current. */
  reasons: readonly string[];
}

/** Keeps the solution as fired, once; then leads on to the result of that shot. */
export function UsedSolution({ solution, ...props }: UsedSolutionProps) {
  // The ledger decides which half is drawn, not a flag of this component. So the recorded state
  // also holds after the card was closed and opened again, and the buttons for recording are gone
  // as soon as the shot is in the ledger.
  const shot = useDocument(({ calibration }) => shotOfSolution(calibration, solution));
  return (
    <View style={styles.box}>
      <Text accessibilityRole="header" style={styles.title}>
        I USED THIS SOLUTION
      </Text>
      {shot ? <RecordedShot shot={shot} /> : <DialEntry solution={solution} {...props} />}
    </View>
  );
}

/**
 * One shared array for the selectors below. A literal in its place would be a new array at each
 * run, and so look like a change to whatever compares by reference.
 */
const NONE = [] as const;

/** Asks for the dial that was really set. */
function DialEntry({ solution: calculated, canBeUsed, reasons }: UsedSolutionProps) {
  // The entry works with the solution as of the day of the shot, while the calculated one is kept
  // for the warning, which offers to go back to its distance.
  const solution = useSolutionThatDay(calculated);
  const { recordUsedSolution } = useSubject(createSolution);
  const { enterDial, beginEarlierDay } = useSubject(createSolutionCard);
  const { dial: typedDial, shotOn } = useCard();
  // Tests for undefined, not for emptiness: a day that is still an empty text already means an
  // earlier day, so the form doesn't jump back while the date is being typed.
  const isOfToday = shotOn === undefined;
  // What is to be corrected now says nothing about the dial of an earlier day, so both lists are
  // empty then.
  const allCorrections = useDocument((document) => (isOfToday ? correctionsOf(document, solution) : NONE));
  const misses = useDocument((document) => (isOfToday ? learnedMisses(document, solution) : NONE));
  // Keeps the corrections that are still to be told beside the results, so that the suggestions
  // below don't work from the full list.
  const { told: corrections } = besideResults(allCorrections, misses);
  // What stands in the fields before anything is typed. It also serves as the reference when the
  // typed dial is checked for errors.
  const untyped = isOfToday ? untypedDial(solution, corrections) : dialOfEarlierDay(solution);
  // Typed values win field by field: with 12 typed for elevation alone, the wind keeps its
  // suggestion. A field that was emptied counts as typed and stays empty.
  const dial = { ...untyped, ...typedDial };
  const ofCard = dialChoices(solution, corrections, dial);
  // Dials of the card come first and those by results after them. Duplicates have to go, because
  // each button is keyed by its elevation and wind.
  const choices = eachDialOnce([...ofCard, ...dialsByResults(solution, corrections, misses, dial)]);
  // More than one possible dial means that the shooter has to tell which one was set, so the hint
  // changes and each button names its dial.
  const isOpen = choices.length > 1;
  // Whoever followed their results has dialled others than those that stand in the fields.
  const isOther = !isOfToday || misses.some(({ neededClicks }) => neededClicks);
  // A single button names its dial just on an earlier day or after results that ask for other
  // clicks, and then needs both fields filled: Number turns an empty text into 0, so the label
  // would claim a dial that nobody has entered.
  const isNamed = ({ elevation, wind }: DialTexts) => isOpen || (isOther && elevation !== '' && wind !== '');
  const missedRow = useDocument(missedRowText);
  const day = dayOnButton(shotOn);
  // The hook is called in either case, as hooks must be; its box counts for a shot of today and is
  // dropped for an earlier day.
  const boxNow = useBoxBeingShot();
  const box = isOfToday ? boxNow : undefined;
  // The check for undefined is needed: without a box, a caution that has no batch would otherwise
  // match, as undefined equals undefined.
  const ofBox = useCautionsNow().find(({ batchId }) => batchId !== undefined && batchId === box?.id);
  // The label of a button is built from up to three lines: the dial, the day and the box with its
  // caution. Empty parts are filtered out before joining, so no blank line remains.
  return (
    <>
      <Text style={textStyles.smallMutedOnDark}>
        {!isOfToday
          ? 'Enter what was dialled that day, and 0 for a turret that was left at its zero.'
          : isOpen
            ? 'Press the dial that you really set, before moving to another target, or type another one.'
            : 'Enter the actual initial turret dials, then preserve this exact calculation before moving to another target.'}{' '}
        Positive elevation is UP; positive wind is RIGHT.
      </Text>
      {DIAL_FIELDS.map((field) => (
        <DialInput
          error={dialProblem(field, dial[field.key], untyped[field.key], solution)}
          field={field}
          key={field.key}
          note={dialNote(field, dial[field.key], solution)}
          onEnter={(typed) => enterDial({ [field.key]: typed })}
          placeholder={isOpen ? 'If another' : undefined}
          text={dial[field.key]}
        />
      ))}
      {isOfToday ? (
        <>
          {missedRow !== '' && <Text style={cardStyles.warning}>{missedRow}</Text>}
          <RoundsBeingShot />
          <SheetBeingShot solution={solution} />
        </>
      ) : (
        <ShotOn shotOn={shotOn} solution={solution} />
      )}
      {reasons.length > 0 && <WhyNotNow reasons={reasons} solution={calculated} />}
      {choices.map((choice) => (
        <Button
          disabled={!canBeUsed}
          key={`${choice.elevation}/${choice.wind}`}
          label={[
            isNamed(choice)
              ? `I USED ${dialText(Number(choice.elevation), Number(choice.wind))}`
              : 'I USED / SHOT THIS SOLUTION',
            // Whoever took other rounds this time sees it where they press.
            day.toUpperCase(),
            box && [`WITH ROUNDS FROM “${box.name}”`, ofBox?.onPaper].filter(Boolean).join(': '),
          ]
            .filter(Boolean)
            .join('\n')}
          onPress={() => recordUsedSolution(choice)}
          onStrong
        />
      ))}
      {isOfToday && (
        <Button label="SHOT ON AN EARLIER DAY" onPress={beginEarlierDay} onStrong variant="secondary" />
      )}
    </>
  );
}

interface DialInputProps extends Pick<FieldProps, 'error' | 'note' | 'placeholder'> {
  field: (typeof DIAL_FIELDS)[number];
  text: string;
  onEnter: (text: string) => void;
}

/**
 * A note takes the place of the suffix, so the two are not shown together. Typing and pressing a
 * side both end in the same callback, and the field shows the text as the typing hook gives it,
 * while the side buttons get the stored one.
 */
function DialInput({ field: { key, label, sides, suffix }, text, onEnter, note, ...look }: DialInputProps) {
  const { shown, type, press } = useSidedTyping(text, onEnter);
  return (
    <View>
      <Field
        {...look}
        keyboardType={KEYBOARDS.decimal}
        label={label}
        note={note}
        onChangeText={type}
        onStrong
        suffix={note ? undefined : suffix}
        value={shown}
      />
      {sides && (
        <SideChoice name={`${capitalized(key)} dial`} onEnter={press} onStrong sides={sides} text={text} />
      )}
    </View>
  );
}

/** On a stage, the next distance is typed before the last shot is recorded. */
function WhyNotNow({ reasons, solution }: Omit<UsedSolutionProps, 'canBeUsed'>) {
  // Offers a way back when the distance is all that has changed; with any other reason, setting
  // the distance would not make the clicks current again, so the reasons are listed instead.
  const { backToDistanceOf } = useSubject(createSolution);
  const settings = useDocument((document) => document.settings);
  const distance = distanceText(solution.distanceM, settings);
  // Compares with the exact wording of the reason, so rewording it where it is made would silently
  // take the button away. An empty list would pass this test as well, which is why the caller
  // draws this just when there are reasons.
  return reasons.every((reason) => reason === 'target distance changed') ? (
    <CautionLine
      action={`SET ${distance}`}
      onPress={() => backToDistanceOf(solution)}
      onStrong
      text={`These clicks are for ${distance}. To record a shot with them, set that distance again.`}
    />
  ) : (
    <Text style={cardStyles.warning}>Only current clicks can be recorded as shot: {reasons.join(', ')}.</Text>
  );
}

/** "on 14 May 2022", "in spring '22" */
function dayOnButton(shotOn = ''): string {
  // A text that can't be read as a day, or none at all, yields no start and so no line on the
  // button.
  const [from, until] = earlierDays(shotOn) ?? [];
  if (!from) return '';
  // One single day has the same start and end and is written as a date. A longer span, such as a
  // season, keeps the words of the shooter. Noon is added because JavaScript reads a bare date as
  // midnight UTC, which is still the day before in zones west of it.
  return from === until ? `on ${dayText(`${from}T12:00`, true)}` : whenWrittenText(shotOn.trim());
}

/**
 * The disabled button serves as the confirmation, standing where the shot was recorded.
 */
function RecordedShot({ shot }: { shot: UsedSolutionShotEvent }) {
  const { recordMistake } = useSubject(createCalibration);
  const { enterResult } = useSubject(createResultRequests);
  // Once the shot has a result, both buttons go: there is nothing left to enter, and the shot
  // can't be called a mistake from here.
  const hasResult = useDocument(({ calibration }) => !!effectiveObservationForShot(calibration, shot.id));
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  return (
    <>
      <Text style={textStyles.smallMutedOnDark}>
        Dialled: {dialText(elevationClicks, windClicks)} clicks. Calculate again to record another shot.
      </Text>
      <Button disabled label={`RECORDED ${firedAtText(shot)}`} onPress={() => {}} onStrong />
      {!hasResult && (
        <View style={buttonStyles.buttonRow}>
          <Button label="ENTER RESULT" onPress={() => enterResult(shot.id)} style={buttonStyles.buttonGrow} />
          <Button
            label="RECORDED BY MISTAKE"
            onPress={() => recordMistake(shot)}
            onStrong
            style={buttonStyles.buttonGrow}
            variant="secondary"
          />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  box: { borderColor: colors.borderOnStrong, borderRadius: 12, borderWidth: 1, gap: 12, padding: 14 },
  title: { ...strong(14, 0.8), color: colors.accentOnStrong },
});
