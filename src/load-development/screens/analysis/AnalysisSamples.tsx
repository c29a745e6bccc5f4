/*
 * Shows the real analysis view over fixed example data, with one chip for each situation. A
 * situation is a question, that is a step with its runs and dispositions, together with the
 * analysis made of it or null. Choosing a chip mounts a fresh Workbench, which keeps the situation
 * and the decisions in its own state and runs the same analysis functions as the model. Nothing is
 * written to a document, so a change of chip discards what was decided.
 */
import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { toast } from '../../../platform/toast';
import { LdChip } from '../../../ui/strong/LdChip';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { pageStyles } from '../../../ui/styles/page';
import { developmentAnalysisIsStale } from '../../model/analysis/currency';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import type { AnalysisQuestion } from '../../model/analysis/input';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type { DevelopmentAnalysis, DevelopmentDecision } from '../../model/records/outcome-types';
import { ladder } from '../../model/testing/plan-fixture';
import { exclusionOf, judgedBy, type ShotPoints, shootStep, velocities } from '../../model/testing/shot-step';
import { LoadDevelopmentAnalysisView } from './LoadDevelopmentAnalysisView';

/** A group with its single velocities, as a run editor holds it. */
const shots = (groupSizeMm: number, ...fps: number[]) => ({ ...velocities(...fps), groupSizeMm });

/**
 * The rule looks at neighbouring charges: their velocities may differ by 12 fps at most, and the
 * deviation within one point may reach 9 fps.
 */
const chargeLadder = judgedBy(
  ladder(['41.0', '41.3', '41.6', '41.9', '42.2'], { kind: 'velocity_ladder', name: 'Charge ladder' }),
  { strategy: 'velocity_adjacent_window', maximumVelocitySpreadFps: 12, maximumWithinPointSdFps: 9 },
);

/**
 * The outer list holds the runs, the inner one a result for each charge in ladder order. Over all
 * nine shots the means are about 2691, 2719, 2728, 2729 and 2753 fps, so the flat stretch lies
 * from 41.3 to 41.9 gr. withoutFlyer picks its shot by position, so moving rows or shots here
 * changes which one it excludes.
 */
const ladderRuns: ShotPoints[] = [
  [
    shots(21.4, 2688, 2697, 2692),
    shots(15.2, 2719, 2724, 2714),
    shots(11.8, 2722, 2726, 2731),
    shots(12.9, 2725, 2733, 2729),
    shots(19.6, 2752, 2744, 2759),
  ],
  [
    shots(19.8, 2691, 2684, 2699),
    shots(14.1, 2716, 2721, 2726),
    shots(12.6, 2720, 2729, 2727),
    shots(13.5, 2731, 2724, 2728),
    shots(22.3, 2749, 2757, 2761),
  ],
  [
    shots(22.7, 2686, 2695, 2690),
    shots(13.6, 2722, 2715, 2718),
    shots(10.9, 2724, 2728, 2743),
    shots(14.2, 2727, 2735, 2730),
    shots(20.1, 2755, 2747, 2751),
  ],
];

/**
 * The average group may measure 14 mm at most, and the means of neighbouring depths may lie 3 mm
 * apart.
 */
const depthLadder = judgedBy(
  ladder(['56.10', '56.25', '56.40'], { kind: 'seating_depth', name: 'Seating depth', variable: 'cbto_mm' }),
  { strategy: 'seating_adjacent_window', maximumAverageGroupSizeMm: 14, maximumGroupMeanSpreadMm: 3 },
);

/**
 * The two groups of each depth average 16.55, 16.05 and 19.5 mm. All are above the limit of 14 mm,
 * although two single groups are below it, and that is why this ladder yields no candidate.
 */
const depthRuns: ShotPoints[] = [
  [shots(18.2, 2721, 2730), shots(12.4, 2725, 2719), shots(22.9, 2728, 2722)],
  [shots(14.9, 2724, 2718), shots(19.7, 2731, 2726), shots(16.1, 2720, 2727)],
];

/**
 * A null analysis means that none has been made yet, which the view shows differently from an
 * analysis that found nothing.
 */
