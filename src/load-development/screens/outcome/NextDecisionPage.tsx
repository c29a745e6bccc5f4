import { useState } from 'react';
import { Text, View } from 'react-native';
import { useDraft } from '../../../core/core-context';
import type { DocumentSettings } from '../../../document/local-data';
import { textOf } from '../../../shared/stored-values';
import { localTimeText } from '../../../shared/times';
import { onTargetText } from '../../../shared/units';
import { withChosenUnits } from '../../../shared/units-in-text';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdCard, LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { candidateCharge, candidateStatus } from '../../model/analysis/candidate-charge';
import { pointsOf } from '../../model/analysis/decisions';
import { cyclesText } from '../../model/analysis/function-cycles';
import { type ToldPoint, toldPoints } from '../../model/analysis/told-velocities';
import { ownWords } from '../../model/plans/point-words';
import { roundCharges, roundName } from '../../model/plans/round-charge';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { summaryText } from '../../run-editor/velocities';
import { ANALYSIS_NOTE } from '../../workbench/operations/outcomes';
import { isAnalysisStale, type Places, revisionAbove } from '../../workbench/place';
import { analysisRoute, planRoute } from '../../workbench/route/route';
import { saidOfCharges } from '../../workflow/loaded-boxes';
import { runNameAmong } from '../../workflow/run-names';
import { ResultsInDoubt } from '../analysis/ResultsInDoubt';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import type { PlaceProps } from '../place-props';
import { Remarks } from '../Remarks';
import { ShotWith } from '../ShotWith';
import { useTelling } from '../use-telling';
import { useWrittenWords } from '../written-words';
import { AcceptedLoadPanel } from './AcceptedLoadPanel';
import { ConfirmedVelocities } from './ConfirmedVelocities';
import { RejectedLoads } from './RejectedLoads';
import { RetoldLoads } from './RetoldLoads';

const ROUTING =
  'These are routing choices, not safety or pressure findings. Every choice retains the exact selected revision, step, run and analysis lineage.';
const NO_RUN =
  'No exact routed run is available. TallowVane will not substitute the first compatible run; reopen the intended run and try again.';
const STALE =
  'Results, dispositions, the plan’s rule, the barrel or a powder lot changed after this analysis. Regenerate it before selecting a candidate.';
const NO_ANALYSIS = 'Generate a current deterministic analysis before choosing a candidate.';
const NO_CANDIDATE =
  'No candidate point exists in this analysis. Revise, repeat, add samples, or complete the plan instead.';
const NO_PATTERN = 'No point is proposed here. You can still choose any that was shot, or repeat the test.';
const SELECTION =
  'This records an append-only selection for confirmation. The separate accepted-load form remains responsible for the final owner interpretation and recipe details.';
const NOTE =
  'This note is durable evidence separate from the deterministic analysis. It is scoped to the routed run and never changes measured results.';
const NO_NOTES = 'No analysis notes have been recorded for this exact run.';

