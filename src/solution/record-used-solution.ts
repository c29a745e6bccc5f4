import type { Environment } from '../ballistics/environment/environment';
import { applyManualEnvironmentEdit, unmeasuredThen } from '../ballistics/environment/provenance';
import type { Condition } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { timeOfEarlierShot, timeOfNextEntry } from '../calibration/ledger/ledger-time';
import {
  airQuestion,
  isLeftOpen,
  leftOpenNotice,
  missBeforeFit,
} from '../calibration/shots/entry/before-it-counts';
import { fireSolution, isSealed, plannedShot, SEALED } from '../calibration/shots/entry/fire';
import { shotOfSolution } from '../calibration/shots/entry/mistake';
import { formerRoundsNote } from '../calibration/shots/entry/other-rounds';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { withWordBefore, withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroAirOf } from '../calibration/shots/zero/zero-air';
import { askZeroedBefore } from '../calibration/shots/zero/zeroed-before';
import { askZeroedSince, TURNED_SINCE } from '../calibration/shots/zero/zeroed-since';
import type { Zeroing } from '../calibration/shots/zero/zeroing';
import { ask, askWhich, type Notice } from '../core/asking';
import { type Attempt, type Step, type StepPorts, takeStep } from '../core/steps';
import type { LocalData } from '../document/local-data';
import type { Box } from '../records/rounds/boxes';
import { isOtherRound, withFormerRecipe } from '../records/rounds/former-recipes';
import { cautionsAtHand } from '../reloading/book/rounds-at-hand';
import { nowIso } from '../shared/times';
import { distanceText } from '../shared/units';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { withPrintedTargets } from '../targets/photos/printed-targets';
import { createTargetPhotoTargetLink } from '../targets/photos/target-link';
import { newSheet } from '../targets/targets';
import type { Doubt } from '../ui/form/fields';
import { dateDoubt } from '../ui/form/typed-date';
import { isForLevelWind } from './beside-clicks';
import { boxOfShot } from './box-of-shot';
import type { DialTexts } from './dial-choices';
import { pairThen, provenanceAfter, type SaidOfDay, solutionThatDay, unmeasuredThatDay } from './earlier-day';
import { firingContext } from './firing-context';
import { assessSolutionFreshness } from './freshness';
import { settleDial, settleDialOfDay } from './settle-dial';
import { distanceQuestion, pairQuestion, plannedRow } from './sheet-being-shot';
import { dayAmong, earlierDays, leftOpen } from './written-day';

export interface UsedSolutionPorts extends StepPorts {
  /** The sheet that is shot at unless a plan names another one; null where none that was printed hangs. */
  targetInUse(): PrintableTarget | null;
  /** Corrects the day that was typed for the shot. */
  enterShotOn(day: string): void;
  /** Opens the form for the result of a shot. */
  enterResult(shotEventId: string): void;
  /** The shot was none of the Range Day after all. */
  noteBesidePlan(shotEventId: string): void;
  /** Leads to this condition, for whoever finds that it isn't right. */
  enterCondition(condition: Condition): void;
  /** Leads to the Range Day in use. */
  openRangeDay(): void;
  /** Asks whether a Range Day is to end early; `then` follows once it has. */
  endRangeDay(dayId: string, then: () => void): void;
}

/** What the shooter has said of the shot beside its dial. */
interface Settled {
  /** The Range Day that is still open has nothing to do with it. */
  isBesidePlan?: boolean;
  /** The air that nobody had measured is right. */
  air?: Partial<Environment>;
  /** The scope was zeroed with this load before the shot; `since` an earlier one, where that is known. */
  zeroed?: { since?: string };
  /** Its rounds came from there. */
  box?: Box;
  /** Where it was fired on an earlier day than today; `written`: all that is known of that. */
  earlier?: EarlierDay;
}

interface EarlierDay {
  day: string;
  said: SaidOfDay;
  written?: string;
  /** Its owner has said only since that the scope was zeroed before this shot. */
  zeroedBefore?: Zeroing;
}

