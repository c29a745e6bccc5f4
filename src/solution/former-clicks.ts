import { clickRadians } from '../ballistics/angles';
import { dialText } from '../ballistics/dial-text';
import { isOnlyDayKnown, timeOfEarlierShot } from '../calibration/ledger/ledger-time';
import { parseActualDialClicks } from '../calibration/shots/actual-dial';
import type { LocalData } from '../document/local-data';
import type { DialogButton, Dialogs } from '../platform/dialogs';
import type { RifleProfile } from '../records/record-types';
import { clickText, markedClick } from '../records/scope-click';
import { roundTo } from '../shared/numbers';
import { dayText } from '../shared/times';
import type { DialTexts } from './dial-choices';

// An old notebook has the clicks of the scope that was on the rifle by then.

/** A dial in clicks of now. */
export interface SettledDial extends DialTexts {
  /** It was set in larger or smaller clicks, and may be a fraction of these. */
  isConverted?: boolean;
}

type Click = Pick<RifleProfile, 'clickUnit' | 'clickValue'>;

const textOfClick = (click: Click): string => clickText(click.clickUnit, markedClick(click));

/** What most turrets have that are marked in the other unit. */
const usualOther = ({ clickUnit }: Click): Click =>
  clickUnit === 'mil' ? { clickUnit: 'moa', clickValue: 0.25 } : { clickUnit: 'mil', clickValue: 0.1 };

/** What the rifle is known to have had at a time before it got its scope, barrel or mount of now. */
function clickKnownAt(
  { calibration, zeroings }: LocalData,
  rifle: RifleProfile,
  at: string,
): Click | undefined {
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
    .at(-1)?.click;
}

/** Goes on with the dial of an earlier day in clicks of now. */
export function settleFormerClicks(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  { day, typed }: { day: string; typed: DialTexts },
  goOn: (dial: SettledDial) => void,
): void {
  const { lastSolution: solution, rifles, calibration } = document;
  const rifle = rifles.find(({ id }) => id === solution?.rifleId);
  const dial = parseActualDialClicks(typed.elevation, typed.wind);
  const at = timeOfEarlierShot(calibration, day);
  const { remountedAt = '' } = rifle ?? {};
  const isDialled = dial && (dial.elevationClicks !== 0 || dial.windClicks !== 0);
  if (!solution?.inputs || !rifle || !isDialled || remountedAt <= at) {
    goOn(typed);
    return;
  }
  const now = solution.inputs;
  const known = clickKnownAt(document, rifle, at);
  const former = known ?? usualOther(now);
  const [before, by] = [former, now].map(textOfClick) as [string, string];
  if (before === by) {
    goOn(typed);
    return;
  }
  const inClicksOfNow = (clicks: number) =>
    String(roundTo((clicks * clickRadians(former)) / clickRadians(now), 2));
  const answers: DialogButton[] = [
    {
      label: before,
      onPress: () =>
        goOn({
          elevation: inClicksOfNow(dial.elevationClicks),
          wind: inClicksOfNow(dial.windClicks),
          isConverted: true,
        }),
    },
    { label: by, onPress: () => goOn(typed) },
  ];
  dialogs.show({
    title: 'How large was one click that day?',
    message: `You entered ${dialText(dial.elevationClicks, dial.windClicks)}. Scope, barrel or mount was changed on ${dayText(remountedAt)}, after this shot, and one click is ${by} now. Press what one click was on the turret that you dialled: the dial is kept in clicks of now.\n\nIf it was neither of these, press CHANGE THE DIAL, and enter it in clicks of now.`,
    // The phone offers the first one most: nobody presses a guess out of habit.
    buttons: [{ label: 'CHANGE THE DIAL', look: 'cancel' }, ...(known ? answers : answers.reverse())],
  });
}
