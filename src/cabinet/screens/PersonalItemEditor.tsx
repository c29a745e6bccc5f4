import { Pressable, ScrollView, Text, View } from 'react-native';
import { findItem } from '../../document/items/items';
import type { PersonalItemRef } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { FullPage } from '../../ui/FullPage';
import { type EditForm, editForm } from '../edit/edit-form';
import { EDIT_KINDS } from '../edit/form-table';
import type { LifecycleAction } from '../lifecycle-plans';
import { ActionButton } from './ActionButton';
import { EditorControl, ReadOnlyContext } from './EditorControls';
import { editorStyles as styles } from './editor-styles';
import { recordActionsIn } from './record-actions';
import { type ItemEditing, useItemEditor } from './use-item-editor';

interface PersonalItemEditorProps extends Omit<ItemEditing, 'target'> {
  /** The item to edit; the editor is open while there is one. */
  target: PersonalItemRef | null;
  onLifecycle: (target: PersonalItemRef, action: LifecycleAction) => void | Promise<void>;
  onPermanentDelete: (target: PersonalItemRef) => void;
}

export function PersonalItemEditor({ target, ...editor }: PersonalItemEditorProps) {
  return target && <Editor key={`${target.kind}:${target.id}`} target={target} {...editor} />;
}

interface EditorProps extends PersonalItemEditorProps {
  target: PersonalItemRef;
}

/** The stored values of one record, to be changed and saved, or left as they were. */
function Editor(props: EditorProps) {
  const { data, target } = props;
  const editor = useItemEditor(props);
  const { draft, error, busy } = editor;
  const form = editForm(data, target, draft);
  return (
    <FullPage label={EDIT_KINDS[target.kind].title} onBack={editor.requestDismiss}>
      <View style={styles.head}>
        <View style={styles.headCopy}>
          <Text accessibilityRole="header" style={styles.eyebrow}>
            MY WORKSPACE
          </Text>
          <Text accessibilityRole="header" style={styles.title}>
            {EDIT_KINDS[target.kind].title}
          </Text>
        </View>
        <Pressable
          accessibilityLabel="Close editor without saving"
          accessibilityRole="button"
          aria-disabled={busy}
          disabled={busy}
          hitSlop={8}
          onPress={editor.requestDismiss}
          style={({ pressed }) => [styles.close, pressed && styles.closePressed]}
          testID="personal-editor-close"
        >
          <Text style={styles.closeText}>CLOSE</Text>
        </Pressable>
      </View>

      <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled" style={styles.body}>
        {form ? (
          <>
            <FormLines editor={editor} form={form} />
            <Text style={styles.hint}>* Required for a complete, usable record.</Text>
            <LifecycleBox {...props} editor={editor} />
          </>
        ) : (
          <ErrorBox text="This item is no longer available." />
        )}
      </ScrollView>

      <View style={styles.foot}>
        {error !== '' && <ErrorBox text={error} />}
        <View style={styles.footButtons}>
          <ActionButton
            accessibilityLabel="Cancel changes"
            disabled={busy}
            label="CANCEL"
            onPress={editor.requestDismiss}
            style={styles.cancel}
            testID="personal-editor-cancel"
            tone="neutral"
          />
          <ActionButton
            accessibilityLabel="Save item changes"
            disabled={busy || !form || form.readOnlyReason !== undefined}
            label={editor.saving ? 'SAVING…' : 'SAVE CHANGES'}
            onPress={editor.save}
            style={styles.save}
            testID="personal-editor-save"
            tone="primary"
          />
        </View>
      </View>
    </FullPage>
  );
}

type Editing = ReturnType<typeof useItemEditor>;

function FormLines({ form, editor }: { form: EditForm; editor: Editing }) {
  const { context, lines, note, readOnlyReason } = form;
  return (
    <>
      {readOnlyReason && <Text style={styles.notice}>{readOnlyReason}</Text>}
      {context && <ReadOnlyContext {...context} />}
      {lines.map((line) =>
        typeof line === 'string' ? (
          <Text accessibilityRole="header" key={line} style={styles.section}>
            {line}
          </Text>
        ) : (
          <View key={line.map(({ key }) => key).join()} style={styles.line}>
            {line.map((control) => (
              <EditorControl
                control={control}
                key={control.key}
                onEnter={editor.enter}
                readOnly={readOnlyReason !== undefined}
                value={editor.draft[control.key] ?? ''}
              />
            ))}
          </View>
        ),
      )}
      {note && <Text style={styles.hint}>{note}</Text>}
    </>
  );
}

function LifecycleBox({
  data,
  target,
  editor,
  onLifecycle,
  onPermanentDelete,
}: EditorProps & { editor: Editing }) {
  const item = findItem(data, target);
  if (!item) return null;
  return (
    <View style={styles.lifecycle}>
      <Text accessibilityRole="header" style={styles.section}>
        ITEM LIFECYCLE
      </Text>
      <Text style={styles.hint}>
        Trash removes this live item from normal workflows. Permanent deletion is offered only from Trash and
        retains immutable evidence or a minimal tombstone.
      </Text>
      <View style={styles.lifecycleActions}>
        {recordActionsIn(lifecycleOf(item).state).map(({ id, label, tone }) => (
          <ActionButton
            disabled={editor.busy}
            key={id}
            label={label}
            onPress={() =>
              editor.runOnSaved(() =>
                id === 'permanent-delete' ? onPermanentDelete(target) : onLifecycle(target, id),
              )
            }
            style={styles.lifecycleAction}
            testID={`personal-editor-${id}`}
            // The one step that is easily taken back stays quiet beside the form.
            tone={id === 'archive' ? 'neutral' : tone}
          />
        ))}
      </View>
    </View>
  );
}

function ErrorBox({ text }: { text: string }) {
  return (
    <Text accessibilityRole="alert" aria-live="assertive" style={styles.error}>
      {text}
    </Text>
  );
}
