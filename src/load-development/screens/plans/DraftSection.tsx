import { View } from 'react-native';
import { useStore } from 'zustand';
import { askToDiscard } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isPending } from '../../plan-editor/editing-state';
import { usePlanEditor } from './plan-context';

const RECOVERABLE =
  'Plan inputs are saved locally as a recoverable draft. Apply or correct every retained input, then commit one immutable revision before creating runs, targets, analysis, branches, or exports.';
const OVERTAKEN =
  'Changes to this revision were begun on this phone before it was replaced. They are shown here as you left them, and are in no revision.';

const unappliedNote = (count: number) =>
  `${count} retained input field(s) are incomplete or have not been applied. They remain in the offline draft and cannot be discarded by COMMIT.`;

/** What was changed and is no revision yet: kept on this phone, until it is saved or given up. */
export function DraftSection() {
  const { dialogs } = useCore().platform;
  const editor = usePlanEditor();
  const { content, draft, isCommitting } = useStore(editor);
  if (!isPending(content)) return null;
  const isReadOnly = editor.isReadOnly();
  const unapplied = content.unappliedInputKeys.length;
  return (
    <View style={{ gap: 10 }}>
      {isReadOnly && <LdNotice warning>{OVERTAKEN}</LdNotice>}
      {!isReadOnly && draft !== 'failed' && <LdNotice warning>{RECOVERABLE}</LdNotice>}
      {!isReadOnly && unapplied > 0 && <LdNotice warning>{unappliedNote(unapplied)}</LdNotice>}
      <View style={common.row}>
        {!isReadOnly && (
          <LdButton
            compact
            disabled={draft === 'saving' || isCommitting}
            label={draft === 'failed' ? 'RETRY SAVE DRAFT' : 'KEEP AS DRAFT ON THIS PHONE'}
            onPress={() => void editor.flush().catch(() => {})}
          />
        )}
        <LdButton
          compact
          danger
          disabled={isCommitting}
          label="DISCARD CHANGES"
          onPress={() => askToDiscard(dialogs, editor.discard)}
        />
      </View>
    </View>
  );
}
