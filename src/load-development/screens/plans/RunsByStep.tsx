/*
 * Shows a saved revision step by step: the outline of each step, its targets, the rounds already
 * loaded, and the runs that count for it, with buttons to start, analyse or open them. Everything
 * listed comes from the revision and snapshot in the given place; the plan editor only adds the
 * reason why unsaved work holds the buttons back. That reason comes before the readiness check of
 * a step, and a reason shared by all steps moves to the top. New runs go through the workbench,
 * while the ways to other screens go through the editors' own leave call.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { counted, inWords, spaced } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { stateOf } from '../../model/analysis/run-evidence';
import { firingOrderOf, orderNotice } from '../../model/plans/firing-order';
import { revisionName } from '../../model/plans/revision-words';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import { analysisRoute, runRoute, targetsRoute } from '../../workbench/route/route';
import { boxesAside } from '../../workflow/boxes-before';
import { runsCountedFor } from '../../workflow/counting-runs';
import { newLotNotice, otherLotsIn } from '../../workflow/new-lot';
import { ammunitionCreationBlocker } from '../../workflow/readiness';
import { runNameAmong } from '../../workflow/run-names';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { StandingNotice } from '../Notices';
import type { PlaceProps } from '../place-props';
import { LoadedBefore } from '../runs/LoadedBefore';
import { StepTargets } from '../targets/StepTargets';
import { usePlanContent, usePlanEditor } from './plan-context';

/** What is typed and not saved could never be found in a run. */
const editBlocker = ({ unappliedInputKeys, canonicalDirty }: PlanEditorState): string => {
  // Both states can hold at once, and the retained inputs are named first because they have to be
  // applied or corrected before a commit can include them.
  if (unappliedInputKeys.length > 0) {
    return 'Apply or correct every retained raw input, then commit the new immutable revision before creating targets.';
  }
  return canonicalDirty
    ? 'Commit the saved local draft as a new immutable revision before creating targets; the current targets remain pinned to the older revision.'
    : '';
};

/**
 * Points with 5, 5 and 3 planned shots give the counts 3 and 13, followed by the firing order. A
 * step without points gives 0 for both.
 */
function outlineOf({ testPoints, firingOrder }: DevelopmentStep): string {
  const rounds = testPoints.reduce((sum, { shotsPlanned }) => sum + shotsPlanned, 0);
  return `${counted(testPoints.length, 'point')} · ${counted(rounds, 'planned round')} · ${spaced(firingOrderOf(testPoints, firingOrder))}`;
}

/**
 * Sums what was recorded as fired, not what was planned, so a run without results gives 0.
 */
const shotsIn = ({ results }: DevelopmentRun): number =>
  results.reduce((sum, { actualShotsFired }) => sum + actualShotsFired, 0);

