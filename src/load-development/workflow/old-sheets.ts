import { answerTo } from '../../records/called-right';
import { localTimeText } from '../../shared/times';
import { withPowderByNow } from '../model/plans/powder';
import { sameSteps } from '../model/plans/revision-words';
import { chargesText, roundCharges } from '../model/plans/round-charge';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { chargeText } from '../model/values/quantity';
import type { PlanAtHand } from './plan-words';

// A plan on paper lies at the bench for weeks, and goes on to say what was planned then.

const PRINTED = 'Printed ';
const GONE = 'Thrown away ';

/** As what the account keeps that a plan was printed: no file tells it. */
export const printedAnswer = ({ id }: Pick<DevelopmentRevision, 'id'>, at: string): string =>
  answerTo(`${PRINTED}${at}`, id);

/** Targets of a run tell what is in its own rounds, whatever was planned since. */
const isOfPlan = ({ kind, runId }: DevelopmentArtifact): boolean =>
  kind === 'plan_pdf' || (kind === 'target_pdf' && runId === null);

interface OldSheet {
  text: string;
  /** What the account keeps once it is thrown away. */
  gone: string;
}

/** The sheets of a plan that say other charges than count by now, until their owner has thrown them away. */
export function oldSheets({
  plan,
  snapshot,
}: PlanAtHand & { snapshot: Pick<LoadDevelopmentSnapshot, 'artifacts'> }): OldSheet[] {
  const { revisions, artifacts, powders, answers = [] } = snapshot;
  const current = revisions.find(({ id }) => id === plan.activeRevisionId);
  const prints = answers.filter((answer) => answer.includes(`: ${PRINTED}`));
  const roundsOf = (revision: DevelopmentRevision, step: DevelopmentStep | undefined) =>
    step ? roundCharges(withPowderByNow(revision, powders), step) : [];
  return revisions.flatMap((revision) => {
    if (!current || revision.planId !== plan.id || revision === current) return [];
    const begin = answerTo(PRINTED, revision.id);
    const at = [
      ...artifacts
        .filter(isOfPlan)
        .flatMap(({ revisionId, createdAt }) => (revisionId === revision.id ? createdAt : [])),
      ...prints.flatMap((print) => (print.startsWith(begin) ? print.slice(begin.length) : [])),
    ]
      .sort()
      .at(-1);
    const gone = answerTo(`${GONE}${at}`, revision.id);
    if (!at || answers.includes(gone)) return [];
    const steps = sameSteps(revision.steps, current.steps);
    const changes = revision.steps.flatMap((step, i) => {
      const [then, now] = [roundsOf(revision, step), roundsOf(current, steps[i])];
      const [said, says] = [then, now].map((rounds) =>
        rounds.map(({ charge, powder }) => `${chargeText(charge)} ${powder}`).join(),
      );
      return said === says
        ? []
        : `${chargesText(then)}, and by now it is ${chargesText(now) || 'not planned'}`;
    });
    return changes.length > 0
      ? [{ text: `The sheet of ${localTimeText(at)} says ${changes.join('; ')}.`, gone }]
      : [];
  });
}
