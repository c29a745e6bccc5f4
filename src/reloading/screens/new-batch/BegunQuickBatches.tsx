/*
 * Shows quick forms that were begun and not saved, with buttons to go on, move the entries,
 * discard them or bring them back. The forms live in the shared store of unsaved forms; the caller
 * reads them, passes them in and must read them again when onChange is called. Only the last
 * discarded form is held here, in component state. BegunWithoutLoad is such a caller for when no
 * load is active, and going on from there also activates the load of the form.
 */
import { useReducer, useState } from 'react';
import { Text, View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { membersOf } from '../../../shared/stored-values';
import { Button } from '../../../ui/Button';
import { type BegunQuickForm, begunQuickForms, showQuickFormFirst } from '../../book/kept-quick-forms';
import { loadsInUse } from '../../book/lists';
import { loadBesideOthers } from '../../book/load-names';
import { type QuickForm, saidOfRounds } from '../../book/quick-batch';
import { reloadingStyles as styles } from '../styles';

interface BegunQuickBatchesProps {
  forms: readonly BegunQuickForm[];
  /** What the form at hand is for, and whose that is. */
  loadId: string;
  loadName: string;
  /** Takes the entries along; without it, others stand there already. */
  onTake?: (form: BegunQuickForm) => void;
  /** Shows the form where they were typed. */
  onGoOn: (form: BegunQuickForm) => void;
  /** One of them was discarded, or brought back. */
  onChange: () => void;
}

/**
 * The order here is the order in the sentence. Units carry their own leading space because they
 * are appended directly: a charge of '24.5' reads '24.5 gr'.
 */
const TOLD: readonly [field: keyof QuickForm, unit?: string][] = [
  ['lot'],
  ['date'],
  ['rounds', ' rounds'],
  ['charge', ' gr'],
  ['notes'],
];

/** What was typed into other quick forms waits there. It is named here, and that of another load can come along. */
export function BegunQuickBatches({
  forms,
  loadId,
  loadName,
  onTake,
  onGoOn,
  onChange,
}: BegunQuickBatchesProps) {
  const unsaved = useSubject(createUnsavedForms);
  const document = useDocument((latest) => latest);
  // Holds one form at a time: discarding a second replaces the first, and unmounting forgets it.
  const [discarded, setDiscarded] = useState<{ name: string; batch: string; kept: object } | null>(null);
  // The entries must be read before null is kept under the same name, or there would be nothing
  // left to bring back. onChange comes last, so that the caller reads the store after the change.
  function discard(name: string, batch: string) {
    setDiscarded({ name, batch, kept: membersOf(unsaved.read(name)) });
    unsaved.keep(name, null);
    onChange();
  }
  const begun = forms.map((form) => {
    // A load no longer in use is not found, so the form cannot be gone on with, though it can
    // still be discarded.
    const load = loadsInUse(document).find(({ id }) => id === form.loadId);
    const name = loadBesideOthers(document, form.loadId);
    const isOther = form.loadId !== loadId;
    // A form of the load at hand is called by its lot, as the load name would not tell it from its
    // neighbours: lot ' a12 ' gives 'DISCARD A12'. Without a lot, or for another load, the load
    // name serves.
    const called = ((!isOther && form.typed.lot?.trim()) || name).toUpperCase();
    const batch = isOther ? `THE BATCH OF ${called}` : called;
    const said = saidOfRounds(form.typed, form.held?.recipe);
    // Blank fields yield an empty array, which flatMap removes: lot 'A12', 50 rounds and no charge
    // read 'A12, 50 rounds'.
    const told = TOLD.flatMap(([key, unit = '']) => (said[key]?.trim() ? said[key].trim() + unit : [])).join(
      ', ',
    );
    return (
      <View key={form.name} style={styles.stack}>
        <Text style={styles.notice}>{`You began a batch of ${name}: ${told}.`}</Text>
        {load && <Button label={`GO ON WITH ${called}`} onPress={() => onGoOn(form)} variant="secondary" />}
        {onTake && isOther && (
          <Button
            label={`MOVE THE BATCH OF ${name.toUpperCase()} TO ${loadName.toUpperCase()}`}
            onPress={() => onTake(form)}
            variant="secondary"
          />
        )}
        <Button label={`DISCARD ${batch}`} onPress={() => discard(form.name, batch)} variant="ghost" />
      </View>
    );
  });
  // The button to bring back stands outside the mapped forms, so it remains after the last of them
  // is discarded.
  return (
    <>
      {begun}
      {discarded && (
        <Button
          label={`BRING BACK ${discarded.batch}`}
          onPress={() => {
            unsaved.keep(discarded.name, discarded.kept);
            setDiscarded(null);
            onChange();
          }}
          variant="ghost"
        />
      )}
    </>
  );
}

/** The same while no load is in use: whoever goes on with one means its load. */
export function BegunWithoutLoad() {
  const { documents } = useCore();
  const unsaved = useSubject(createUnsavedForms);
  // Reading the unsaved forms during render does not subscribe to them. Raising this count forces
  // the render in which begunQuickForms is called again.
  const [, drawAnew] = useReducer((count: number) => count + 1, 0);
  // Puts the form first before the load becomes active. Rifle and load are set together from the
  // same record so that the pair matches; if the load is gone, the document is returned unchanged.
  function goOnWith(form: BegunQuickForm) {
    showQuickFormFirst(unsaved, form);
    documents.update((current) => {
      const load = current.loads.find(({ id }) => id === form.loadId);
      return load ? { ...current, activeRifleId: load.rifleId, activeLoadId: load.id } : current;
    });
  }
  return (
    <BegunQuickBatches
      forms={begunQuickForms(unsaved)}
      loadId=""
      loadName=""
      onChange={drawAnew}
      onGoOn={goOnWith}
    />
  );
}