interface Situation extends AnalysisQuestion {
  analysis: DevelopmentAnalysis | null;
}

const analysed = (question: AnalysisQuestion): Situation => ({
  ...question,
  analysis: runDevelopmentAnalysis(question),
});

/** The last shot at 41.6 gr was a flyer. */
function withoutFlyer(question: AnalysisQuestion): AnalysisQuestion {
  // Counting from zero, this is the third run, its third charge and the third shot there: the 2743
  // beside 2724 and 2728. The question is copied, so the caller's own stays without the exclusion.
  const lastRun = question.runs[2]!;
  const flyer = lastRun.results[2]!.shots[2]!;
  return { ...question, dispositions: [exclusionOf(lastRun, 'shot_velocity', flyer.id)] };
}

/**
 * Each entry is a function, so a situation is built only when its chip is chosen, and built anew
 * each time.
 */
const SITUATIONS: Record<string, () => Situation> = {
  'Clear candidate': () => analysed(withoutFlyer(shootStep(chargeLadder, ladderRuns))),
  'No candidate': () => analysed(shootStep(depthLadder, depthRuns)),
  'Too little data': () => analysed(shootStep(chargeLadder, [[shots(15.2, 2719), shots(11.8, 2722, 2731)]])),
  'Evidence changed': () => {
    // The analysis is made before the exclusion, then the question is overlaid with the one that
    // has it. That question has no analysis member, so the old analysis survives the spread and no
    // longer matches its evidence.
    const before = shootStep(chargeLadder, ladderRuns);
    return { ...analysed(before), ...withoutFlyer(before) };
  },
  'Two distances': () => {
    // The first run gets 200 m and the others 100 m, so the runs can't be analysed together until
    // one side is deselected.
    const { runs, ...plan } = shootStep(chargeLadder, ladderRuns);
    return { ...plan, runs: runs.map((run, i) => ({ ...run, distanceM: i ? 100 : 200 })), analysis: null };
  },
  'Nothing shot': () => ({ ...shootStep(chargeLadder, []), analysis: null }),
};

/** The analysis view over made-up runs. It analyses and decides in earnest, but keeps nothing. */
export function AnalysisSamples() {
  const [name, setName] = useState('Clear candidate');
  return (
    <ScrollView contentContainerStyle={pageStyles.contentInner} style={pageStyles.app}>
      <View style={common.row}>
        {Object.keys(SITUATIONS).map((each) => (
          <LdChip key={each} label={each} onPress={() => setName(each)} selected={each === name} />
        ))}
      </View>
      <Workbench begin={SITUATIONS[name]!} key={name} />
    </ScrollView>
  );
}

/**
 * The function is handed to useState, which calls it on mounting only. A new begin alone would
 * therefore change nothing; it takes the key on the element above to start over with another
 * situation.
 */
function Workbench({ begin }: { begin: () => Situation }) {
  const [situation, setSituation] = useState(begin);
  const [decisions, setDecisions] = useState<DevelopmentDecision[]>([]);
  // The question is split from its analysis because the view, the test for staleness and a new
  // analysis each take the two apart.
  const { analysis, ...question } = situation;
  const elsewhere = () => toast.show('That screen is not part of this page.');
  return (
    <LoadDevelopmentAnalysisView
      {...question}
      analysis={analysis}
      analysisStale={analysis !== null && developmentAnalysisIsStale({ analysis, ...question })}
      decisions={decisions.filter(({ analysisRunId }) => analysisRunId === analysis?.id)}
      onBack={elsewhere}
      onDecision={(candidateId, decision, note) => {
        if (!analysis) return;
        setDecisions([...decisions, createDevelopmentDecision({ analysis, candidateId, decision, note })]);
      }}
      onGenerate={(runIds) => {
        // Only the chosen runs enter the new analysis, while the situation keeps all of them.
        // Otherwise a run that was left out once could not be selected again.
        const runs = question.runs.filter(({ id }) => runIds.includes(id));
        setSituation({ ...question, analysis: runDevelopmentAnalysis({ ...question, runs }) });
      }}
      onOpenAudit={elsewhere}
      onOpenExports={elsewhere}
      onOpenNextDecision={elsewhere}
    />
  );
}
