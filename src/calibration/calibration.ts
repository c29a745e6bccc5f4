import { ask } from '../core/asking';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { Attempt } from '../core/steps';
import type { LocalData } from '../document/local-data';
import { withConfirmed } from '../records/called-right';
import { withZeroDistance } from '../records/rifle/rifle-change';
import { createDevelopedVelocities, type DevelopedByLoad } from '../records/velocity/retold-velocities';
import type { TargetLink } from '../targets/photos/target-link';
import { createTargets } from '../targets/targets';
import { findRangeDay, findShot, requireProposal } from './ledger/ledger-lookup';
import { createLedgerSteps } from './ledger/ledger-steps';
import type { CalibrationProposal, UsedSolutionShotEvent, UsedSolutionSnapshot } from './ledger/ledger-types';
import { withRoundsAsKnown } from './ledger/rounds-then';
import { effectiveObservationForShot, isShotWithOthers } from './ledger/shot-results';
import { createCandidateFit } from './proposals/candidate-fit';
import { decisionQuestion } from './proposals/decision-questions';
import { missAfterFit } from './proposals/miss-after-fit';
import { decideProposal, type ProposalAction } from './proposals/review';
import { fitDayIdOf } from './proposals/workflow';
import { createRangeDayActions } from './range-day/actions';
import { orderQuestion, orderToShoot, type RangeDayPlanRow } from './range-day/draft';
import { createSheetOutput } from './range-day/sheet-output';
import type { Outing } from './range-day/start';
import { areOtherShots, type EnteredTwice } from './shots/entered-twice';
import { missBeforeFit } from './shots/entry/before-it-counts';
import { asFiredWithNamed, movedText } from './shots/entry/fired-with';
import { mistakeQuestion, saveMistake } from './shots/entry/mistake';
import { nextSteps } from './shots/entry/next-steps';
import { type NotedWithResult, noteAnew, noteBesidePlan, noteWithResult } from './shots/entry/noted-anew';
import { withAirThere } from './shots/entry/other-air';
import { formerRoundsNote, OF_ITS_LOAD } from './shots/entry/other-rounds';
import { overturnedZero } from './shots/entry/overturned-zero';
import { createRecordedAgain } from './shots/entry/recorded-again';
import type { ResultEntries } from './shots/entry/result-entries';
import { createResultRequests } from './shots/entry/result-requests';
import { sameShotsQuestion } from './shots/entry/same-shots-question';
import { type SavedResult, saveShotResult, withSavedResult } from './shots/entry/save-result';
import { savedNotice } from './shots/entry/saved-notice';
import { type SettledResult, settleResult, settleShot } from './shots/entry/settle-result';
import { mayHaveGoneAt } from './shots/entry/shown-sheet';
import { openTwice } from './shots/flight-ledger';
import { misreadWindsText } from './shots/learned/misread-winds';
import { putAwayRefusal } from './shots/put-away';
import { withScopesAsKnown } from './shots/scope/scope-then';
import { turretTests } from './shots/turret-tests';
import { knownZeroings } from './shots/zero/shown-zeroings';
import { withWordOnZero } from './shots/zero/word-on-zero';
import { besideLoadText } from './shots/zero/zero-texts';
import { askZeroedSince, TURNED_SINCE } from './shots/zero/zeroed-since';

const withResult = (document: LocalData, saved: SavedResult): LocalData => ({
  ...document,
  dopeRecords: withSavedResult(document.dopeRecords, saved),
});

/** The same of a shot that was noted anew, with what it had hit. */
const withResultNoted = (document: LocalData, noted: NotedWithResult): LocalData =>
  [noted, noted.result ?? []].flat().reduce(withResult, document);

