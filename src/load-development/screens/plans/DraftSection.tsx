/*
 * Tells that the plan has changes no revision holds, and offers to store them as a draft or to
 * give them up. It draws nothing while isPending finds no change in the content. The content and
 * the draft's state both come from the plan editor, and the buttons act on that same editor, so
 * nothing is kept here in a state of its own.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { askToDiscard } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isPending } from '../../plan-editor/editing-state';
import { usePlanContent, usePlanEditor } from './plan-context';

const RECOVERABLE =
  'Plan inputs are saved locally as a recoverable draft. Apply or correct every retained input, then commit one immutable revision before creating runs, targets, analysis, branches, or exports.';

const unappliedNote = (count: number) =>
  `${count} retained input field(s) are incomplete or have not been applied. They remain in the offline draft and cannot be discarded by SAVE PLAN & CONTINUE.`;

/** What was changed and is no revision yet: kept on this phone, until it is saved or given up. */
export function DraftSection() {
  const editor = usePlanEditor();
  const isChanged = usePlanContent(isPending);
  const unapplied = usePlanContent(({ unappliedInputKeys }) => unappliedInputKeys.length);
  // While it is 'failed' the button to keep the draft is left out here; the retry is offered in
  // PlanFrame's bar.
  const draft = useStore(editor, (state) => state.draft);
  const isCommitting = useStore(editor, (state) => state.isCommitting);
  // Stands below the hooks, since React needs the same ones in each render.
  if (!isChanged) return null;
  return (
    <View style={{ gap: 10 }}>
      <QuietLine texts={unapplied > 0 ? [unappliedNote(unapplied), RECOVERABLE] : [RECOVERABLE]} />
      <View style={common.row}>
        {draft !== 'failed' && (
          <LdButton
            compact
            disabled={draft === 'saving' || isCommitting}
            label="KEEP AS DRAFT ON THIS PHONE"
            onPress={() => void editor.flush().catch(() => {})}
          />
        )}
        <DiscardChanges />
      </View>
    </View>
  );
}

export function DiscardChanges() {
  const { dialogs } = useCore().platform;
  const editor = usePlanEditor();
  // Nothing can be discarded under a commit that is still running.
  const isCommitting = useStore(editor, (state) => state.isCommitting);
  return (
    <LdButton
      compact
      danger
      disabled={isCommitting}
      label="DISCARD CHANGES"
      onPress={() => askToDiscard(dialogs, editor.discard)}
    />
  );
}