/** What was chosen beside the dial. */
export interface SaidOfShot {
  /** The day of a shot that is recorded later, as typed, and what was said of it. */
  shotOn?: string;
  saidOfDay?: SaidOfDay;
  /** It went at no target of the Range Day. */
  isBesidePlan?: boolean;
}

const NO_DAY = {
  message:
    'Enter the day on which it was shot, or the year, the month or the season if you know no more. If it was today, press IT WAS TODAY.',
};

/** The day that is chosen is only entered: what the shot will be kept with then stands beside it. */
function askForDay(
  { dialogs, enterShotOn }: Pick<UsedSolutionPorts, 'dialogs' | 'enterShotOn'>,
  { message, readings = [], instead }: Doubt,
): void {
  const meant = instead ? [{ label: `CHANGE TO ${instead}`, enters: instead }] : readings;
  const title = 'When was it shot?';
  if (meant.length === 0) {
    dialogs.show({ title, message, buttons: [{ label: 'OK' }] });
    return;
  }
  askWhich(
    dialogs,
    { title, message: `${message}\n\nThen look at what the shot is kept with, and record it.` },
    Object.fromEntries(meant.map(({ label, enters }) => [label, () => enterShotOn(enters)])),
  );
}

/** Keeps the saved solution as the one that was fired, once everything doubtful about it is settled. */
export function recordUsedSolution(
  ports: UsedSolutionPorts,
  typed: DialTexts,
  { shotOn, saidOfDay: said = {}, isBesidePlan }: SaidOfShot = {},
): void {
  const document = ports.documents.latest();
  const { lastSolution: dialled } = document;
  const days = earlierDays(shotOn ?? '');
  const doubt = shotOn?.trim() === '' ? NO_DAY : days ? undefined : dateDoubt(shotOn ?? '');
  if (doubt) {
    askForDay(ports, doubt);
    return;
  }
  const open = dialled && days && leftOpen(document, dialled, days, said);
  if (open) {
    ports.dialogs.show({ ...open, buttons: [{ label: 'OK' }] });
    return;
  }
  const record = (dial: DialTexts, settled: Settled, given: UsedSolutionPorts) =>
    takeStep(
      given,
      (document) => replacedSince(dialled, document) ?? firedSolution(document, given, dial, settled),
    );
  if (dialled && days) {
    const day = dayAmong(document, dialled, days, said);
    const written = days[0] === days[1] ? undefined : shotOn?.trim();
    settleDialOfDay(ports, document, { solution: dialled, day, typed, said }, ({ click, ...dial }) => {
      const earlier = { day, said: { ...said, click }, written };
      settleZeroOfDay(ports, document, earlier, (zeroedBefore) =>
        // Neither the plan nor the sheet of today has anything to do with it.
        record(
          dial,
          { earlier: { ...earlier, zeroedBefore }, isBesidePlan: true },
          { ...ports, targetInUse: () => null },
        ),
      );
    });
    return;
  }
  const { calibratedLoad: load } = firingContext(document);
  const box = load && boxOfShot(document, { load }, nowIso(), said.recipe);
  settleDial(ports, document, typed, (dial) => {
    const goOn = (settled: Settled) => settleSheet(ports, settled, () => record(dial, settled, ports));
    // A plan is for what the load has now.
    if (isBesidePlan || (box && isOtherRound(load, box))) goOn({ box, isBesidePlan: true });
    else settlePlan(ports, (settled) => goOn({ ...settled, box }));
  });
}

function settleZeroOfDay(
  { dialogs }: Pick<UsedSolutionPorts, 'dialogs'>,
  document: LocalData,
  { day, said }: EarlierDay,
  goOn: (zeroedBefore?: Zeroing) => void,
): void {
  const { calibratedRifle: rifle, calibratedLoad: load } = firingContext(document);
  const usedAt = timeOfEarlierShot(document.calibration, day);
  if (!rifle || !load) goOn();
  else {
    const then = pairThen(document, { rifle, load }, usedAt, said);
    askZeroedBefore(dialogs, document, { rifle: then.rifle, usedAt }, goOn);
  }
}

