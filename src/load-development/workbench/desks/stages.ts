import { createStore } from 'zustand/vanilla';
import type { Core } from '../../../core/core';
import { errorText } from '../../../shared/error-text';
import { grouped } from '../../../shared/grouped';
import { counted, spaced } from '../../../shared/words';
import { assertCurrentAnalysisForCandidateDecision } from '../../model/analysis/currency';
import { areCompatible } from '../../model/analysis/input';
import { holdsResults, isGivenUp, runsShot } from '../../model/analysis/run-evidence';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { areAllConfirmed, batchesOfRun } from '../../model/runs/reload-batches';
import { toSettle } from '../../run-editor/draft';
import { holdsTypedResults } from '../../run-editor/points';
import { runsCountedFor } from '../../workflow/counting-runs';
import { mobileWorkflowFacts } from '../../workflow/facts';
import { revisionBlocker } from '../../workflow/readiness';
import { type WorkflowStageChoice, workflowStageChoices } from '../../workflow/stage-choices';
import {
  deriveMobileWorkflowState,
  joinedWorkflowState,
  type MobileWorkflowState,
  resolveMobileWorkflowStageNavigation,
  type WorkflowStageId,
} from '../../workflow/stages';
import {
  isAnalysisStale,
  isOpen,
  type Place,
  type Places,
  placeAt,
  revisionAbove,
  runsOfRevision,
} from '../place';
import {
  analysisRoute,
  type LoadDevelopmentView,
  offlineTargetsRoute,
  planRoute,
  runRoute,
} from '../route/route';
import type { Workbench } from '../workbench';
import type { PlanEditors } from './plan-editors';
import type { RunEditors } from './run-editors';

/** The two views of a run. */
export type RunSection = 'ammunition' | 'results';

/** Where each stage of a run is found. */
const PAGES: Readonly<Record<WorkflowStageId, LoadDevelopmentView>> = {
  PLAN: 'plan',
  AMMUNITION: 'run',
  TARGETS: 'exports',
  RESULTS: 'run',
  ANALYSIS: 'analysis',
  NEXT_DECISION: 'next_decision',
};

/** Their pages are the same for each run of a test. */
const OF_ALL_RUNS: readonly WorkflowStageId[] = ['ANALYSIS', 'NEXT_DECISION'];

/** One run stands for all of its test: the latest that has brought results. */
function oneOfEachTest(
  choices: readonly WorkflowStageChoice[],
  { revision, snapshot }: Places['plan'],
): WorkflowStageChoice[] {
  const runOf = ({ runId }: WorkflowStageChoice) => snapshot.runs.find(({ id }) => id === runId);
  const isShot = (choice: WorkflowStageChoice): boolean => {
    const run = runOf(choice);
    return run !== undefined && holdsResults(run, snapshot.dispositions);
  };
  const tests = grouped(choices, (choice) => `${runOf(choice)?.revisionId} ${choice.stepId}`);
  return [...tests.values()].map((ofTest) => {
    const choice = ofTest.findLast(isShot) ?? ofTest.at(-1)!;
    const step = revision.steps.find(({ id }) => id === choice.stepId);
    return ofTest.length > 1 && step
      ? { ...choice, label: `${step.name} · ${counted(ofTest.length, 'run')}` }
      : choice;
  });
}

const SECTIONS: Partial<Record<WorkflowStageId, RunSection>> = {
  AMMUNITION: 'ammunition',
  RESULTS: 'results',
};

/** What somebody has come to a run for, until the page shows it. */
interface Wanted {
  /** The chronograph's session whose rounds these are. */
  sessionId: string;
  /** The field to type into. */
  fieldKey: string;
}

const NOTHING_WANTED: Wanted = { sessionId: '', fieldKey: '' };

interface StagesState extends Wanted {
  /** The run that lies open, or did last, and the view of it that shows. */
  runId: string;
  section: RunSection;
  /** The stage that waits for the owner to say with which run, and of which revision; of one step, where they have said that. */
  asked: { stage: WorkflowStageId; revisionId: string; stepId?: string } | null;
}

interface StagePorts {
  workbench: Workbench;
  planEditors: Pick<PlanEditors, 'isPending' | 'leaveFor'>;
  runEditors: Pick<RunEditors, 'isPending' | 'getState'>;
  alert: Core['alert'];
}

const analysisBlocker = (run: DevelopmentRun, { snapshot }: Place): string =>
  holdsResults(run, snapshot.dispositions)
    ? ''
    : 'Record at least one shot for this exact run before analysis.';

function decisionBlocker(place: Place): string {
  try {
    assertCurrentAnalysisForCandidateDecision(place.analysis, isAnalysisStale(place));
    return '';
  } catch (error) {
    return errorText(error, 'Generate the analysis again first.');
  }
}

