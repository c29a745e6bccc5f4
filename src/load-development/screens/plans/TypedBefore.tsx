import { View } from 'react-native';
import { useStore } from 'zustand';
import { useFormState } from '../../../ui/form/Form';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { changedLines, revisionName } from '../../model/plans/revision-words';
import { asTyped, editingStateOf, isPending } from '../../plan-editor/editing-state';
import { typedAgain } from '../../plan-editor/typed-again';
import { currentInstead } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { DiscardChanges } from './DraftSection';
import { usePlanEditor } from './plan-context';

const KEPT =
  'NOT SAVED: you began to change this revision on this phone, and now it can only be read. The page shows it as it was saved. You had typed:';

/** What was typed into a revision before it could only be read, and the way on with it. */
export function TypedBefore({ place }: PlaceProps<'plan'>) {
  const { planEditors } = useBench();
  const editor = usePlanEditor();
  const typed = useStore(editor, ({ content }) => content);
  const isLocked = useIsLocked();
  const { guide } = useFormState();
  if (!isPending(typed)) return null;
  const current = currentInstead(place);
  const fits = current && typedAgain(editor.saved, typed, editingStateOf(place.plan, current)) !== null;

  async function takeAlong(revision: NonNullable<typeof current>) {
    const { typedLast } = editor.getState();
    if (await planEditors.takeAlong(revision)) guide.goTo(typedLast);
  }

  return (
    <View style={{ gap: 10 }}>
      <LdNotice warning>{changedLines(KEPT, editor.saved, asTyped(typed))}</LdNotice>
      <View style={common.row}>
        {fits && (
          <LdButton
            compact
            disabled={isLocked}
            label={`ENTER IT IN ${revisionName(current, editor.revision).toUpperCase()}`}
            onPress={() => void takeAlong(current)}
          />
        )}
        <DiscardChanges />
      </View>
    </View>
  );
}