/** What fills a row of a plan may change the load for good: its day and its air must be right. */
function settlePlan(
  { documents, dialogs, enterCondition, openRangeDay, endRangeDay }: UsedSolutionPorts,
  goOn: (settled: Settled) => void,
) {
  const document = documents.latest();
  const { lastSolution: solution, calibration, environment, environmentProvenance: provenance } = document;
  const { calibratedLoad: load } = firingContext(document);
  const planned = solution && load && plannedShot(document, solution, load);
  const { day, row, changed } = planned || {};
  const isBlindTooEarly = !!planned && isSealed(planned);
  if (!solution || !day || !row || changed?.length) {
    goOn({});
    return;
  }
  const isBesidePlan = () => goOn({ isBesidePlan: true });
  const endDay = () => endRangeDay(day.id, isBesidePlan);
  const settleAir = () => {
    if (isBlindTooEarly) {
      dialogs.show({
        title: SEALED.title,
        message: `${SEALED.message}\n\nOr end the Range Day early: then this shot counts as RECORD ONLY.`,
        dismissable: true,
        buttons: [
          { label: 'OK', look: 'cancel' },
          { label: 'END DAY EARLY', look: 'destructive', onPress: endDay },
          { label: 'OPEN RANGE DAY', onPress: openRangeDay },
        ],
      });
      return;
    }
    const question =
      row.evidenceRole === 'record_only' ? null : airQuestion({ environment, provenance }, row);
    if (!question) settleZero({});
    else {
      ask(
        dialogs,
        question,
        () => settleZero({ air: question.air }),
        () => enterCondition(question.first),
      );
    }
  };
  const settleZero = (settled: Settled) => {
    const miss = row.evidenceRole !== 'record_only' && missBeforeFit(document, solution);
    if (!miss) {
      goOn(settled);
      return;
    }
    dialogs.show({
      ...miss,
      dismissable: true,
      buttons: [
        // Pressed out of habit, the main button must say nothing of the zero.
        { label: 'CANCEL' },
        {
          label: TURNED_SINCE,
          onPress: () =>
            askZeroedSince(dialogs, document, solution, (since) => goOn({ ...settled, zeroed: { since } })),
        },
        { label: 'NOT ZEROED: RECORD ONLY', onPress: isBesidePlan },
      ],
    });
  };
  if (!isLeftOpen(calibration, day)) {
    settleAir();
    return;
  }
  const buttons = [
    { label: 'NO, RECORD ONLY', onPress: isBesidePlan },
    { label: 'THAT DAY IS OVER', onPress: endDay },
    { label: 'YES, IT COUNTS', onPress: settleAir },
  ];
  // Whoever only closes the question has said nothing.
  dialogs.show({ ...leftOpenNotice(day, row), buttons, dismissable: true });
}

/** Whether the sheet is for this shot. A planned row has its own. */
function settleSheet(
  { documents, dialogs, targetInUse, enterCondition }: UsedSolutionPorts,
  { isBesidePlan }: Settled,
  goOn: () => void,
): void {
  const document = documents.latest();
  const { lastSolution: solution } = document;
  const sheet = !isBesidePlan && plannedRow(document) ? null : targetInUse();
  const question = solution && sheet && distanceQuestion(document, solution, sheet);
  const settle = () => {
    if (question) ask(dialogs, question, goOn, () => enterCondition('targetDistanceM'));
    else goOn();
  };
  const ofOther = solution && sheet && pairQuestion(document, solution, sheet);
  if (ofOther) ask(dialogs, ofOther, settle);
  else settle();
}

/** A spoken command may calculate while the question about the dial stands there. */
function replacedSince(
  dialled: BallisticSolution | null,
  { lastSolution, settings }: LocalData,
): { refusal: Notice } | null {
  if (!dialled || dialled.calculatedAt === lastSolution?.calculatedAt) return null;
  const distance = distanceText(dialled.distanceM, settings);
  return {
    refusal: {
      title: 'Another solution was calculated meanwhile',
      message: `Nothing was recorded. If you fired at ${distance}, calculate that distance again, enter the dial, and record it then.`,
    },
  };
}

