import { useEffect, useMemo } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../../../core/core-context';
import { Form, type FormTextsAccess, useStoredForm } from '../../../ui/form/Form';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { isPending } from '../../plan-editor/editing-state';
import { keysInOrder, type PlanField } from '../../plan-editor/fields';
import type { EditorState, PlanEditor } from '../../plan-editor/plan-editor';
import type { Places } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import { BranchSection } from './BranchSection';
import { DraftSection } from './DraftSection';
import { PlanSection } from './PlanSection';
import { PlanEditorContext } from './plan-context';
import { RevisionHistory } from './RevisionHistory';
import { RunsByStep } from './RunsByStep';
import { ServerConnection } from './ServerConnection';
import { StepsSection } from './StepsSection';

export type PlanPlace = Places['plan'];

interface PlanFormProps {
  editor: PlanEditor;
  place: PlanPlace;
}

export function PlanForm({ editor, place }: PlanFormProps) {
  const { planEditors } = useBench();
  const { appState } = useCore().platform;
  const isLocked = useIsLocked();
  const isReadOnly = editor.isReadOnly();
  useEffect(
    () => appState.add((state) => state !== 'active' && void editor.flush().catch(() => {})),
    [appState, editor],
  );

  const access = useMemo((): FormTextsAccess<PlanField> => {
    const content = () => editor.getState().content;
    return {
      subscribe: editor.subscribe,
      textOf: (field) => field.load(content()),
      enter: (field, text) => void editor.edit(field.edit(text)),
      problemOf: ({ key, unapplied }) => (content().unappliedInputKeys.includes(key) ? unapplied : undefined),
      judge: () => undefined,
      toCheck: () => [],
      order: () => keysInOrder(content()),
    };
  }, [editor]);
  const form = useStoredForm({ name: 'plan', onStrong: true, readOnly: isReadOnly || isLocked }, access);

  const state = useStore(editor);
  const hint = editor.commitHint();
  const pending = !isReadOnly && isPending(state.content);
  const { otherDrafts } = useStore(planEditors);
  const { profile, revision, plan } = place;
  return (
    <PlanEditorContext value={editor}>
      <Form
        bar={{
          save: {
            label: state.isCommitting ? 'SAVING PLAN…' : pending ? 'SAVE PLAN & CONTINUE' : 'PLAN SAVED',
            disabled: isLocked || hint !== '',
            onPress: () => void editor.commit(),
          },
          status: [statusLine(state, pending, revision.revisionNumber), pending && hint]
            .filter(Boolean)
            .join('\n'),
          error: state.problem,
        }}
        form={form}
      >
        <View style={{ gap: 14 }}>
          <LdButton
            compact
            label="← WORKSPACE"
            onPress={() =>
              planEditors.leaveFor({
                view: 'workspace',
                rifleProjectileProfileId: plan.rifleProjectileProfileId,
              })
            }
          />
          <DraftSection />
          {otherDrafts > 0 && <LdNotice warning>{otherDraftsNote(otherDrafts)}</LdNotice>}
          {plan.status === 'abandoned' && <LdNotice warning>{ABANDONED}</LdNotice>}
          <ServerConnection profile={profile} />
          <RevisionHistory place={place} />
          <PlanSection plan={plan} revision={revision} />
          <StepsSection />
          <RunsByStep place={place} />
          <BranchSection />
        </View>
      </Form>
    </PlanEditorContext>
  );
}

const otherDraftsNote = (count: number) =>
  `A local draft for ${count} other immutable revision(s) is retained and was not merged into this revision.`;

const ABANDONED =
  'ABANDONED PLAN · READ ONLY — return to the Workspace and use the separately confirmed Reactivate action before editing or creating new work.';

const DRAFT_STATUS = {
  idle: 'UNSAVED PLAN CHANGES',
  saving: 'SAVING DRAFT ON THIS PHONE…',
  saved: 'DRAFT ON THIS PHONE · SAVE PLAN TO CONTINUE',
  failed: 'DRAFT SAVE NEEDS ATTENTION',
} as const;

const statusLine = ({ draft }: EditorState, pending: boolean, revisionNumber: number): string =>
  pending ? DRAFT_STATUS[draft] : `REVISION ${revisionNumber} SAVED · NO UNSAVED CHANGES`;
