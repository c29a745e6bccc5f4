import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { dialText } from '../../ballistics/dial-text';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { createCalibration } from '../../calibration/calibration';
import { isSameDistance } from '../../calibration/ledger/distances';
import type { UsedSolutionShotEvent } from '../../calibration/ledger/ledger-types';
import { effectiveObservationForShot } from '../../calibration/ledger/shot-results';
import { ROLE_MEANINGS } from '../../calibration/range-day/draft';
import { shotOfSolution } from '../../calibration/shots/entry/mistake';
import { effectOnLoad } from '../../calibration/shots/entry/other-rounds';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { learnedMisses } from '../../calibration/shots/learned/learned-miss';
import { useDocument, useSubject } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import { withFormerRecipe } from '../../records/rounds/former-recipes';
import { firedAtText, UNKNOWN_DAY, whenWrittenText } from '../../records/shot-time';
import { dayText, nowIso } from '../../shared/times';
import { distanceText } from '../../shared/units';
import { capitalized, inWords } from '../../shared/words';
import { isTrackingSheet, NO_ZERO_FROM_TRACKING } from '../../targets/calibration/tracking-sheet';
import { createTargets } from '../../targets/targets';
import { afterPress } from '../../ui/after-press';
import { Button, buttonStyles } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { Field, type FieldProps, KEYBOARDS } from '../../ui/Field';
import { DoubtAnswers } from '../../ui/form/DoubtAnswers';
import type { DaySpan } from '../../ui/form/day-span';
import { SideChoice } from '../../ui/form/SideChoice';
import { dateDoubt } from '../../ui/form/typed-date';
import { useSidedTyping } from '../../ui/form/use-sided-typing';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { correctionsOf } from '../beside-clicks';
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
import {
  boxNotThere,
  type DayFact,
  isBarrelOpen,
  isTypedAirLeftOut,
  roundsFact,
  solutionThatDay,
  UNKNOWN,
} from '../earlier-day';
import { firingContext } from '../firing-context';
import { createRoundsBeingShot } from '../rounds-being-shot';
import {
  type HungSheet,
  missedRowText,
  offeredSheets,
  plannedRow,
  sealedRowText,
  sheetNote,
  sheetsFor,
} from '../sheet-being-shot';
import { createSolution } from '../solution';
import { createSolutionCard } from '../solution-card';
import { dayAmong, earlierDays, factsOfDays } from '../written-day';
import { CautionLine } from './CautionLine';
import { useBoxBeingShot, useOtherBoxBeingShot } from './use-box-being-shot';
import { useCard } from './use-card';
import { useCautionsNow } from './use-cautions-now';

interface UsedSolutionProps {
  solution: BallisticSolution;
  canBeUsed: boolean;
  /** Why the clicks are no longer current. */
  reasons: readonly string[];
}