/** What the owner makes of the analysis: more shots, another plan, or a load. */
export function NextDecisionPage({ place }: PlaceProps<'step'>) {
  const { do: bench, goTo } = useWorkbench();
  const { stages } = useBench();
  const telling = useTelling();
  const isLocked = useIsLocked();
  const { revision, step, run } = place;
  const isStale = isAnalysisStale(place);
  return (
    <>
      <View style={[common.row, { justifyContent: 'space-between' }]}>
        <LdButton
          compact
          label="← ANALYSIS"
          onPress={() => goTo({ ...analysisRoute(revision, step.id), ...(run && { runId: run.id }) })}
        />
        {place.analysis && (
          <LdButton compact label="AI AUDIT" onPress={() => goTo({ ...place.route, view: 'audit' })} />
        )}
      </View>
      <LdSection eyebrow="STAGE 6 · OWNER CHOICE" title="Next decision">
        <LdNotice>{ROUTING}</LdNotice>
        {!run && <LdNotice warning>{NO_RUN}</LdNotice>}
        {isStale && <LdNotice warning>{STALE}</LdNotice>}
        <ResultsInDoubt place={place} />
        <LdButton
          disabled={isLocked || !run}
          label="REPEAT TEST"
          onPress={() => void telling(bench.repeatRun())}
          primary
        />
        <View style={common.row}>
          <LdButton
            disabled={isLocked || !run}
            label="ADD SAMPLES"
            onPress={() => stages.open('AMMUNITION')}
          />
          <LdButton
            disabled={isLocked}
            label="REVISE PLAN"
            onPress={() => goTo(planRoute(revisionAbove(place)))}
          />
          <LdButton
            disabled={isLocked || place.plan.status === 'complete'}
            label={place.plan.status === 'complete' ? 'PLAN COMPLETE' : 'COMPLETE PLAN'}
            onPress={() => void telling(bench.changePlanStatus('complete'))}
          />
        </View>
      </LdSection>
      <ShotWith place={place} runIds={place.analysis?.selectedRunIds} />
      <RejectedLoads place={place} />
      <RetoldLoads hasReceipts place={place} />
      <ConfirmedVelocities place={place} />
      <Candidates isOff={isLocked || isStale} place={place} />
      <AcceptedLoadPanel place={place} />
      {run && <Notes place={place} run={run} />}
    </>
  );
}

interface ChoiceProps {
  place: Places['step'];
  isOff: boolean;
}

function Candidates({ place, isOff }: ChoiceProps) {
  const { analysis, revision, step } = place;
  const { do: bench } = useWorkbench();
  const telling = useTelling();
  const units = useChosenUnits();
  const [selectedId, select] = useState('');
  const selected = analysis?.candidates.find(({ id }) => id === selectedId);
  const others = analysis ? otherPoints(analysis, place) : [];
  return (
    <LdSection eyebrow="CHOICE 5 · ACCEPT SELECTED POINT" title="Select a point for confirmation">
      {!analysis && <LdEmpty>{NO_ANALYSIS}</LdEmpty>}
      {analysis?.candidates.length === 0 && (
        <LdEmpty>{others.length > 0 ? NO_PATTERN : NO_CANDIDATE}</LdEmpty>
      )}
      {analysis?.candidates.map(({ id, title }) => (
        <LdChip
          disabled={isOff}
          key={id}
          label={title.toUpperCase()}
          onPress={() => select(id)}
          selected={id === selectedId}
        />
      ))}
      {analysis && selected && (
        <LdCard>
          <Text style={common.subheading}>
            {candidateCharge(selected, roundCharges(revision, step, saidOfCharges(place)))}
          </Text>
          <Remarks place={place} pointIds={selected.testPointIds} />
          <Text style={common.text}>
            {withChosenUnits(selected.finding, units, ownWords(step.testPoints))}
          </Text>
          <Text style={common.muted}>{candidateStatus(selected, step)}</Text>
        </LdCard>
      )}
      {analysis && analysis.candidates.length > 0 && (
        <LdButton
          disabled={isOff || !selected}
          label="ACCEPT SELECTED POINT"
          onPress={() => selected && void telling(bench.selectCandidate(selected.id))}
          primary
        />
      )}
      {analysis && others.length > 0 && (
        <OtherPoints isOff={isOff} isOnly={analysis.candidates.length === 0} place={place} points={others} />
      )}
      <QuietLine onStrong texts={[SELECTION]} />
    </LdSection>
  );
}

/** The rule of a step only proposes: its owner may prefer any point that was shot. */
function otherPoints(
  analysis: DevelopmentAnalysis,
  { snapshot: { runs, dispositions } }: Places['step'],
): ToldPoint[] {
  // A candidate of several points is no single load: each of them can be chosen by itself.
  const named = new Set(analysis.candidates.map(pointsOf).flatMap((ids) => (ids.length === 1 ? ids : [])));
  return toldPoints(analysis, runs, dispositions).filter(
    ({ testPointId, rawVelocity, rawGroupSizeMm, rawImpactYmm, rawCentroidYmm, functionAttemptCount }) =>
      !named.has(testPointId) &&
      (rawVelocity.mean !== null ||
        rawGroupSizeMm.n + rawImpactYmm.n + rawCentroidYmm.n + functionAttemptCount > 0),
  );
}