/** What follows from a result. Whoever reads there that it went to the wrong side corrects it at once. */
function withWhatFollows(
  result: Attempt<SavedResult>,
  latest: LocalData,
  developed: DevelopedByLoad,
  onCorrect: () => void,
  /** What it was first recorded with, which may be another load than was fired. */
  first?: UsedSolutionSnapshot,
): Attempt<SavedResult> {
  if (result.refusal) return result;
  const { saved, ledger } = result;
  const document = withResult({ ...latest, calibration: ledger }, result);
  const { snapshot } = findShot(withRoundsAsKnown(document, ledger), saved.shot.id) ?? saved.shot;
  const { load: loadThen } = snapshot;
  const load = latest.loads.find(({ id }) => id === loadThen.id);
  const next = [
    ...nextSteps(document, saved, developed.get(loadThen.id)),
    misreadWindsText(document, saved.shot.id),
  ];
  const moved = first && movedText(first, saved.shot);
  const former = formerRoundsNote(snapshot, load);
  const buttons = [{ label: 'OK' }, { label: 'CORRECT RESULT', onPress: onCorrect }];
  const besideLoad = saved.toDo && besideLoadText(document, saved.shot.snapshot.calculation);
  const kept =
    besideLoad && `${besideLoad} To zero it with this load instead, press CHECK on the SOLUTION tab.`;
  // The scope is zeroed with the rounds of now.
  const told = former ? { ...saved, toDo: '' } : { ...saved, toDo: kept || saved.toDo };
  const notes = [moved, former].filter(Boolean).join(' ');
  return { ...result, notice: { ...savedNotice(told, next, notes), buttons } };
}