function firedSolution(
  document: LocalData,
  {
    targetInUse,
    enterResult,
    noteBesidePlan,
  }: Pick<UsedSolutionPorts, 'targetInUse' | 'enterResult' | 'noteBesidePlan'>,
  { elevation: elevationDial, wind: windDial }: DialTexts,
  { isBesidePlan, air, zeroed: word, box, earlier }: Settled,
): Attempt<Step> {
  const { lastSolution: solution, environment, calibration } = document;
  if (solution && shotOfSolution(calibration, solution)) {
    return {
      refusal: {
        title: 'Already recorded',
        message: 'This solution was recorded once. Calculate again to record another shot.',
      },
    };
  }
  const target = targetInUse();
  const { calibratedRifle: rifle, calibratedLoad: load, baselineProfileVersionId } = firingContext(document);
  const zeroAir = rifle && load && zeroAirOf(document, rifle, load);
  const freshness =
    solution &&
    assessSolutionFreshness(solution, rifle, load, environment, baselineProfileVersionId, zeroAir);
  // The shot counts from that zero, so it comes after it.
  const zeroed = word && solution ? withWordOnZero(document, solution, true, word) : document;
  const environmentProvenance = air
    ? applyManualEnvironmentEdit(environment, document.environmentProvenance, air).provenance
    : document.environmentProvenance;
  const usedAt = earlier ? timeOfEarlierShot(calibration, earlier.day) : timeOfNextEntry(zeroed);
  const then = earlier && rifle && load && pairThen(document, { rifle, load }, usedAt, earlier.said);
  const solutionThen =
    solution && earlier ? solutionThatDay(document, solution, earlier.day, earlier.said) : solution;
  const fired = fireSolution(calibration, {
    solution: solutionThen,
    ...(then ?? { rifle, load: load && box ? withFormerRecipe(load, box) : load, fromBox: box }),
    staleReasons: freshness?.reasons ?? [],
    unmeasured: earlier
      ? unmeasuredThatDay(document, usedAt, earlier.said)
      : solution
        ? unmeasuredThen({ environment, provenance: environmentProvenance }, solution.calculatedAt)
        : undefined,
    isWindLevel:
      solutionThen && elevationDial.trim() !== ''
        ? isForLevelWind(Number(elevationDial), learnedMisses(document, solutionThen))
        : undefined,
    elevationDial,
    windDial,
    rangeDayId: document.rangeDayId,
    isBesidePlan,
    // The history wants an id for every shot. One that no paper bears must not pass for a sheet later.
    currentTargetId: (target ?? newSheet()).targetId,
    usedAt,
    writtenDay: earlier?.written,
  });
  if (fired.refusal) return fired;
  // Another shot follows this one.
  const [caution] = earlier || !load ? [] : cautionsAtHand(load, document, box?.id ?? null);
  const next = {
    ...(earlier?.zeroedBefore ? withWordBefore(document, earlier.zeroedBefore, usedAt) : zeroed),
    calibration: fired.ledger,
    environmentProvenance: earlier ? provenanceAfter(document, usedAt, earlier) : environmentProvenance,
  };
  const shot = fired.ledger.shotEvents.at(-1);
  const shotEventId = shot?.id ?? '';
  return {
    document:
      target && fired.isOnCurrentTarget
        ? withPrintedTargets(next, [createTargetPhotoTargetLink(target)])
        : next,
    notice: fired.notice && {
      ...fired.notice,
      message: [caution?.message, fired.notice.message, shot && formerRoundsNote(shot.snapshot, load)]
        .filter(Boolean)
        .join('\n\n'),
      buttons: [
        { label: 'OK' },
        ...(shot?.rangeDayRowId
          ? [{ label: 'NOT OF THE RANGE DAY', onPress: () => noteBesidePlan(shotEventId) }]
          : []),
        { label: 'ENTER RESULT', onPress: () => enterResult(shotEventId) },
      ],
    },
  };
}
