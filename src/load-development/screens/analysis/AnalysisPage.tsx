/*
 * Gathers from the snapshot what belongs to the open step and hands it to the analysis view, whose
 * callbacks it turns into workbench commands and route changes. The view itself reads no records:
 * runs, decisions, earlier analyses, remarks and warnings all reach it as props. Recording a
 * decision and generating an analysis both go through telling, while the other callbacks only open
 * another screen. The panel for the accepted load follows beneath the view.
 */
import { isAnalysisStale, revisionAbove, runsOfRevision } from '../../workbench/place';
import { exportsRoute, planRoute } from '../../workbench/route/route';
import { notedOfRuns, saidOfCharges } from '../../workflow/loaded-boxes';
import { runsByName } from '../../workflow/run-names';
import { shotWithText } from '../../workflow/shot-with';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { AcceptedLoadPanel } from '../outcome/AcceptedLoadPanel';
import { ConfirmedVelocities } from '../outcome/ConfirmedVelocities';
import { RejectedLoads } from '../outcome/RejectedLoads';
import type { PlaceProps } from '../place-props';
import { Remarks } from '../Remarks';
import { EarlierResults } from '../runs/EarlierResults';
import { ShotWith } from '../ShotWith';
import { useTelling } from '../use-telling';
import { useWrittenWords } from '../written-words';
import { ConfirmationAnswer } from './ConfirmationAnswer';
import { LoadDevelopmentAnalysisView } from './LoadDevelopmentAnalysisView';
import { ResultsInDoubt } from './ResultsInDoubt';

/** What the runs of the open step show. */
export function AnalysisPage({ place }: PlaceProps<'step'>) {
  // The command object is renamed because do is a reserved word and can't name a variable.
  const { do: bench, goTo } = useWorkbench();
  const telling = useTelling();
  const isLocked = useIsLocked();
  const { stages } = useBench();
  const { revision, step, analysis, snapshot } = place;
  const { toldBeside } = useWrittenWords();
  const isStale = isAnalysisStale(place);
  // Both ids are compared, so an analysis counts here only if it was made for this step in this
  // very revision. The list serves twice: as the earlier analyses, and to pick out the decisions
  // that refer to one of them.
  const ofStep = snapshot.analyses.filter(
    ({ revisionId, stepId }) => revisionId === revision.id && stepId === step.id,
  );
  // Without an analysis the optional chain yields undefined for each run, so the list is empty and
  // nothing below speaks of runs that were not analysed.
  const analysed = snapshot.runs.filter(({ id }) => analysis?.selectedRunIds.includes(id));
  // The same texts are shown by ShotWith in the notice, so they are also passed on as noticed.
  // CandidateReview then leaves them out of its list of warnings, which it does by comparing whole
  // strings.
  const shotWith = shotWithText(analysed, snapshot);
  return (
    <>
      <LoadDevelopmentAnalysisView
        analysis={analysis}
        analysisStale={isStale}
        decisions={snapshot.decisions.filter(({ analysisRunId }) =>
          ofStep.some(({ id }) => id === analysisRunId),
        )}
        disabled={isLocked}
        dispositions={snapshot.dispositions}
        earlier={ofStep}
        elsewhere={<EarlierResults place={place} startsOpen />}
        notice={
          <>
            <ShotWith place={place} runIds={analysis?.selectedRunIds} />
            <ResultsInDoubt place={place} />
            <ConfirmationAnswer place={place} />
            <RejectedLoads place={place} />
            <ConfirmedVelocities place={place} />
          </>
        }
        noticed={shotWith}
        noted={notedOfRuns(snapshot, analysed)}
        onBack={() => goTo(planRoute(revisionAbove(place)))}
        toldBeside={toldBeside}
        onDecision={async (candidateId, decision, note) => {
          // A decision refers to an analysis, so without one nothing is recorded. The promise is
          // awaited here, which lets the view wait for the end of the recording; generating is
          // started without that.
          if (analysis) await telling(bench.recordDecision(analysis, candidateId, decision, note));
        }}
        onGenerate={(runIds) => void telling(bench.generateAnalysis(runIds))}
        onOpenAudit={() => goTo({ ...place.route, view: 'audit' })}
        onOpenExports={() => goTo(exportsRoute(revision, step.id))}
        onOpenNextDecision={() => stages.open('NEXT_DECISION')}
        remarksOn={(pointIds) => <Remarks place={place} pointIds={pointIds} />}
        revision={revision}
        runs={runsByName(runsOfRevision(snapshot, revision), snapshot)}
        stepId={step.id}
        warnings={saidOfCharges(place)}
      />
      <AcceptedLoadPanel place={place} />
    </>
  );
}
