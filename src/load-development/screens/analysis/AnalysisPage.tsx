import { isAnalysisStale } from '../../workbench/place';
import { planRoute } from '../../workbench/route';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { LoadDevelopmentAnalysisView } from './LoadDevelopmentAnalysisView';

/** What the runs of the open step show. */
export function AnalysisPage({ place }: PlaceProps<'step'>) {
  const { do: bench, goTo } = useWorkbench();
  const isLocked = useIsLocked();
  const { stages } = useBench();
  const { revision, step, analysis, snapshot } = place;
  const runs = snapshot.runs.filter(({ revisionId }) => revisionId === revision.id);
  return (
    <LoadDevelopmentAnalysisView
      analysis={analysis}
      analysisStale={isAnalysisStale(place)}
      decisions={snapshot.decisions.filter(({ analysisRunId }) => analysisRunId === analysis?.id)}
      disabled={isLocked}
      onBack={() => goTo(planRoute(revision))}
      onDecision={(...choice) => analysis && void bench.recordDecision(analysis, ...choice)}
      onGenerate={(runIds) => void bench.generateAnalysis(runIds)}
      onOpenNextDecision={() => stages.open('NEXT_DECISION')}
      revision={revision}
      runs={runs}
      stepId={step.id}
    />
  );
}
