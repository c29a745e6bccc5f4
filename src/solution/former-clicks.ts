import { dialText } from '../ballistics/dial-text';
import { timeOfEarlierShot } from '../calibration/ledger/ledger-time';
import { parseActualDialClicks } from '../calibration/shots/entry/actual-dial';
import { fieldTimeOf } from '../document/items/fields';
import type { LocalData } from '../document/local-data';
import type { DialogButton, Dialogs } from '../platform/dialogs';
import { answerTo, withConfirmed, withUnconfirmed } from '../records/called-right';
import type { RifleProfile } from '../records/record-types';
import { clickTextOf, markedClickText } from '../records/rifle/scope-click';
import { isOnlyDayKnown } from '../records/shot-time';
import { dayText } from '../shared/times';
import type { Choice } from '../ui/ChoiceRow';
import type { DialTexts } from './dial-choices';

// An old notebook has the clicks of the scope that was on the rifle by then.

/** A dial, and what one of its clicks was, where that may have been another one than now. */
export interface SettledDial extends DialTexts {
  click?: string;
}

type Click = Pick<RifleProfile, 'clickUnit' | 'clickValue'>;

/** What most turrets have that are marked in the other unit. */
const usualOther = ({ clickUnit }: Click): Click =>
  clickUnit === 'mil' ? { clickUnit: 'moa', clickValue: 0.25 } : { clickUnit: 'mil', clickValue: 0.1 };

/** What the record of the rifle says of the scope that was on then, where that had other clicks. */
function clickRecordedAt({ formerMounted }: RifleProfile, now: Click, at: string): Click | undefined {
  const then = formerMounted?.find(({ until }) => at < until);
  return then && markedClickText(then) !== markedClickText(now) ? then : undefined;
}

/** What the rifle is known to have had at a time before it got its scope, barrel or mount of now. */
function clickKnownAt(
  { calibration, zeroings }: LocalData,
  rifle: RifleProfile,
  at: string,
): { click: Click; at: string } | undefined {
  const shots = calibration.shotEvents.flatMap((shot) => {
    const { snapshot, actualInitialDial: click, usedAt } = shot;
    // What is recorded later is told in clicks of that time.
    if (snapshot.rifle.id !== rifle.id || isOnlyDayKnown(shot)) return [];
    return { click, at: usedAt, remountedAt: snapshot.rifle.remountedAt };
  });
  const words = zeroings.flatMap(({ rifleId, clickUnit, clickValue, at, remountedAt }) =>
    rifleId === rifle.id && clickUnit && clickValue
      ? { click: { clickUnit, clickValue }, at, remountedAt }
      : [],
  );
  return [...shots, ...words]
    .filter((known) => known.at < rifle.remountedAt! && (known.remountedAt ?? '') <= at)
    .sort((one, other) => one.at.localeCompare(other.at))
    .at(-1);
}

/** What one click may have been on a day before scope, barrel or mount was changed. */
interface ClickThatDay {
  changedAt: string;
  now: Click;
  former: Click;
  /** Shots or words of that time tell the former one. */
  isKnown: boolean;
  /**
   * The scope of now may have been on already, and only its record is later: nothing tells of the former one since, and whoever dialled
   * clicks of now had this one.
   */
  mayBeOfNow: boolean;
  /** What the shooter has said of it, on whichever phone: it holds for the next page of their notebook, too. */
  said?: string;
  /** As what it is kept that they say so. */
  answer: (click: string) => string;
}

/** Null where it was surely as large as now. */
export function clickThatDay(document: LocalData, day: string): ClickThatDay | null {
  const { lastSolution: solution, rifles, calibration, confirmedChanges } = document;
  const rifle = rifles.find(({ id }) => id === solution?.rifleId);
  const at = timeOfEarlierShot(calibration, day);
  const { remountedAt: changedAt = '' } = rifle ?? {};
  if (!solution?.inputs || !rifle || changedAt <= at) return null;
  const now = solution.inputs;
  const known = clickKnownAt(document, rifle, at);
  const former = known?.click ?? clickRecordedAt(rifle, now, at) ?? usualOther(now);
  const texts = [former, now].map(markedClickText);
  if (texts[0] === texts[1]) return null;
  const answer = (click: string) => answerTo(`one click was ${click} before ${changedAt}`, rifle.id);
  const said = texts.find((click) => confirmedChanges.includes(answer(click)));
  const mayBeOfNow = !!known && known.at < at && fieldTimeOf(rifle, 'scope') >= changedAt;
  return { changedAt, now, former, isKnown: !!known, mayBeOfNow, said, answer };
}

/** Whether that click tells that the scope of now was on by then, whenever its owner wrote that down. */
export function hadScopeOfNow(document: LocalData, day: string, click: string | undefined): boolean {
  const then = clickThatDay(document, day);
  return !!then?.mayBeOfNow && click === markedClickText(then.now);
}

export const clickChoices = ({ former, now }: ClickThatDay): Choice[] =>
  [former, now].map((click) => ({ value: markedClickText(click), label: clickTextOf(click) }));

/** Keeps what one click was, in place of what was said of it before. */
export function withClickSaid(document: LocalData, day: string, click: string): LocalData {
  const then = clickThatDay(document, day);
  if (!then) return document;
  const others = clickChoices(then).flatMap(({ value }) => (value === click ? [] : then.answer(value)));
  return withConfirmed([then.answer(click)])(withUnconfirmed(others)(document));
}

/** The rifle with the click that it had by then: whatever is typed for a shot of that day is in those. */
export function withClickThatDay<Clicked extends Click>(
  document: LocalData,
  rifle: Clicked,
  day: string,
  said: string | undefined,
): Clicked {
  const then = clickThatDay(document, day);
  if (!then || (said ?? then.said) !== markedClickText(then.former)) return rifle;
  const { clickUnit, clickValue } = then.former;
  return { ...rifle, clickUnit, clickValue };
}

/** Goes on with the dial of an earlier day once it is known what its clicks were: its result may be told in them, too. */
export function settleFormerClicks(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  { day, typed, said }: { day: string; typed: DialTexts; said?: string },
  goOn: (dial: SettledDial) => void,
): void {
  const then = clickThatDay(document, day);
  const dial = parseActualDialClicks(typed.elevation, typed.wind);
  const known = said ?? then?.said;
  if (!then || !dial || known) {
    goOn({ ...typed, click: then ? known : undefined });
    return;
  }
  const { changedAt, isKnown } = then;
  const answers = clickChoices(then).map(
    ({ label, value: click }): DialogButton => ({ label, onPress: () => goOn({ ...typed, click }) }),
  );
  dialogs.show({
    title: 'How large was one click that day?',
    message: `You entered ${dialText(dial.elevationClicks, dial.windClicks)}. By its record, the rifle’s scope, barrel or mount was changed on ${dayText(changedAt)}, and one click is ${clickTextOf(then.now)} now. Press what one click was on the turret that you dialled: the dial is kept in those clicks, and you enter its result in them.\n\nIf it was neither of these, press CHANGE THE DIAL, and enter it in clicks of now.`,
    // The phone offers the first one most: nobody presses a guess out of habit.
    buttons: [{ label: 'CHANGE THE DIAL', look: 'cancel' }, ...(isKnown ? answers : answers.reverse())],
  });
}