/** What is loaded and shot of the saved revision, and the way to the next run. */
export function RunsByStep({ place }: PlaceProps<'plan'>) {
  // The account id is renamed because the readiness check takes it under that name.
  const { do: bench, ownerUserId: verifiedAccountId } = useWorkbench();
  const { planEditors } = useBench();
  const { isReadOnly } = usePlanEditor();
  // A read-only plan is not held up by its draft, so this stays empty there. Otherwise an empty
  // text means that nothing typed or changed is waiting to be committed.
  const unsaved = usePlanContent((content) => (isReadOnly() ? '' : editBlocker(content)));
  const isLocked = useIsLocked();
  const { revision, snapshot, acknowledgement: safetyAcknowledgement } = place;
  // The unsaved reason wins, and the readiness of the step is only worked out when there is none.
  // The result may be empty in more than one way, so callers turn it into a text or a boolean
  // before they use it.
  const blockerOf = ({ id }: DevelopmentStep) =>
    unsaved || ammunitionCreationBlocker({ ...place, safetyAcknowledgement, verifiedAccountId }, id);
  // Without steps the first reason falls back to an empty text and there are no others, so nothing
  // is blocked here. Reasons “A” and “A” become one notice at the top; “A” and an empty one leave
  // the top empty, and the first card says “A” itself.
  const [first = '', ...others] = revision.steps.map((step) => blockerOf(step) ?? '');
  /** What holds up every step is said once. */
  const blocker = others.every((other) => other === first) ? first : '';
  // Gives back a lookup by step id, which the cards and the analysis route share. It is built
  // again only when the revision or the snapshot changes.
  const runsOf = useMemo(() => runsCountedFor(revision, snapshot), [revision, snapshot]);
  // The set drops equal notices, so two steps with the same notice show it once. The text also
  // serves as the React key below, which has to be unique in the list.
  const newLots = useMemo(
    () => [...new Set(revision.steps.map((step) => newLotNotice({ revision, step, snapshot })))],
    [revision, snapshot],
  );
  // A counting run may have been planned in another revision, which is looked up by its id. If the
  // snapshot doesn't hold that one, the revision on the screen stands in.
  const plannedIn = ({ revisionId }: DevelopmentRun) =>
    snapshot.revisions.find(({ id }) => id === revisionId) ?? revision;
  // Compares the lots of the run, as its own revision planned them, with those of the step shown
  // here. Any lot that comes back is named; an empty list means the run counts here as it is.
  const worthOf = (run: DevelopmentRun, step: DevelopmentStep) => {
    const lots = otherLotsIn(run, plannedIn(run), { revision, step, snapshot }).join(', ');
    return lots ? `was shot with ${lots}` : 'counts here, too';
  };
  /** Where the step has no run of its own, those that count for it are analysed where they were planned. */
  const analysed = (step: DevelopmentStep) => {
    // A run planned in this revision is preferred, otherwise the last one in the list is taken.
    const runs = runsOf(step.id);
    const run = runs.find(({ revisionId }) => revisionId === revision.id) ?? runs.at(-1);
    // The step id comes from the run, not from the card, because it has to belong to the revision
    // that planned the run. A step without any run leads to its own analysis.
    return run ? analysisRoute(plannedIn(run), run.stepId) : analysisRoute(revision, step.id);
  };
  // With unsaved work every step has the same reason, so it stands in the shared notice and the
  // cards don't repeat it. That notice is styled as a warning only when its reason comes from
  // readiness. The lock disables starting and analysing runs, whereas OPEN and TARGETS wait for
  // unsaved work alone.
  return (
    <LdSection eyebrow="RUN, REPEAT, OR ANALYSE" title="Executions by step">
      {blocker !== '' && <LdNotice warning={unsaved === ''}>{blocker}</LdNotice>}
      {newLots.map((notice) => (
        <StandingNotice key={notice} text={notice} />
      ))}
      {revision.steps.map((step) => (
        <LdCard key={step.id}>
          <Text style={common.subheading}>{`${step.order + 1}. ${step.name}`}</Text>
          <Text style={common.muted}>{outlineOf(step)}</Text>
          {orderNotice(step) !== '' && <LdNotice warning>{orderNotice(step)}</LdNotice>}
          {blocker === '' && !!blockerOf(step) && <Text style={common.warning}>{blockerOf(step)}</Text>}
          <View style={common.row}>
            <LdButton
              disabled={isLocked || Boolean(blockerOf(step))}
              label="NEW LINKED RUN"
              onPress={() => void bench.createRun(step.id)}
            />
            <LdButton
              disabled={isLocked || unsaved !== ''}
              label="ANALYSE RUNS"
              onPress={() => planEditors.leaveFor(analysed(step))}
            />
          </View>
          <StepTargets
            editBlocker={unsaved}
            place={place}
            said={blocker || (blockerOf(step) ?? '')}
            step={step}
          />
          <LoadedBefore boxes={boxesAside({ revision, step, snapshot })} place={place} />
          {runsOf(step.id).map((run) => (
            <View key={run.id} style={{ gap: 6 }}>
              <Text style={common.text}>{runNameAmong(run, snapshot)}</Text>
              <Text style={common.muted}>
                {`${inWords(stateOf(run, step, snapshot))} · ${inWords(run.executionKind)} · execution ${run.repeatNumber} · ${counted(shotsIn(run), 'shot')} recorded`}
              </Text>
              {run.revisionId !== revision.id && (
                <Text style={common.muted}>
                  {`Planned in ${revisionName(plannedIn(run), revision)}, and ${worthOf(run, step)}. It is analysed by itself.`}
                </Text>
              )}
              <View style={common.row}>
                <LdButton
                  compact
                  disabled={unsaved !== ''}
                  label="OPEN"
                  onPress={() => planEditors.leaveFor(runRoute(run))}
                />
                <LdButton
                  compact
                  disabled={unsaved !== ''}
                  label="TARGETS"
                  onPress={() => planEditors.leaveFor(targetsRoute(run))}
                />
              </View>
            </View>
          ))}
        </LdCard>
      ))}
    </LdSection>
  );
}
