/*
 * Confirms the save of a revision and offers the ammunition workspace for each of its steps. What
 * blocks a step comes from the stage choices, and where to mend it comes from the obstacles of the
 * revision. If no step is ready, the reasons are gathered at the top with one button to the first
 * obstacle; as soon as one is ready, each step keeps its own reason and its own button. While the
 * plan is pending, the ways onward are disabled or hidden.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useFormState } from '../../../ui/form/Form';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { type Obstacle, obstaclesOf } from '../../model/plans/executable';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { placeToMend } from '../../plan-editor/way-through-fields';
import { useBench, useIsLocked } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { useBroughtIntoView } from '../use-brought-into-view';
import { useIsPlanPending, usePlanEditor } from './plan-context';

/** After a save: what can be loaded of it now, and what is still missing. */
export function SavedReceipt({ place }: PlaceProps<'plan'>) {
  const { planEditors, stages } = useBench();
  const { revision } = usePlanEditor();
  const isPending = useIsPlanPending();
  const isLocked = useIsLocked();
  const { guide } = useFormState();
  const receipt = useStore(planEditors, (state) => state.receipt);
  // Another phone may have put another revision in its place since.
  const isCurrent = place.plan.activeRevisionId === revision.id;
  // Empty unless the active revision, the revision in the editor and the receipt all agree. A
  // receipt of an older revision therefore shows nothing.
  const savedAt = isCurrent && receipt?.revisionId === revision.id ? receipt.savedAt : '';
  // Called before the early return because React needs the same hooks in the same order on every
  // render.
  const view = useBroughtIntoView(savedAt, { isHeld: isPending });
  if (!savedAt) return null;

  const choices = stages.choicesFor('AMMUNITION', place);
  const lackingAt = (...loaded: readonly DevelopmentStep[]) =>
    obstaclesOf(revision, place.acknowledgement, loaded);
  // The last choice listed for a step decides its blocker. An empty blocker counts as ready below.
  // Of the obstacles only the first is kept, since one button can lead to one place.
  const steps = revision.steps.map((step) => ({
    id: step.id,
    name: step.name,
    blocker: choices.findLast(({ stepId }) => stepId === step.id)?.blocker ?? '',
    lacking: lackingAt(step)[0],
  }));
  // One step that can be loaded is a way on: what the others still lack stands beside them.
  const isAnyReady = steps.some(({ blocker }) => blocker === '');
  // Two steps blocked by “A” share “A”; one blocked by “A” and one by “B” share nothing, and each
  // says its own. Without steps this is undefined and is filtered out of the reasons.
  const shared = steps.every(({ blocker }) => blocker === steps[0]?.blocker) ? steps[0]?.blocker : '';
  const obstacles = isAnyReady ? [] : lackingAt(...revision.steps);
  const [first] = obstacles;
  // A set, because the shared blocker and an obstacle may have the same wording. The steps look
  // here to avoid repeating what already stands at the top.
  const told = new Set([shared, ...obstacles.map(({ message }) => message)].filter(Boolean));
  // With no step ready this is the main way on, so it is large and primary. Beside a single step
  // it is compact.
  const showWhere = (obstacle: Obstacle) => (
    <LdButton
      compact={isAnyReady}
      label="SHOW WHERE"
      onPress={() => guide.goTo(placeToMend(obstacle))}
      primary={!isAnyReady}
    />
  );
  return (
    <View ref={view}>
      <LdSection eyebrow="PLAN SAVED · IMMUTABLE RECEIPT" title="Continue with this exact revision">
        <Text style={common.text}>
          {`Revision ${revision.revisionNumber} was saved at ${new Date(savedAt).toLocaleTimeString()}.${isAnyReady ? ' Choose a committed step to open its prefilled ammunition workspace.' : ''}`}
        </Text>
        {[...told].map((reason) => (
          <Text key={reason} style={common.warning}>
            {reason}
          </Text>
        ))}
        {first && !isPending && showWhere(first)}
        {steps.map(({ id, name, blocker, lacking }) => (
          <View key={id} style={{ gap: 6 }}>
            <LdButton
              disabled={isLocked || isPending || blocker !== ''}
              label={`AMMUNITION · ${name.toUpperCase()}`}
              onPress={() => stages.openAmmunition(id)}
              primary={!first}
            />
            {blocker && !told.has(blocker) ? <Text style={common.warning}>{blocker}</Text> : null}
            {isAnyReady && lacking && !isPending && showWhere(lacking)}
          </View>
        ))}
      </LdSection>
    </View>
  );
}
