import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useFormState } from '../../../ui/form/Form';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { obstaclesOf } from '../../model/plans/executable';
import { placeToMend } from '../../plan-editor/fields';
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
  const savedAt = isCurrent && receipt?.revisionId === revision.id ? receipt.savedAt : '';
  const view = useBroughtIntoView(savedAt, { isHeld: isPending });
  if (!savedAt) return null;

  const choices = stages.choicesFor('AMMUNITION', place);
  const steps = revision.steps.map(({ id, name }) => ({
    id,
    name,
    blocker: choices.find(({ stepId }) => stepId === id)?.blocker ?? '',
  }));
  const shared = steps.every(({ blocker }) => blocker === steps[0]?.blocker) ? steps[0]?.blocker : '';
  const obstacles = obstaclesOf(revision, place.acknowledgement);
  const [first] = obstacles;
  const told = new Set([shared, ...obstacles.map(({ message }) => message)].filter(Boolean));
  return (
    <View ref={view}>
      <LdSection eyebrow="PLAN SAVED · IMMUTABLE RECEIPT" title="Continue with this exact revision">
        <Text style={common.text}>
          {`Revision ${revision.revisionNumber} was saved at ${new Date(savedAt).toLocaleTimeString()}. Choose a committed step to open its prefilled ammunition workspace.`}
        </Text>
        {[...told].map((reason) => (
          <Text key={reason} style={common.warning}>
            {reason}
          </Text>
        ))}
        {first && !isPending && (
          <LdButton label="SHOW WHERE" onPress={() => guide.goTo(placeToMend(first))} primary />
        )}
        {steps.map(({ id, name, blocker }) => (
          <View key={id} style={{ gap: 6 }}>
            <LdButton
              disabled={isLocked || isPending || blocker !== ''}
              label={`AMMUNITION · ${name.toUpperCase()}`}
              onPress={() => stages.openAmmunition(id)}
              primary={!first}
            />
            {blocker && !told.has(blocker) ? <Text style={common.warning}>{blocker}</Text> : null}
          </View>
        ))}
      </LdSection>
    </View>
  );
}