/** What the DOPE page does, from the printed sheet to the calibrated profile. */
export function createCalibration(core: Core) {
  const { documents, session, navigation, platform } = core;
  const { clock, timers } = platform;
  const dialogs = dialogsInChosenUnits(core);
  const { enterResult } = core.subject(createResultRequests);
  const recordedAgain = core.subject(createRecordedAgain);
  const developed = core.subject(createDevelopedVelocities);
  const steps = createLedgerSteps({ documents, dialogs, clock });
  const sheet = createSheetOutput({ targets: core.subject(createTargets), documents, dialogs, timers });
  const fit = createCandidateFit({
    ...{ documents, steps, dialogs, timers, monotonicMs: clock.monotonicMs },
    developedNow: () => developed.getState().byLoad,
  });
  session.onAccountChange(() => {
    sheet.reset();
    fit.reset();
  });

  const days = createRangeDayActions({ documents, dialogs, navigation, steps, sheet });

  /** A load that is known to miss at the zero is zeroed first. */
  function startDay(rows: readonly RangeDayPlanRow[], outing: Outing, then: () => void): void {
    const { rifle, load } = outing;
    const pair = { rifleId: rifle.id, loadId: load.id, inputs: rifle };
    const start = () => days.startPlannedRangeDay(rows, outing) && then();
    const isFitted = rows.some(({ evidenceRole }) => evidenceRole !== 'record_only');
    const miss = isFitted ? missBeforeFit(documents.latest(), pair) : null;
    if (!miss) {
      start();
      return;
    }
    dialogs.show({
      ...miss,
      dismissable: true,
      buttons: [
        { label: 'NOT YET', look: 'cancel' },
        // Pressed out of habit, the main button must say nothing of the zero.
        { label: 'START, ZERO IT AT THE RANGE', onPress: start },
        {
          label: TURNED_SINCE,
          onPress() {
            askZeroedSince(dialogs, documents.latest(), pair, (since) => {
              documents.update((now) => withWordOnZero(now, pair, true, { since }));
              start();
            });
          },
        },
      ],
    });
  }

  /** True once it is stored. `fired`: the shot as it is noted anew, with the load that it turned out to be of, where its turrets stood, or in the air of that place. */
  function storeResult(
    shotEventId: string,
    entries: ResultEntries,
    correctedId: string | null,
    fired?: UsedSolutionShotEvent,
  ): boolean {
    const before = documents.latest();
    const saved = steps.takeTapByTap(
      (ledger, { at }) => {
        const latest = documents.latest();
        const noted = fired && noteAnew(ledger, shotEventId, fired, at);
        if (noted?.refusal) return noted;
        const shotId = noted?.shotEventId ?? shotEventId;
        const result = saveShotResult(
          noted?.ledger ?? ledger,
          shotId,
          entries,
          at,
          noted ? null : correctedId,
          {
            turretTests: turretTests(latest),
            zeroings: knownZeroings(noted ? { ...latest, calibration: noted.ledger } : latest),
            asKnown: (kept) => withScopesAsKnown(latest, kept),
          },
        );
        const told = withWhatFollows(
          result,
          latest,
          developed.getState().byLoad,
          () => enterResult(shotId),
          noted?.saved.shot.snapshot,
        );
        return told.refusal ? told : { ...told, noted };
      },
      (document, { noted, ...result }) => withResult(noted ? withResult(document, noted) : document, result),
    );
    if (saved) askOfResult(before, saved.saved.shot.id);
    return saved !== null;
  }

  /** A photo knows nothing of turret and scope: what its group says against them is asked once that is saved. */
  function askOfPhotoResult(before: LocalData, shotEventId: string): void {
    const { calibration } = documents.latest();
    const result = effectiveObservationForShot(calibration, shotEventId);
    const shot = findShot(calibration, shotEventId);
    if (!result || isShotWithOthers(result) || !shot || turretTests(before).has(shot.targetId)) {
      askOfResult(before, shotEventId);
      return;
    }
    const leftOpen = { label: 'NOT SURE', onPress: () => askOfResult(before, shotEventId) };
    settleShot(dialogs, before, shot, result, leftOpen, ({ fired, zeroDistanceM }) => {
      if (zeroDistanceM) documents.update(withZeroDistance(shot.snapshot.rifle.id, zeroDistanceM));
      if (fired) documents.update(withAirThere(shot, fired));
      const noted =
        fired &&
        steps.take((ledger, { at }) => noteWithResult(ledger, shotEventId, fired, at), withResultNoted);
      askOfResult(before, noted?.shotEventId ?? shotEventId);
    });
  }

  /** What only the shooter knows of a result once it is saved. */
  function askOfResult(before: LocalData, shotEventId: string): void {
    const isOfThis = ({ first, again }: EnteredTwice) =>
      [first, again].some(({ shot }) => shot.id === shotEventId);
    const twice = openTwice(documents.latest()).find(isOfThis);
    const askOfZero = () => askOfOverturnedZero(before, shotEventId);
    if (twice && !openTwice(before).some(isOfThis)) askIfSame(twice, askOfZero);
    else askOfZero();
  }

  /** Two people may have entered one group, or one of them did so twice. `then` follows whatever they say. */
  function askIfSame(twice: EnteredTwice, then?: () => void): void {
    const { shot } = twice.again;
    const others = () => {
      documents.update(withConfirmed([areOtherShots(shot)]));
      then?.();
    };
    const same = () => {
      steps.take((ledger, { at }) => saveMistake(ledger, shot.id, at), withResult);
      then?.();
    };
    const question = {
      ...sameShotsQuestion(twice, documents.latest().settings),
      ...{ confirm: 'THE SAME SHOTS', cancel: 'SAY LATER', isCancelFirst: true },
      another: { label: 'OTHER SHOTS', onPress: others },
    };
    ask(dialogs, question, same, then);
  }

  function askOfOverturnedZero(before: LocalData, shotEventId: string): void {
    const question = overturnedZero(before, documents.latest(), shotEventId);
    const askOfFit = () => askOfMissAfterFit(before, shotEventId);
    if (question) ask(dialogs, question, () => documents.update(question.withYes), askOfFit);
    else askOfFit();
  }

  function askOfMissAfterFit(before: LocalData, shotEventId: string): void {
    const question = missAfterFit(before, documents.latest(), shotEventId);
    if (!question) return;
    const note = 'The scope was off when it was shot.';
    ask(dialogs, question, () => endCalibration(question.proposalId, note));
  }

  /** For a calibration that made up for something else that was wrong: it ends with that. */
  const endCalibration = (proposalId: string, note: string) =>
    void steps.take((ledger, actor) =>
      decideProposal(ledger, 'revert', { proposal: requireProposal(ledger, proposalId), note, ...actor }),
    );

  return {
    sheet,
    fit,
    ...days,

    /** `then` follows once the day has started; until then the plan stays as it was drafted. */
    startPlannedRangeDay(planned: readonly RangeDayPlanRow[], outing: Outing, then: () => void): void {
      const inOrder = orderToShoot(planned);
      if (!inOrder) startDay(planned, outing, then);
      else {
        const another = { label: 'TAKE THIS ORDER', onPress: () => startDay(inOrder, outing, then) };
        ask(dialogs, { ...orderQuestion(planned, inOrder), another }, () => startDay(planned, outing, then));
      }
    },

    /** `then` follows once the result is stored; until then the entries are still needed. */
    savePendingObservation(
      shotEventId: string,
      typed: ResultEntries,
      correctedId: string | null,
      then: () => void,
    ): void {
      const document = documents.latest();
      const isHidden = typed.inspectionState === 'not_inspected';
      const anew = isHidden ? undefined : asFiredWithNamed(document, shotEventId, typed);
      if (anew?.refusal) {
        dialogs.show(anew.refusal);
        return;
      }
      const entries = anew ? { ...typed, ...OF_ITS_LOAD } : typed;
      const shot = anew?.shot ?? findShot(document.calibration, shotEventId);
      const save = ({ fired = anew?.shot, zeroDistanceM, wasCalm }: SettledResult) => {
        if (shot && zeroDistanceM) documents.update(withZeroDistance(shot.snapshot.rifle.id, zeroDistanceM));
        if (shot && fired) documents.update(withAirThere(shot, fired));
        if (storeResult(shotEventId, { ...entries, wasCalm }, correctedId, fired)) then();
      };
      if (shot) settleResult(dialogs, document, shot, entries, save);
      else save({});
    },

    /** For a shot that was never fired as recorded; `then` follows once that is stored, or `keepResult` for whoever records it again. */
    recordMistake(shot: UsedSolutionShotEvent, then?: () => void, keepResult?: () => void): void {
      const record = (next?: () => void) => {
        if (steps.take((ledger, { at }) => saveMistake(ledger, shot.id, at), withResult)) next?.();
      };
      const onAgain =
        keepResult &&
        (() => {
          recordedAgain.begin(shot);
          record(keepResult);
        });
      ask(dialogs, mistakeQuestion(documents.latest().calibration, shot, onAgain), () => record(then));
    },

    /** How a shot is noted at the sheet on its photo, where it may have gone there: gives the new id. */
    noteAtSheet(shotEventId: string, sheet: TargetLink): (() => string | null) | null {
      const isPossible = () => mayHaveGoneAt(documents.latest(), shotEventId, sheet);
      const note = () =>
        steps.take(
          (ledger, { at }) => noteAnew(ledger, shotEventId, { targetId: sheet.targetId }, at),
          withResult,
        );
      return isPossible() ? () => (isPossible() && note()?.shotEventId) || null : null;
    },

    /** Gives how the shot is known from then on; null where nothing was stored. */
    noteBesidePlan: (shotEventId: string) =>
      steps.take((ledger, { at }) => noteBesidePlan(ledger, shotEventId, at), withResultNoted),

    endCalibration,
    askOfPhotoResult,
    askIfSame: (twice: EnteredTwice) => askIfSame(twice),

    /** `then` follows once the decision is stored. */
    decide(action: ProposalAction, proposal: CalibrationProposal, note: string, then?: () => void): void {
      if (steps.isSecondTap()) return;
      const document = documents.latest();
      const day = findRangeDay(document.calibration, fitDayIdOf(proposal) ?? '');
      const refusal = action === 'evaluate' && putAwayRefusal(document, day, 'blind_holdout');
      const { rifleId, loadId } = proposal.baseProfile;
      const rifle = document.rifles.find(({ id }) => id === rifleId);
      const load = document.loads.find(({ id }) => id === loadId);
      const decide = () => {
        const taken = steps.take((ledger, actor) =>
          refusal ? { refusal } : decideProposal(ledger, action, { proposal, rifle, load, note, ...actor }),
        );
        if (taken) then?.();
      };
      const question = refusal ? null : decisionQuestion(document, action, proposal);
      if (question) ask(dialogs, question, decide);
      else decide();
    },
  };
}
