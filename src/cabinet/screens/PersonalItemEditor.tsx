/*
 * Shows one stored record as a full-page form, and saves it, lets it go or sends it on through its
 * lifecycle. useItemEditor holds the draft, the baseline it started from and the busy and deleted
 * states; editForm turns the document and the draft into the lines to draw, and useForm judges
 * those lines. A save passes the question about renamed parts first, then the form's check, and
 * only then reaches editor.save. Steps that lead away from the form, such as a lifecycle action or
 * another form, are handed to editor.runOnSaved instead of being called directly.
 */
import { Text, View } from 'react-native';
import { MountedSince } from '../../calibration/screens/MountedSince';
import { findItem } from '../../document/items/items';
import { type PersonalItemRef, personalItemLabel } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { usePartQuestion } from '../../records/screens/use-part-question';
import { membersOf } from '../../shared/stored-values';
import { ErrorBox } from '../../ui/ErrorBox';
import { FullPage } from '../../ui/FullPage';
import { Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { FormPage } from '../../ui/form/FormPage';
import { Pressable } from '../../ui/Pressable';
import { QuietLine } from '../../ui/QuietLine';
import { Title } from '../../ui/Title';
import { notedOfTyped } from '../charge-limits';
import { type EditForm, editedItem, editForm } from '../edit/edit-form';
import { EDIT_KINDS } from '../edit/form-table';
import type { LifecycleAction } from '../lifecycle-plans';
import { ActionButton } from './ActionButton';
import { editorStyles as styles } from './editor-styles';
import { RecordAnswers } from './RecordAnswers';
import { recordActionsIn, type VelocityWarning } from './record-actions';
import { type ItemEditing, useItemEditor } from './use-item-editor';

interface PersonalItemEditorProps extends Omit<ItemEditing, 'target'>, VelocityWarning {
  /** The item to edit; the editor is open while there is one. */
  target: PersonalItemRef | null;
  /**
   * Gets the actions of the lifecycle box except permanent deletion, which has its own callback
   * below.
   */
  onLifecycle: (target: PersonalItemRef, action: LifecycleAction) => void | Promise<void>;
  onPermanentDelete: (target: PersonalItemRef) => void;
}

export function PersonalItemEditor({ target, ...editor }: PersonalItemEditorProps) {
  // The key joins kind and id, so a change from rifle:7 to load:7 mounts a new Editor. Without it
  // React would keep the old one, and what its hooks hold for the first record would stay for the
  // second.
  return target && <Editor key={`${target.kind}:${target.id}`} target={target} {...editor} />;
}

/**
 * Shown only while there are changed entries to keep, and only if no other error takes its place
 * in the bar.
 */
const DELETED = 'This record was deleted for good while you edited it. Your entries are still here.';

/**
 * Narrows the target to one that is there. The null check stays in the component above, so the
 * hooks of Editor run in the same order on every render.
 */
interface EditorProps extends PersonalItemEditorProps {
  target: PersonalItemRef;
}

/** The stored values of one record, to be changed and saved, or left as they were. */
function Editor(props: EditorProps) {
  const { target } = props;
  const editor = useItemEditor(props);
  const { data, draft, error, busy, isDeleted } = editor;
  // A deleted record can still be saved as long as the editor allows it; the save button then
  // offers a new record instead of changes to the old one.
  const isAnew = isDeleted && editor.canSave;
  const { title } = EDIT_KINDS[target.kind];
  // The stored record, not the draft, names what is being changed. After a deletion there is
  // nothing to look up, and the line with the name is left out.
  const stored = isDeleted ? undefined : findItem(data, target);
  // Whoever has typed nothing has lost nothing.
  const shown = isDeleted && !editor.isChanged ? null : editForm(data, target, draft);
  // The record as it would be with the draft in it. It can be missing, and then there are no notes
  // on the charge either.
  const edited = editedItem(data, target, draft);
  // Judged by what is typed, so these notes follow the entries before anything is saved. The
  // velocity warning below gets the document and the reference, not the draft.
  const noted = edited && notedOfTyped(target.kind, edited.typed, data);
  const velocity = props.velocityWarning?.(target, data) ?? '';
  // Compared with undefined, so even an empty reason locks the form. With nothing shown this is
  // false, and the save button is disabled by its own test for that.
  const readOnly = shown?.readOnlyReason !== undefined;
  // Its name may be typed over.
  const about = [
    stored && !readOnly && `You are changing ${personalItemLabel(target.kind, membersOf(stored), data)}.`,
    editor.isResumed && 'What you had entered is back.',
  ].filter(Boolean);
  // Builds the same pair for whichever document it is given: the record with the draft, and the
  // record with the baseline. The form gets one pair for the present document and one for each
  // earlier document in documentsThen, made alike so that they can be compared.
  const judgedIn = (document: LocalData) => ({
    subject: editedItem(document, target, draft),
    knownSubject: editedItem(document, target, editor.baseline),
  });
  // Called even when there is no form to show, since a hook may not be skipped; the lines are then
  // empty.
  const form = useForm({
    name: 'personal-editor',
    lines: shown?.lines ?? [],
    texts: draft,
    known: editor.baseline,
    ...judgedIn(data),
    subjectsThen: editor.documentsThen.map(({ document, ...then }) => ({ ...then, ...judgedIn(document) })),
    overtaken: editor.overtakenIn(shown?.lines ?? []),
    units: data.settings,
    onEnter: editor.enter,
    onHeard: editor.hear,
    readOnly,
  });
  // save is handed over before the line that declares it. That works because function declarations
  // are hoisted; as a const arrow function it would throw here.
  const asksForPart = usePartQuestion({ dialogs: props.dialogs, ...editor.asked, save });
  function save() {
    // While a question about a renamed part is open, nothing is checked or saved yet.
    if (asksForPart(editor.renamedParts(), undefined)) return;
    // The problems are read from the store after the check has run, not from a value of this
    // render, which would be older than the check. A failed check passes them to editor.refuse,
    // and the draft isn't sent to be saved.
    if (form.check()) editor.save(form.calledRight());
    else editor.refuse(Object.values(form.guide.getState().problems));
  }
  // Back, CLOSE and CANCEL share editor.requestDismiss, so leaving is decided in one place. If the
  // record is gone and nothing was typed, only the error box stands in the form.
  return (
    <FullPage label={title} onBack={editor.requestDismiss}>
      <View style={styles.head}>
        <View style={styles.headCopy}>
          <Text accessibilityRole="header" style={styles.eyebrow}>
            MY WORKSPACE
          </Text>
          <Title accessibilityRole="header" style={styles.title}>
            {title}
          </Title>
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

      <FormPage>
        <Form
          bar={{
            // Beside the buttons it is seen wherever somebody is typing.
            error: error || (shown && isDeleted ? DELETED : ''),
            cancel: {
              accessibilityLabel: 'Cancel changes',
              disabled: busy,
              label: 'CANCEL',
              onPress: editor.requestDismiss,
              testID: 'personal-editor-cancel',
            },
            save: {
              accessibilityLabel: isAnew ? undefined : 'Save item changes',
              disabled: busy || !shown || readOnly || !editor.canSave,
              label: editor.saving ? 'SAVING…' : isAnew ? 'SAVE AS A NEW RECORD' : 'SAVE CHANGES',
              onPress: save,
              testID: 'personal-editor-save',
            },
          }}
          form={form}
        >
          {shown ? (
            <View style={styles.form}>
              {about.length > 0 && <Text style={styles.label}>{about.join(' ')}</Text>}
              {shown.readOnlyReason && <Text style={styles.notice}>{shown.readOnlyReason}</Text>}
              {shown.changedBy && !isDeleted && (
                <ActionButton
                  disabled={busy}
                  label={shown.changedBy}
                  onPress={() => editor.runOnSaved(() => props.onOpenForm(target))}
                  tone={readOnly ? 'primary' : 'neutral'}
                />
              )}
              {shown.warning !== '' && <Text style={styles.notice}>{shown.warning}</Text>}
              {shown.warning !== '' && <RecordAnswers asked={shown.asked} record={target} />}
              {velocity !== '' && <Text style={styles.notice}>{velocity}</Text>}
              {noted && noted.pressing.length > 0 && (
                <Text style={styles.notice}>{noted.pressing.join('\n')}</Text>
              )}
              {noted && noted.others.length > 0 && <QuietLine lines={3} texts={noted.others} />}
              {shown.context && (
                <ReadOnlyContext
                  {...shown.context}
                  isGone={shown.context.isGone && !isDeleted}
                  busy={busy}
                  onGive={() => editor.runOnSaved(() => props.onOpenForm(target))}
                />
              )}
              {target.kind === 'rifle' && !isDeleted && (
                <MountedSince {...editor.asked} rifleId={target.id} />
              )}
              <FormFields lines={shown.lines} />
              {shown.note && <Text style={styles.hint}>{shown.note}</Text>}
              <Text style={styles.hint}>* Required for a complete, usable record.</Text>
              {!isDeleted && <LifecycleBox {...props} editor={editor} />}
            </View>
          ) : (
            <ErrorBox text="This record was deleted for good." />
          )}
        </Form>
      </FormPage>
    </FullPage>
  );
}

/**
 * Label, value and isGone come from the context that editForm gives. The caller sets isGone again
 * after spreading it, so a record that was itself deleted offers no other choice for its link.
 */
interface ReadOnlyContextProps extends NonNullable<EditForm['context']> {
  busy: boolean;
  onGive: () => void;
}

/** A link that editing leaves as it is. */
function ReadOnlyContext({ label, value, isGone, busy, onGive }: ReadOnlyContextProps) {
  // The texts form one accessible element, read as "label: value". The button stands outside it,
  // because a control inside such a group can't be reached on its own by a screen reader.
  return (
    <View style={styles.context}>
      <View accessibilityLabel={`${label}: ${value}`} accessible>
        <Text style={styles.label}>{label}</Text>
        <Text selectable style={styles.contextValue}>
          {value}
        </Text>
        <Text style={styles.hint}>
          {isGone ? 'It was deleted for good.' : 'This link is preserved when you edit this record.'}
        </Text>
      </View>
      {isGone && (
        <ActionButton
          disabled={busy}
          label={`CHOOSE ANOTHER ${label.toUpperCase()}`}
          onPress={onGive}
          tone="neutral"
        />
      )}
    </View>
  );
}

/**
 * Offers the actions that recordActionsIn gives for the stored state, so a change of state changes
 * the buttons. The draft plays no part in it.
 */
function LifecycleBox({
  data,
  target,
  editor,
  onLifecycle,
  onPermanentDelete,
}: EditorProps & { editor: ReturnType<typeof useItemEditor> }) {
  const item = findItem(data, target);
  // Without a stored record there is no state to take actions from, so the whole box is left out.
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
