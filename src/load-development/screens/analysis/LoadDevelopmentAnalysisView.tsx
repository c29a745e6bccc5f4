/*
 * Lays out the page on which one step of a plan revision is analysed and decided on. The runs of
 * the step go to the run selection, which hands the chosen ids up through onGenerate; the result
 * is read from the analysis prop, since the draft note is the one thing kept in state here. From
 * the analysis, the runs and the dispositions a single list of points is derived, and the chart,
 * the candidates and the point figures all read that list, so they show the same numbers. Without
 * an analysis those parts give way to a short text.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { evidenceMetricOf, holdsResults } from '../../model/analysis/run-evidence';
import { WARNINGS } from '../../model/analysis/texts';
import { type ToldPoint, toldPoints } from '../../model/analysis/told-velocities';
import {
  type ChargeWarnings,
  joinedWarnings,
  ladderWarning,
  roundCharges,
  stepChargeText,
} from '../../model/plans/round-charge';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type {
  DecisionChoice,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../../model/records/outcome-types';
import type { DevelopmentRevision, DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { ToldBeside } from '../written-words';
import { CandidateReview } from './CandidateReview';
import { DecisionHistory } from './DecisionHistory';
import { EvidenceChart } from './EvidenceChart';
import { PointEvidence } from './PointEvidence';
import { RunSelection } from './RunSelection';
import { styles } from './styles';

/**
 * Stands in for the whole page when stepId matches no step of the revision, so nothing below has
 * to cope with a missing step.
 */
const STEP_ABSENT = 'The selected analysis step is absent from this frozen revision.';

const NO_ANALYSIS = 'No frozen analysis yet. Runs may remain empty or partial; analysis is optional.';

/**
 * Shown when the step is judged by velocity, or the analysis warns of few velocities, and at least
 * one point's raw count differs from the analysis's own. With 10 shots told for a point and 1 in
 * the analysis it appears; with equal counts everywhere it stays away. The two lists are compared
 * by index, so the points have to keep the order of pointAnalyses.
 */
const COUNTED_ONCE =
  'The figures count all shots of a chronograph’s summary. A rule that asks for several velocities takes the summary for one.';

/** Whoever is told that there are few velocities may have read of more shots. */
const isCountedOnce = (
  { pointAnalyses, warnings }: DevelopmentAnalysis,
  step: Pick<DevelopmentStep, 'kind'>,
  points: readonly ToldPoint[],
): boolean =>
  (evidenceMetricOf(step.kind) === 'velocity' || warnings.includes(WARNINGS.fewVelocities)) &&
  points.some(({ rawVelocity }, i) => rawVelocity.n !== pointAnalyses[i]!.rawVelocity.n);

/**
 * One shared array serves as the default, because a fresh [] on each render would be a new
 * dependency and make the memo of the points run again every time.
 */
const NOTHING_SAID: readonly DevelopmentDisposition[] = [];

/**
 * A handler that is optional here also decides whether its button or section is drawn at all:
 * leaving out onOpenAudit removes the audit section, not just its action.
 */
interface LoadDevelopmentAnalysisViewProps {
  revision: DevelopmentRevision;
  stepId: string;
  /** Those of the revision. */
  runs: readonly DevelopmentRun[];
  /** The step's latest one. */
  analysis: DevelopmentAnalysis | null;
  /**
   * Holds back the next decision and the audit until the analysis is made again. The candidates
   * are not told of it, and going back or exporting stays possible.
   */
  analysisStale?: boolean;
  /** Those on the step's analyses. */
  decisions: readonly DevelopmentDecision[];
  /** What the owner left out of the runs. */
  dispositions?: readonly DevelopmentDisposition[];
  /**
   * Reaches the run selection, the candidates and the two buttons that lead on, but not the back
   * and export buttons.
   */
  disabled?: boolean;
  /** The analyses before this one: decisions on them stay in sight. */
  earlier?: readonly DevelopmentAnalysis[];
  /** What is to be warned of beside its charges. */
  warnings?: ChargeWarnings;
  /** What was noted of the rounds that were analysed. */
  noted?: ChargeWarnings;
  /** What there is to say beside the candidates. */
  notice?: ReactNode;
  /** What of the analysis's own warnings stands there already. */
  noticed?: readonly string[];
  /** Stands in front where nothing was shot of the step yet. */
  elsewhere?: ReactNode;
  /** Draws what was written of test points. */
  remarksOn?: (pointIds: readonly string[]) => ReactNode;
  /** What there is to say of the owner's own words. */
  toldBeside?: ToldBeside;
  onBack: () => void;
  /**
   * Gets the ids chosen in the run selection, which keeps that choice to itself.
   */
  onGenerate: (runIds: readonly string[]) => void;
  onDecision: (candidateId: string | null, decision: DecisionChoice, note: string) => void;
  onOpenAudit?: () => void;
  onOpenExports?: () => void;
  onOpenNextDecision?: () => void;
}

