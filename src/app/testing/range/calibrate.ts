/*
 * Plays one Range Day for a load: it plans three distances, shoots at the near and the far one,
 * fits a calibration to the results, shoots at the blind one and then has the proposal evaluated,
 * reviewed and applied. Each ledger step is an attempt that either replaces the ledger in the
 * document or is told as refused. A refusal ends the steps that would follow, yet a day that has
 * begun is completed whether or not a calibration came of it.
 */
import { timeOfNextEntry } from '../../../calibration/ledger/ledger-time';
import type { LedgerStep } from '../../../calibration/ledger/step';
import { fitRangeDaySteps, freezeFittedCandidate } from '../../../calibration/proposals/propose-candidate';
import { decideProposal } from '../../../calibration/proposals/review';
import { zeroQuestion } from '../../../calibration/proposals/zero-before-fit';
import { completeRangeDay } from '../../../calibration/range-day/controls';
import { rangeDayInUse } from '../../../calibration/range-day/lifecycle';
import { startPlannedRangeDay } from '../../../calibration/range-day/start';
import { missBeforeFit } from '../../../calibration/shots/entry/before-it-counts';
import { withClicksAsKnown } from '../../../calibration/shots/scope/scope-then';
import type { Attempt } from '../../../core/steps';
import type { Phones } from './phones';
import type { Shooter } from './shooter';

/** From the plan to the calibration in force, as far as the app goes along and the truth allows. */
export function calibrate(
  loadId: string,
  distancesM: readonly [near: number, far: number, blind: number],
  { open, shoot, isHitAt }: Shooter,
  { document, change }: Phones,
  tell: (what: string) => void,
): void {
  const [near, far, blind] = distancesM;
  const { solution, document: record } = open(loadId, near);
  // No Range Day has begun at this point, so leaving here needs no completion.
  if (missBeforeFit(record, solution)) return;
  const rifle = record.rifles.find(({ id }) => id === solution.rifleId)!;
  const load = record.loads.find(({ id }) => id === loadId)!;
  // A function rather than a value, because the time of the next entry depends on the ledger,
  // which changes with each step taken.
  const actor = () => ({ at: timeOfNextEntry(document()), actorId: 'owner@example.org' });
  const take = <Step extends LedgerStep>(attempt: Attempt<Step>): boolean => {
    if (attempt.refusal) tell(`  refused: ${attempt.refusal.message.split('\n', 1)[0]}`);
    else change((now) => ({ ...now, calibration: attempt.ledger }));
    return !attempt.refusal;
  };

  function isApplied(): boolean {
    for (const distanceM of [near, far]) shoot(loadId, distanceM);
    // The question about the zero gets a yes only if the load truly hits at the rifle's zero
    // distance; otherwise nothing is fitted.
    const question = zeroQuestion(document(), rangeDayInUse(document().calibration)!);
    if (question && !isHitAt(loadId, rifle.zeroDistanceM)) return false;
    if (question) change(question.withYes);
    const steps = fitRangeDaySteps(withClicksAsKnown(document(), document().calibration));
    // The fit hands over its result only with the step that is done, so it is run to its end here.
    let step = steps.next();
    while (!step.done) step = steps.next();
    if (step.value.refusal) return false;
    if (!take(freezeFittedCandidate(document().calibration, step.value.fit, actor()))) return false;
    // Shot after the candidate is frozen, so that these results have no part in the fit they are
    // to test.
    shoot(loadId, blind);
    // The candidate just frozen is the last of the list. Only its id is kept, because each
    // decision stores a new ledger in which the proposal must be found again.
    const { id } = document().calibration.calibrationProposals.at(-1)!;
    // Stops at the first refusal: a proposal refused at 'evaluate' is neither reviewed nor
    // applied.
    return (['evaluate', 'review', 'apply'] as const).every((action) => {
      const { calibration } = document();
      const proposal = calibration.calibrationProposals.find((each) => each.id === id)!;
      return take(decideProposal(calibration, action, { proposal, rifle, note: '', ...actor() }));
    });
  }

  // With 100, 300 and 500, the rows for 100 and 300 serve the fit and row-500 is held out. The
  // distances must differ, since ids and roles are derived from them.
  const rows = distancesM.map((distanceM) => ({
    id: `row-${distanceM}`,
    distanceM,
    purpose: 'trajectory_validation' as const,
    evidenceRole: distanceM === blind ? ('blind_holdout' as const) : ('calibration_fit' as const),
  }));
  tell(`begins a Range Day with ${loadId}`);
  const outing = { rows, rifle, load, paperSize: 'a4' as const };
  if (!take(startPlannedRangeDay(document().calibration, outing, actor()))) return;
  const day = rangeDayInUse(document().calibration)!;
  const isDone = isApplied();
  take(completeRangeDay(document().calibration, day.id, actor()));
  tell(isDone ? `  applies what it has found of ${loadId}` : '  ends without a calibration');
}
