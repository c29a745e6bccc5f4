import { dialText } from '../ballistics/dial-text';
import { timeOfEarlierShot } from '../calibration/ledger/ledger-time';
import { lastOfDay } from '../calibration/ledger/standing-shots';
import { parseActualDialClicks } from '../calibration/shots/entry/actual-dial';
import { withClicksAsKnown } from '../calibration/shots/scope/scope-then';
import { fieldTimeOf } from '../document/items/fields';
import type { LocalData } from '../document/local-data';
import type { DialogButton, Dialogs } from '../platform/dialogs';
import type { RifleProfile } from '../records/record-types';
import { clickTextOf, markedClickText } from '../records/rifle/scope-click';
import { isSameClick } from '../records/rifle/sight';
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

/**
 * The clicks of all scopes that may have been on then by the record of the rifle, the likeliest first. Until its owner has said since when
 * the next one is on, that may have been this one already. None where older releases kept only that something was changed.
 */
function clicksRecordedAt(
  { remountedAt = '', formerMounted = [] }: RifleProfile,
  now: Click,
  at: string,
): readonly Click[] {
  const later = formerMounted.filter(({ until }) => at < until);
  if (later.length === 0) return remountedAt > at ? [] : [now];
  const last = later.findIndex(({ isSaid }) => isSaid);
  return last < 0 ? [...later, now] : later.slice(0, last + 1);
}

/** A rifle is entered as it is: what it had before that, its record can’t know. */
function isBeforeRecord({ createdAt, remountedAt, formerMounted = [] }: RifleProfile, at: string): boolean {
  const then = formerMounted.find(({ until }) => at < until) ?? { remountedAt };
  return at < createdAt && !then.remountedAt;
}

/** What the rifle is known to have had at a time before it got its scope, barrel or mount of now. */
function clickShownAt(
  document: LocalData,
  rifle: RifleProfile,
  at: string,
): { click: Click; at: string } | undefined {
  const { zeroings } = document;
  const shots = withClicksAsKnown(document, document.calibration).shotEvents.flatMap((shot) => {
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
  isShown: boolean;
  /**
   * The scope of now may have been on already, and only its record is later: nothing tells of the former one since, and whoever dialled
   * clicks of now had this one.
   */
  mayBeOfNow: boolean;
  /** What is known of that very day, by the record of the rifle or by another shot. */
  known?: string;
}

/** Null where it was surely as large as now. */
export function clickThatDay(document: LocalData, day: string): ClickThatDay | null {
  const { lastSolution: solution, rifles, calibration } = document;
  const rifle = rifles.find(({ id }) => id === solution?.rifleId);
  const at = timeOfEarlierShot(calibration, day);
  if (!solution?.inputs || !rifle) return null;
  const now = solution.inputs;
  const isOfNow = (click: Click) => isSameClick(click, now);
  const recorded = clicksRecordedAt(rifle, now, at);
  const sure = recorded.every((click) => isSameClick(click, recorded[0]!)) ? recorded[0] : undefined;
  if (sure && isOfNow(sure) && !isBeforeRecord(rifle, at)) return null;
  const shown = sure ? undefined : clickShownAt(document, rifle, at);
  const former = shown?.click ?? recorded.find((click) => !isOfNow(click)) ?? usualOther(now);
  if (isOfNow(former)) return null;
  const { remountedAt: changedAt = '' } = rifle;
  const ofDay = lastOfDay(
    withClicksAsKnown(document, calibration),
    at,
    (snapshot) => snapshot.rifle.id === rifle.id,
  );
  const choices = [former, now].map(markedClickText);
  const choiceOf = (click: Click | undefined) =>
    click && choices.find((choice) => choice === markedClickText(click));
  return {
    ...{ changedAt, now, former, isShown: !!shown },
    mayBeOfNow: !!shown && shown.at < at && fieldTimeOf(rifle, 'scope') >= changedAt,
    known: choiceOf(ofDay?.actualInitialDial) ?? choiceOf(sure),
  };
}

/** Whether that click tells that the scope of now was on by then, whenever its owner wrote that down. */
export function hadScopeOfNow(document: LocalData, day: string, click: string | undefined): boolean {
  const then = clickThatDay(document, day);
  return !!then?.mayBeOfNow && click === markedClickText(then.now);
}

export const clickChoices = ({ former, now }: ClickThatDay): Choice[] =>
  [former, now].map((click) => ({ value: markedClickText(click), label: clickTextOf(click) }));

/** Between which sizes only the shooter can tell; none where it was surely as large as now. */
export function clicksThatDay(document: LocalData, day: string): Choice[] {
  const then = clickThatDay(document, day);
  return then ? clickChoices(then) : [];
}

/** The rifle with the click that it had by then: whatever is typed for a shot of that day is in those. */
export function withClickThatDay<Clicked extends Click>(
  document: LocalData,
  rifle: Clicked,
  day: string,
  said: string | undefined,
): Clicked {
  const then = clickThatDay(document, day);
  if (!then || (said ?? then.known) !== markedClickText(then.former)) return rifle;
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
  const known = said ?? then?.known;
  if (!then || !dial || known) {
    goOn({ ...typed, click: then ? known : undefined });
    return;
  }
  const { changedAt, isShown } = then;
  const answers = clickChoices(then).map(
    ({ label, value: click }): DialogButton => ({ label, onPress: () => goOn({ ...typed, click }) }),
  );
  dialogs.show({
    title: 'How large was one click that day?',
    message: `You entered ${dialText(dial.elevationClicks, dial.windClicks)}. By its record, the rifle’s scope, barrel or mount was changed on ${dayText(changedAt)}, and one click is ${clickTextOf(then.now)} now. Press what one click was on the turret that you dialled: the dial is kept in those clicks, and you enter its result in them.\n\nIf it was neither of these, press CHANGE THE DIAL, and enter it in clicks of now.`,
    // The phone offers the first one most: nobody presses a guess out of habit.
    buttons: [{ label: 'CHANGE THE DIAL', look: 'cancel' }, ...(isShown ? answers : answers.reverse())],
  });
}