/** Where the owner reads what the runs of a step show, and decides on it. */
export function LoadDevelopmentAnalysisView({
  revision,
  stepId,
  runs,
  analysis,
  analysisStale = false,
  decisions,
  dispositions = NOTHING_SAID,
  earlier = [],
  notice,
  noticed,
  elsewhere,
  warnings = {},
  noted = {},
  remarksOn,
  toldBeside,
  disabled = false,
  ...actions
}: LoadDevelopmentAnalysisViewProps) {
  // Kept here and not in the candidate review, because toldBeside has to be asked about the same
  // text while it is being written.
  const [note, setNote] = useState('');
  // Has to stay above the early return for a missing step: React needs the same hooks in the same
  // order on each render.
  const points = useMemo(
    () => (analysis ? toldPoints(analysis, runs, dispositions) : []),
    [analysis, runs, dispositions],
  );
  const step = revision.steps.find(({ id }) => id === stepId);
  if (!step) {
    return <LdNotice warning>{STEP_ABSENT}</LdNotice>;
  }
  // These charges carry the warnings alone, for the chart, the candidates and the decision
  // history. The point figures get charges of their own that also carry what was noted of the
  // analysed rounds.
  const charges = roundCharges(revision, step, warnings);
  // The chart's powder text is made from the joined set first. If that comes out empty, the ladder
  // warning is tried with the noted ones alone.
  const warnedAndNoted = joinedWarnings(warnings, noted);
  // The run selection and the question whether anything was shot see this step's runs, whereas the
  // points are worked out with all runs of the revision at hand.
  const ofStep = runs.filter((run) => run.stepId === stepId);
  return (
    <View style={styles.page}>
      <View style={[common.row, styles.ends]}>
        <LdButton compact label="← PLAN" onPress={actions.onBack} />
        {actions.onOpenExports && <LdButton compact label="EXPORT REPORT" onPress={actions.onOpenExports} />}
      </View>
      {!ofStep.some((run) => holdsResults(run, dispositions)) && elsewhere}
      <RunSelection
        analysis={analysis}
        analysisStale={analysisStale}
        disabled={disabled}
        dispositions={dispositions}
        onGenerate={actions.onGenerate}
        runs={ofStep}
        step={step}
      />
      {analysis ? (
        <>
          <EvidenceChart
            analysis={analysis}
            charges={charges}
            points={points}
            powder={
              stepChargeText(revision, step, warnedAndNoted) ||
              ladderWarning(roundCharges(revision, step, noted))
            }
          />
          <CandidateReview
            analysis={analysis}
            charges={charges}
            disabled={disabled}
            note={note}
            besideNote={toldBeside?.(note)}
            notice={
              <>
                {notice}
                {isCountedOnce(analysis, step, points) && <Text style={common.muted}>{COUNTED_ONCE}</Text>}
              </>
            }
            noticed={noticed}
            onDecision={actions.onDecision}
            onNote={setNote}
            points={points}
            remarksOn={remarksOn}
            step={step}
          />
          <DecisionHistory analyses={[analysis, ...earlier]} charges={charges} decisions={decisions} />
          {actions.onOpenNextDecision && (
            <LdSection eyebrow="OWNER ACTION" title="Choose what happens next">
              <Text style={common.text}>
                Repeat, add samples, revise, complete, or select a point for confirmation in a dedicated
                decision screen. No action is inferred from the chart.
              </Text>
              <LdButton
                disabled={disabled || analysisStale}
                label="OPEN NEXT DECISION"
                onPress={actions.onOpenNextDecision}
                primary
              />
            </LdSection>
          )}
          <PointEvidence charges={roundCharges(revision, step, warnedAndNoted)} points={points} />
          {actions.onOpenAudit && (
            <LdSection eyebrow="OPTIONAL · READ ONLY" title="AI audit and suggestions">
              <Text style={common.text}>
                The optional AI report interprets this already-frozen analysis. It cannot calculate the node,
                exclude shots, change the plan, or create ammunition values.
              </Text>
              <LdButton
                disabled={disabled || analysisStale}
                label="OPEN OPTIONAL AI AUDIT"
                onPress={actions.onOpenAudit}
              />
            </LdSection>
          )}
        </>
      ) : (
        <LdEmpty>{NO_ANALYSIS}</LdEmpty>
      )}
    </View>
  );
}