/** Keeps the solution as fired, once; then leads on to the result of that shot. */
export function UsedSolution({ solution, ...props }: UsedSolutionProps) {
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

/** The same for the day that was entered: its clicks count from the zero of then, and are those of the scope that was on. */
function useSolutionThatDay(solution: BallisticSolution): BallisticSolution {
  const { shotOn = '', saidOfDay } = useCard();
  const document = useDocument((now) => now);
  return useMemo(() => {
    const [days, said] = [earlierDays(shotOn), saidOfDay ?? {}];
    return days
      ? solutionThatDay(document, solution, dayAmong(document, solution, days, said), said)
      : solution;
  }, [document, solution, shotOn, saidOfDay]);
}

const NONE = [] as const;

/** Asks for the dial that was really set. */
function DialEntry({ solution: calculated, canBeUsed, reasons }: UsedSolutionProps) {
  const solution = useSolutionThatDay(calculated);
  const { recordUsedSolution } = useSubject(createSolution);
  const { enterDial, beginEarlierDay } = useSubject(createSolutionCard);
  const { dial: typedDial, shotOn } = useCard();
  const isOfToday = shotOn === undefined;
  const corrections = useDocument((document) => (isOfToday ? correctionsOf(document, solution) : NONE));
  const untyped = isOfToday ? untypedDial(solution, corrections) : dialOfEarlierDay(solution);
  const dial = { ...untyped, ...typedDial };
  const misses = useDocument((document) => (isOfToday ? learnedMisses(document, solution) : NONE));
  const ofCard = dialChoices(solution, corrections, dial);
  const choices = eachDialOnce([...ofCard, ...dialsByResults(solution, corrections, misses, dial)]);
  const isOpen = choices.length > 1;
  // Whoever followed their results has dialled others than those that stand in the fields.
  const isOther = !isOfToday || misses.some(({ neededClicks }) => neededClicks);
  const isNamed = ({ elevation, wind }: DialTexts) => isOpen || (isOther && elevation !== '' && wind !== '');
  const missedRow = useDocument(missedRowText);
  const day = dayOnButton(shotOn);
  const boxNow = useBoxBeingShot();
  const box = isOfToday ? boxNow : undefined;
  const ofBox = useCautionsNow().find(({ batchId }) => batchId !== undefined && batchId === box?.id);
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
  const { backToDistanceOf } = useSubject(createSolution);
  const settings = useDocument((document) => document.settings);
  const distance = distanceText(solution.distanceM, settings);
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
  const [from, until] = earlierDays(shotOn) ?? [];
  if (!from) return '';
  return from === until ? `on ${dayText(`${from}T12:00`, true)}` : whenWrittenText(shotOn.trim());
}

/** Whoever had to enter a day would invent one. */
const NOBODY_KNOWS = { label: 'NOBODY KNOWS THE DAY', enters: UNKNOWN_DAY };

/** Old notebooks hold hits, too: each counts from its own day. */
function ShotOn({ shotOn, solution }: { shotOn: string } & Pick<UsedSolutionProps, 'solution'>) {
  const { enterShotOn, endEarlierDay } = useSubject(createSolutionCard);
  const [isLeft, setLeft] = useState(true);
  const days = useMemo(() => earlierDays(shotOn), [shotOn]);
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

const NOTHING = {};

/** What the shot is kept with, where that may have been another one than today. */
function ThatDay({ days, solution }: { days: DaySpan } & Pick<UsedSolutionProps, 'solution'>) {
  const { sayOfDay } = useSubject(createSolutionCard);
  const { saidOfDay = NOTHING } = useCard();
  const document = useDocument((now) => now);
  // The dial is typed beside it.
  const [facts, day] = useMemo(() => {
    const then = [document, solution, days, saidOfDay] as const;
    return [factsOfDays(...then), dayAmong(...then)];
  }, [document, solution, days, saidOfDay]);
  const lostBox = boxNotThere(document, solution, day, saidOfDay);
  const saidOf = (fact: DayFact) => facts.find(({ key }) => key === fact)?.value;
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

function RoundsBeingShot() {
  const { roundsSaid, sayRounds } = useSubject(createRoundsBeingShot);
  const document = useDocument((now) => now);
  const box = useBoxBeingShot();
  const other = useOtherBoxBeingShot();
  const ofBox = useCautionsNow().find(({ batchId }) => batchId !== undefined && batchId === box?.id);
  const { calibratedRifle: rifle, calibratedLoad: load } = firingContext(document);
  if (!rifle || !load) return null;
  const said = { recipe: roundsSaid(document) };
  const [rounds] = roundsFact(document, { rifle, load }, nowIso(), said, 'Rounds being shot');
  if (!rounds) return null;
  const { key, ...field } = rounds;
  return (
    <>
      <DropdownField {...field} key={key} onChange={sayRounds} onStrong />
      {ofBox && <Text style={cardStyles.warning}>{ofBox.message}</Text>}
      {other && (
        <Text style={cardStyles.warning}>
          What rounds from this box hit {effectOnLoad(withFormerRecipe(load, other), load)}.
        </Text>
      )}
    </>
  );
}

const NO_SHEET = 'none';

/** The photo of the shot will be looked for on this sheet. Who has none left isn't asked. */
function SheetBeingShot({ solution: { distanceM, loadId } }: Pick<UsedSolutionProps, 'solution'>) {
  const { sheetNow, nameSheet, shootBesidePlan } = useSubject(createSolutionCard);
  useStore(useSubject(createTargets).inUse);
  const { isBesidePlan = false } = useCard();
  const sheetId = useDocument((document) => sheetNow(document)?.targetId);
  const row = useDocument(plannedRow);
  const planned = useOtherBoxBeingShot() ? null : row;
  const isSealed = useDocument(sealedRowText) !== '';
  const calibration = useDocument((document) => document.calibration);
  const targetPhotoWorkspace = useDocument((document) => document.targetPhotoWorkspace);
  const settings = useDocument((document) => document.settings);
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const sheets = sheetsFor({ calibration, targetPhotoWorkspace }, distanceM);
  const isLeftHere = (hung: HungSheet) => hung.wasShot && isSameDistance(hung.distanceM!, distanceM);
  if (!planned && sheets.every(isLeftHere)) return null;
  const find = (id = '') => sheets.find(({ sheet }) => sheet.targetId === id)?.sheet;
  const named = find(sheetId);
  const others = offeredSheets(sheets).filter(({ sheet }) => sheet.targetId !== planned?.targetId);
  function choose(chosen: string) {
    const isPlanned = chosen === planned?.targetId;
    if (planned) shootBesidePlan(!isPlanned);
    if (!isPlanned) nameSheet(find(chosen) ?? null);
  }
  return (
    <>
      <DropdownField
        choices={[
          ...(planned
            ? [{ value: planned.targetId, label: `${planned.targetId}, as planned for this distance` }]
            : []),
          {
            value: NO_SHEET,
            label: planned ? 'No shot of the Range Day' : 'No TallowVane sheet',
          },
          ...others.map((hung) => ({
            value: hung.sheet.targetId,
            label: [sheetText(hung, settings), sheetNote({ rifles, loads }, loadId, hung)]
              .filter(Boolean)
              .join(' · '),
          })),
        ]}
        label="Sheet being shot"
        onChange={choose}
        onStrong
        value={planned && !isBesidePlan ? planned.targetId : (named?.targetId ?? NO_SHEET)}
      />
      {named && isTrackingSheet(named) && (!planned || isBesidePlan) && (
        <Text style={textStyles.smallMutedOnDark}>{NO_ZERO_FROM_TRACKING}</Text>
      )}
      {planned && (isBesidePlan || !isSealed) && (
        <Text style={textStyles.smallMutedOnDark}>
          {isBesidePlan
            ? 'The shot doesn’t count for the Range Day: its target here is still to be shot.'
            : `The shot counts as ${inWords(planned.evidenceRole)}: ${ROLE_MEANINGS[planned.evidenceRole]}.`}
        </Text>
      )}
    </>
  );
}

function sheetText(
  { sheet, printedForM, distanceM = printedForM }: HungSheet,
  settings: DocumentSettings,
): string {
  const { targetId, mode, paperSize } = sheet;
  const distance = distanceM === undefined ? [] : distanceText(distanceM, settings);
  // On a narrow screen the line breaks behind the id.
  const kind = inWords(`${mode} · ${paperSize}`).replaceAll(' ', '\u00a0');
  return [distance, targetId, kind].flat().join(' · ');
}

function RecordedShot({ shot }: { shot: UsedSolutionShotEvent }) {
  const { recordMistake } = useSubject(createCalibration);
  const { enterResult } = useSubject(createResultRequests);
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