/** What a page needs beside a plan that may be loaded; empty when it is there. */
function missingFor(view: LoadDevelopmentView, run: DevelopmentRun, place: Place): string {
  if (view === 'analysis') return analysisBlocker(run, place);
  return view === 'next_decision' ? decisionBlocker(place) : '';
}

/** Takes the owner from one stage of the work to another, always with the very run that they mean. */
export function createStages({ workbench, planEditors, runEditors, alert }: StagePorts) {
  const store = createStore<StagesState>(() => ({
    runId: '',
    section: 'ammunition',
    asked: null,
    ...NOTHING_WANTED,
  }));
  const { getState, setState } = store;
  const verifiedAccountId = workbench.ownerUserId;

  function stateOfRun(place: Place): MobileWorkflowState {
    const { acknowledgement: safetyAcknowledgement } = place;
    return deriveMobileWorkflowState(
      mobileWorkflowFacts({
        ...place,
        verifiedAccountId,
        safetyAcknowledgement,
        isAnalysisStale: isAnalysisStale(place),
      }),
    );
  }

  /** Of the run that lies open; where none does, of all that was planned there. */
  function stateAt(place: Place): MobileWorkflowState {
    const { snapshot, revision, step, run } = place;
    const state = stateOfRun(place);
    if (!revision || run) return state;
    const countedFor = runsCountedFor(revision, snapshot);
    const runsOf = ({ id }: DevelopmentStep) =>
      countedFor(id).filter((each) => !isGivenUp(each, snapshot.dispositions));
    if (revision.steps.every((each) => runsOf(each).length === 0)) return state;
    const planned = step ? [step] : revision.steps;
    // Whoever calls a plan complete has left out what wasn't begun.
    const meant =
      place.plan?.status === 'complete' ? planned.filter((each) => runsOf(each).length > 0) : planned;
    const steps = meant.map((each) => {
      const ofStep = runsOf(each);
      return ofStep.length > 0
        ? ofStep.map((run) => stateOfRun(placeAt(runRoute(run), snapshot)))
        : [stateOfRun(placeAt(analysisRoute(revision, each.id), snapshot))];
    });
    return joinedWorkflowState(state, steps);
  }

  function choicesFor(
    stage: WorkflowStageId,
    place: Places['plan'],
    wantedStepId?: string,
  ): WorkflowStageChoice[] {
    const { snapshot, acknowledgement: safetyAcknowledgement } = place;
    const choices = workflowStageChoices({
      ...place,
      verifiedAccountId,
      safetyAcknowledgement,
      runs: snapshot.runs,
      stage,
    });
    const wanted = wantedStepId ? choices.filter(({ stepId }) => stepId === wantedStepId) : choices;
    return OF_ALL_RUNS.includes(stage) ? oneOfEachTest(wanted, place) : wanted;
  }

  /** A run lies in the revision that planned it. */
  function placeOfRun({ runId }: WorkflowStageChoice, { snapshot }: Place): Places['run'] | undefined {
    const run = snapshot.runs.find(({ id }) => id === runId);
    const place = run && placeAt(runRoute(run), snapshot);
    return place && isOpen('run', place) ? place : undefined;
  }

  /** Goes to the stage of a run, or gives the reason why there is nothing to do yet. */
  function openRunAt(stage: WorkflowStageId, place: Places['run']): string {
    const { run, revision, acknowledgement: safetyAcknowledgement } = place;
    const section = SECTIONS[stage];
    if (section) {
      setState({ runId: run.id, section });
      workbench.goTo(runRoute(run));
      return '';
    }
    const view = PAGES[stage];
    const route = { ...analysisRoute(revision, run.stepId), runId: run.id, view };
    const blocker =
      revisionBlocker({ ...place, safetyAcknowledgement }) ||
      missingFor(view, run, placeAt(route, place.snapshot));
    if (blocker) return blocker;
    // Targets come before the range: after results, their page begins with a file to bring in.
    if (stage === 'TARGETS') setState({ runId: run.id, section: 'ammunition' });
    workbench.goTo(route);
    return '';
  }

  /** To all that comes into question; among several things the owner chooses, and no run is made before they say so. */
  function openOrAsk(stage: WorkflowStageId, place: Places['plan'], stepId?: string): void {
    const [only, ...others] = choicesFor(stage, place, stepId);
    const choice = others.length === 0 ? only : undefined;
    const ofRun = choice && placeOfRun(choice, place);
    if (ofRun) refuse(stage, openRunAt(stage, ofRun));
    else if (choice?.kind === 'offline_targets' && !choice.blocker) {
      workbench.goTo(offlineTargetsRoute(place.revision, choice.stepId));
    } else setState({ asked: { stage, revisionId: place.revision.id, stepId } });
  }

  function refuse(stage: WorkflowStageId, reason: string): void {
    const title = stage === 'TARGETS' ? 'TARGETS BLOCKED' : `Before ${spaced(stage.toLowerCase())}`;
    if (reason) alert(title, reason);
  }

  /** Whoever comes back to a run that is loaded, or was shot, wants to write results, or was doing so. */
  function follow(): void {
    const { run, snapshot } = workbench.place();
    if (!run || run.id === getState().runId) return;
    const batches = batchesOfRun(snapshot.developmentBatches, run);
    const { editor } = runEditors.getState();
    const isShot =
      holdsResults(run, snapshot.dispositions) ||
      (editor !== null && holdsTypedResults(editor.getState().content));
    setState({ runId: run.id, section: areAllConfirmed(batches) || isShot ? 'results' : 'ammunition' });
  }

  const pendingNote = (): string => {
    const { editor } = runEditors.getState();
    if (editor && runEditors.isPending()) {
      return `${toSettle(editor.getState().content)} You can still switch the Ammunition / Results tabs inside this run.`;
    }
    return planEditors.isPending()
      ? 'Use SAVE PLAN & CONTINUE first. Your draft stays on this phone; the saved revision has not changed.'
      : '';
  };

  /** What a press on a stage does. */
  function open(stage: WorkflowStageId): void {
    const place = workbench.place();
    if (!isOpen('plan', place)) return;
    const { plan, revision, route, run } = place;
    const section = SECTIONS[stage];
    if (route.view === 'run' && run && section) {
      setState({ section });
      return;
    }
    const pending = pendingNote();
    if (pending) {
      alert('Keep your changes', pending);
      return;
    }
    if (stage === 'PLAN') {
      workbench.goTo(planRoute(revisionAbove(place)));
      return;
    }
    if (!isOpen('run', place)) {
      openOrAsk(stage, place);
      return;
    }
    const { blocker } = resolveMobileWorkflowStageNavigation({
      stage,
      state: stateAt(place),
      planId: plan.id,
      revisionId: revision.id,
    });
    // What a run has to show is seen also while something before it is missing.
    const refusal = section
      ? ''
      : revisionBlocker({ ...place, safetyAcknowledgement: place.acknowledgement }) || (blocker ?? '');
    refuse(stage, refusal || openRunAt(stage, place));
  }

  return {
    ...store,
    follow,
    stateAt,
    choicesFor,
    showSection: (section: RunSection) => setState({ section }),
    /** To one view of this run, from wherever somebody reads of it, and there to what they want. */
    async openRun(run: DevelopmentRun, section: RunSection, wanted: Partial<Wanted> = {}): Promise<void> {
      await planEditors.leaveFor(runRoute(run));
      if (workbench.place().run?.id === run.id) setState({ section, ...NOTHING_WANTED, ...wanted });
    },
    arrive: () => setState(NOTHING_WANTED),
    closeChoices: () => setState({ asked: null }),

    open,

    /** The first analysis waits for the owner, who may choose its runs; one that leaves out results is made anew. */
    async analyseAll(): Promise<void> {
      open('ANALYSIS');
      const place = workbench.place();
      if (place.route.view !== 'analysis' || !isOpen('analysis', place)) return;
      const { analysis, revision, step, snapshot } = place;
      const runs = runsOfRevision(snapshot, revision).filter((run) => run.stepId === step.id);
      const shot = runsShot(runs, snapshot.dispositions);
      const isWhole = !isAnalysisStale(place) && shot.every(({ id }) => analysis.selectedRunIds.includes(id));
      // Which of those belong together that can't all be counted at once, only the owner knows.
      if (!isWhole && areCompatible(shot)) await workbench.do.generateAnalysis(shot.map(({ id }) => id));
    },

    /** The ammunition of a step: its run, or the choice among several. */
    openAmmunition(stepId: string): void {
      const place = workbench.place();
      if (isOpen('plan', place)) openOrAsk('AMMUNITION', place, stepId);
    },

    /** The answer to what was asked. Whatever is refused leaves the question open. */
    async choose(wanted: WorkflowStageChoice): Promise<void> {
      const { asked } = getState();
      const place = workbench.place();
      if (!asked || !isOpen('plan', place) || asked.revisionId !== place.revision.id) return;
      const { stage } = asked;
      const choice = choicesFor(stage, place).find(({ key }) => key === wanted.key);
      const title = `${spaced(stage)} BLOCKED`;
      if (!choice) {
        alert(
          title,
          'That choice is no longer part of this exact verified plan revision. Reopen the stage selector.',
        );
        return;
      }
      if (choice.blocker) {
        alert('CHOICE BLOCKED', choice.blocker);
        return;
      }
      if (choice.kind === 'new_run') {
        setState({ asked: null });
        await workbench.do.createRun(choice.stepId);
        return;
      }
      if (choice.kind === 'offline_targets') {
        setState({ asked: null });
        workbench.goTo(offlineTargetsRoute(place.revision, choice.stepId));
        return;
      }
      const refusal = openRunAt(stage, placeOfRun(choice, place)!);
      if (refusal) alert(title, refusal);
      else setState({ asked: null });
    },
  };
}

export type Stages = ReturnType<typeof createStages>;