interface OtherPointsProps extends ChoiceProps {
  points: readonly ToldPoint[];
  /** Nothing is proposed beside them. */
  isOnly: boolean;
}

function OtherPoints({ place, points, isOnly, isOff }: OtherPointsProps) {
  const { do: bench } = useWorkbench();
  const telling = useTelling();
  const units = useChosenUnits();
  const [chosenId, choose] = useState('');
  const chosen = points.find(({ testPointId }) => testPointId === chosenId);
  const charges = roundCharges(place.revision, place.step, saidOfCharges(place));
  const labelOf = (pointId: string) => {
    const round = charges.find(({ point }) => point.id === pointId);
    return round ? roundName(round) : '';
  };
  return (
    <Fold
      key={`${isOnly}`}
      startsOpen={isOnly}
      summary="Any point that was shot"
      title={isOnly ? 'CHOOSE A POINT' : 'CHOOSE ANOTHER POINT'}
    >
      <LdChoices
        disabled={isOff}
        labelOf={labelOf}
        onChoose={choose}
        options={points.map(({ testPointId }) => testPointId)}
        value={chosenId}
      />
      {chosen && (
        <>
          <Remarks place={place} pointIds={[chosenId]} />
          <Text style={common.text}>{pointFigures(chosen, units)}</Text>
          <LdButton
            disabled={isOff}
            label={`ACCEPT ${labelOf(chosenId)}${isOnly ? '' : ' INSTEAD'}`}
            onPress={() => void telling(bench.choosePoint(chosenId))}
            primary
          />
        </>
      )}
    </Fold>
  );
}

function pointFigures(point: ToldPoint, units: DocumentSettings): string {
  const heightMm = point.curatedImpactYmm.mean ?? point.curatedCentroidYmm.mean;
  const figures = [
    point.curatedVelocity.mean !== null && summaryText(point.curatedVelocity, units),
    point.curatedGroupSizeMm.mean !== null &&
      `Groups ${onTargetText(point.curatedGroupSizeMm.mean, units)} on average`,
    heightMm !== null && `Hits ${onTargetText(heightMm, units)} high on average`,
    cyclesText(point),
  ];
  return figures.filter(Boolean).join(' · ') || 'Nothing of it counts at the moment.';
}

function Notes({ place, run }: { place: Places['step']; run: DevelopmentRun }) {
  const { snapshot } = place;
  const { toldBeside } = useWrittenWords();
  const { do: bench } = useWorkbench();
  const telling = useTelling();
  const isLocked = useIsLocked();
  const [text, setText] = useDraft(`analysis-note ${run.id}`);
  const notes = snapshot.evidence.filter(
    ({ runId, kind, payload }) =>
      runId === run.id && kind === 'controlled_form' && payload.kind === ANALYSIS_NOTE,
  );

  async function save() {
    if (await telling(bench.saveAnalysisNote(text))) setText('');
  }

  return (
    <LdSection eyebrow="ANALYSIS NOTE · APPEND ONLY" title="Record your interpretation">
      <QuietLine onStrong texts={[NOTE]} />
      <LdInput
        disabled={isLocked}
        {...toldBeside(text)}
        label="Analysis note"
        multiline
        onChangeText={setText}
        value={text}
      />
      <LdButton disabled={isLocked || text.trim() === ''} label="SAVE ANALYSIS NOTE" onPress={save} />
      {notes.map(({ id, createdAt, payload }) => (
        <LdCard key={id}>
          <Text style={common.text}>{textOf(payload.note) || 'Recorded analysis note'}</Text>
          <Text style={common.muted}>{`${localTimeText(createdAt)} · ${runNameAmong(run, snapshot)}`}</Text>
        </LdCard>
      ))}
      {notes.length === 0 && <LdEmpty>{NO_NOTES}</LdEmpty>}
    </LdSection>
  );
}
