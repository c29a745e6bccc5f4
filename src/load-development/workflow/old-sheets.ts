import { answerTo } from '../../records/called-right';
import { isSurelyOne } from '../../records/charges/names/powder-names';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, textOf } from '../../shared/stored-values';
import { localTimeText } from '../../shared/times';
import { listed } from '../../shared/words';
import { named, powdersIn } from '../model/plans/plan-powders';
import { withPowderByNow } from '../model/plans/powder';
import { sameSteps } from '../model/plans/revision-words';
import {
  type ChargeWarnings,
  chargesText,
  type RoundCharge,
  roundCharges,
  unloadedText,
} from '../model/plans/round-charge';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { batchesOfRun, roundsLeft } from '../model/runs/reload-batches';
import { chargeText } from '../model/values/quantity';
import { saidOfCharges } from './loaded-boxes';
import type { PlanAtHand } from './plan-words';
import { isOneFor } from './powder-kin';
import { plansForSame } from './shelf';

// A plan on paper lies at the bench for weeks, and goes on to say what was planned then, and nothing of a maximum that was lowered since.

const PRINTED = 'Printed ';
const GONE = 'Thrown away ';
/** Between the time of a print and what it warned of. */
const WARNED = ' ';

/** As what the account keeps that a plan was printed: no file tells it. */
export const printedAnswer = (
  { id }: Pick<DevelopmentRevision, 'id'>,
  at: string,
  warnings: ChargeWarnings = {},
): string => answerTo([`${PRINTED}${at}`, ...new Set(Object.values(warnings))].join(WARNED), id);

interface Sheet {
  at: string;
  /** What it warned of when it was made. */
  warned: string;
  /** Of a sheet for one step alone. */
  stepId?: string;
}

const sheetOf = remembered(({ createdAt: at, manifest, metadata }: DevelopmentArtifact): Sheet => {
  const cells = [...listOf(manifest.cells), ...listOf(manifest.assignments)];
  const warnings = [
    ...Object.values(membersOf(manifest.warnings)),
    ...cells.map((cell) => membersOf(cell).warning),
  ];
  return { at, warned: warnings.map(textOf).join(WARNED), stepId: textOf(metadata.stepId) };
});

interface OldSheet {
  text: string;
  /** What the account keeps once it is thrown away. */
  gone: string;
}

type AtHand = PlanAtHand & {
  snapshot: Pick<LoadDevelopmentSnapshot, 'artifacts' | 'runs' | 'developmentBatches'>;
};

/**
 * Which of these sheets say something else than counts by now; `of`: whose they are. Those of one step are papers of their own, and whoever
 * throws one away throws away all that were made of the same before.
 */
const oldOnes = (
  name: string,
  of: string,
  sheets: readonly Sheet[],
  answers: readonly string[],
  changesOn: (sheet: Sheet) => string[],
): OldSheet[] =>
  [...grouped(sheets, ({ stepId = '' }) => stepId)].flatMap(([stepId, alike]) => {
    const goneOf = (at: string) => answerTo(`${GONE}${at}`, [of, stepId].filter(Boolean).join(' '));
    const byTime = [...alike].sort((one, other) => one.at.localeCompare(other.at));
    const thrownAway = byTime.findLastIndex(({ at }) => answers.includes(goneOf(at)));
    const old = byTime.slice(thrownAway + 1).filter((sheet) => changesOn(sheet).length > 0);
    const last = old.at(-1);
    if (!last) return [];
    const which = old.length > 1 ? `Each ${name} up to` : `The ${name} of`;
    return {
      text: `${which} ${localTimeText(last.at)} says ${changesOn(last).join('; ')}.`,
      gone: goneOf(last.at),
    };
  });

/** Which of these rounds a sheet names without what is to be warned of by now. */
const unwarnedOn = ({ warned }: Sheet, rounds: readonly RoundCharge[]): string[] =>
  [...grouped(rounds, ({ warning }) => warning ?? '')].flatMap(([warning, each]) =>
    warning === '' || warned.includes(warning) ? [] : `${chargesText(each)} (by now ${warning})`,
  );

/** What a sheet leaves open contradicts nothing that is said later. */
const contradicts = (then: readonly RoundCharge[], now: readonly RoundCharge[]): boolean =>
  then.some(({ charge, powder }, i) => {
    if (!charge) return false;
    const { charge: byNow, powder: called = '' } = now[i] ?? {};
    const isOther = powder !== '' && (called === '' || !isSurelyOne(powder, called));
    return chargeText(charge) !== chargeText(byNow) || isOther;
  });

const toldCharges = (rounds: readonly RoundCharge[]): string =>
  chargesText(rounds) || rounds.map(unloadedText).find(Boolean) || 'not planned';

/** Between the same ends, a ladder may have other charges. */
function changedText(then: readonly RoundCharge[], now: readonly RoundCharge[]): string {
  const isTold = toldCharges(then) !== toldCharges(now);
  const [before, after] = [then, now].map((rounds) =>
    isTold ? toldCharges(rounds) : listed(rounds.map(({ charge }) => chargeText(charge)).filter(Boolean)),
  );
  return `${before}, and by now it is ${after}`;
}

