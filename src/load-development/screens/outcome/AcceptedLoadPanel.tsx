import { View } from 'react-native';
import { LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { otherLotIn } from '../../model/analysis/counted-in';
import { pointsOf, rejectedPoints, standingSelection } from '../../model/analysis/decisions';
import { isBought } from '../../model/plans/recipe-charge';
import { mostPublished } from '../../model/plans/round-charge';
import type { AcceptedLoad, DevelopmentDecision } from '../../model/records/outcome-types';
import { CONFIRMING_KINDS } from '../../model/records/plan-types';
import { newest } from '../../model/values/newest';
import { isAnalysisStale, type Places } from '../../workbench/place';
import { roundsByNow } from '../../workflow/loaded-boxes';
import { noticeOfPoints } from '../../workflow/still-published';
import { Fold } from '../Fold';
import { useRemarks } from '../Remarks';
import { useBroughtIntoView } from '../use-brought-into-view';
import { AcceptedLoadForm } from './AcceptedLoadForm';
import { AcceptedLoadReceipt } from './AcceptedLoadReceipt';
import { BoughtRounds } from './BoughtRounds';
import { ConfirmChosen, NextStep, nextInPlan } from './NextStep';

const NOTHING_SELECTED =
  'Select a test-point candidate in Next Decision. The saved load records your choice; it is not a safety approval.';

const UNCONFIRMED = 'Your plan tests these rounds further first.';

/** Of the standing choice. Where none was made since the results were analysed anew, the last one that came of the step. */
function acceptedLoadAt(
  { revision, step, snapshot }: Places['step'],
  decision: DevelopmentDecision | null,
): AcceptedLoad | null {
  const { acceptedLoads } = snapshot;
  if (decision) return acceptedLoads.find(({ provenance }) => provenance.decisionId === decision.id) ?? null;
  const rejected = rejectedPoints(snapshot, { revisionId: revision.id, stepId: step.id });
  const standing = step.testPoints.filter(({ id }) => !rejected.has(id));
  return newest(
    acceptedLoads.filter(
      ({ provenance: { revisionId, testPointId } }) =>
        revisionId === revision.id && standing.some(({ id }) => id === testPointId),
    ),
  );
}

/** Makes a load of the selected point, once, and shows what became of it. */
export function AcceptedLoadPanel({ place }: { place: Places['step'] }) {
  const { profile, revision, analysis, snapshot } = place;
  const { acceptedLoads, decisions } = snapshot;
  const decision = analysis && standingSelection(analysis, decisions);
  const accepted = acceptedLoadAt(place, decision);

  const candidate = analysis?.candidates.find(({ id }) => id === decision?.candidateId);
  const pointIds = candidate ? pointsOf(candidate) : [accepted?.provenance.testPointId ?? ''].filter(Boolean);
  const remarks = useRemarks({ place, pointIds });
  const selected = roundsByNow(place, place.step).filter(({ point }) => pointIds.includes(point.id));
  const overruled = noticeOfPoints(place, pointIds);

  // What a choice leads to stands below it, often out of sight.
  const view = useBroughtIntoView(decision ? `${decision.id} ${accepted?.loadId ?? ''}` : '');

  if (!analysis || (!accepted && isAnalysisStale(place))) return <NextStep place={place} />;
  if (accepted) {
    return (
      <View ref={view} style={{ gap: 14 }}>
        <AcceptedLoadReceipt analysis={analysis} load={accepted} place={place} remarks={remarks} />
        <NextStep place={place} />
        <ConfirmChosen place={place} />
      </View>
    );
  }
  if (!decision) {
    return (
      <LdSection eyebrow="OWNER ACCEPTANCE" title="Create a cabinet load only after your decision">
        <LdEmpty>{NOTHING_SELECTED}</LdEmpty>
      </LdSection>
    );
  }
  const powderLotId = otherLotIn(analysis, pointIds[0] ?? '', snapshot);
  const selection = { profile, revision, analysis, decision, ...(powderLotId && { powderLotId }) };
  const form = isBought(revision) ? (
    <BoughtRounds selection={selection} />
  ) : (
    <AcceptedLoadForm
      acceptedLoads={acceptedLoads}
      key={decision.candidateId}
      published={mostPublished(selected)?.published}
      remarks={remarks}
      selection={selection}
    />
  );
  const isToConfirm = !CONFIRMING_KINDS.includes(place.step.kind) && nextInPlan(place) !== undefined;
  return (
    <View ref={view} style={{ gap: 14 }}>
      {overruled !== '' && <LdNotice warning>{overruled}</LdNotice>}
      {isToConfirm ? (
        <>
          <NextStep place={place} />
          <Fold summary={UNCONFIRMED} title="SAVE IT AS A LOAD ALREADY">
            {form}
          </Fold>
        </>
      ) : (
        <>
          <ConfirmChosen place={place} />
          {form}
          <NextStep place={place} />
        </>
      )}
    </View>
  );
}