/** Each change once, with the steps that it is about, as the sheet numbers them. */
const inSteps = (changes: readonly { step: number; text: string }[]): string[] =>
  [...grouped(changes, ({ text }) => text)].map(([text, alike]) => {
    const steps = alike.map(({ step }) => String(step));
    return `for step${steps.length > 1 ? 's' : ''} ${listed(steps)}: ${text}`;
  });

/**
 * The sheets of a plan that say other charges than count by now, or say nothing of a maximum that is below them, until their owner has thrown
 * them away. With `isMeant`, only what is above the maximum of such rounds counts.
 */
export function oldSheets({ plan, snapshot }: AtHand, isMeant?: (round: RoundCharge) => boolean): OldSheet[] {
  const { revisions, artifacts, runs, powders, answers = [] } = snapshot;
  const current = revisions.find(({ id }) => id === plan.activeRevisionId);
  const judged = (rounds: readonly RoundCharge[]) => (isMeant ? rounds.filter(isMeant) : rounds);
  const prints = answers.filter((answer) => answer.includes(`: ${PRINTED}`));
  const roundsOf = (revision: DevelopmentRevision, step: DevelopmentStep | undefined) => {
    const warnings = saidOfCharges({ plan, revision, snapshot });
    return step ? roundCharges(withPowderByNow(revision, powders), step, warnings) : [];
  };
  return revisions.flatMap((revision) => {
    if (!current || revision.planId !== plan.id) return [];
    const ofRevision = artifacts.filter(({ revisionId }) => revisionId === revision.id);
    const begin = answerTo(PRINTED, revision.id);
    const printed = prints.flatMap((print) => {
      if (!print.startsWith(begin)) return [];
      const [at = '', ...warned] = print.slice(begin.length).split(WARNED);
      return { at, warned: warned.join(WARNED) };
    });
    const kept = ofRevision.filter(
      ({ kind, runId }) => kind === 'plan_pdf' || (kind === 'target_pdf' && runId === null),
    );
    const changesOn = (sheet: Sheet) => {
      const steps = sameSteps(revision.steps, current.steps);
      const changes = revision.steps.flatMap((step, i) => {
        if (sheet.stepId && sheet.stepId !== step.id) return [];
        const [then, now] = [roundsOf(revision, step), roundsOf(current, steps[i])];
        const texts =
          !isMeant && contradicts(then, now) ? [changedText(then, now)] : unwarnedOn(sheet, judged(then));
        return texts.map((text) => ({ step: i + 1, text }));
      });
      const isOfOneStep = sheet.stepId || revision.steps.length === 1;
      return isOfOneStep ? changes.map(({ text }) => text) : inSteps(changes);
    };
    // Targets of a run tell what is in its own rounds, whatever was planned since.
    const ofRuns = runs.flatMap((run) => {
      if (run.revisionId !== revision.id) return [];
      const targets = ofRevision.filter(({ kind, runId }) => kind === 'target_pdf' && runId === run.id);
      return oldOnes('target sheet', run.id, targets.map(sheetOf), answers, (sheet) => {
        const step = revision.steps.find(({ id }) => id === run.stepId);
        const toFire = roundsOf(revision, step).filter(({ point }) => !isFired(run, point.id, snapshot));
        return unwarnedOn(sheet, judged(toFire));
      });
    });
    return [
      ...oldOnes('sheet', revision.id, [...kept.map(sheetOf), ...printed], answers, changesOn),
      ...ofRuns,
    ];
  });
}

/**
 * What a plan's own page tells: a maximum that is lowered there may be that of other plans' sheets. What else has changed in those plans says
 * nothing of this one.
 */
export function oldSheetsBeside(place: AtHand & { revision: DevelopmentRevision }): OldSheet[] {
  const { plan, revision, snapshot } = place;
  const powders = powdersIn(withPowderByNow(revision, snapshot.powders));
  const isOfPlan = ({ powder }: RoundCharge) =>
    powders.some((own) => isOneFor(snapshot)(named(own), named(powder)));
  return plansForSame(place).flatMap((each) =>
    each.id === plan.id
      ? oldSheets(place)
      : oldSheets({ plan: each, snapshot }, isOfPlan).map(({ text, gone }) => ({
          gone,
          text: `“${each.title}”: ${text}`,
        })),
  );
}

/** Nobody shoots at its target again. */
function isFired(run: DevelopmentRun, pointId: string, { developmentBatches }: AtHand['snapshot']): boolean {
  const result = run.results.find(({ testPointId }) => testPointId === pointId);
  const box = batchesOfRun(developmentBatches, run).find(({ testPointId }) => testPointId === pointId);
  return (result?.actualShotsFired ?? 0) > 0 && (!box || roundsLeft(box, result) === 0);
}
