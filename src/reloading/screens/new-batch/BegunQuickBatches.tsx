import { Text, View } from 'react-native';
import { askToDiscard } from '../../../core/asking';
import { useCore, useDocument } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import type { HeldRecipe } from '../../batch/seen-recipe';
import { loadsInUse } from '../../book/lists';
import { loadBesideOthers } from '../../book/load-names';
import type { QuickForm } from '../../book/quick-batch';
import { reloadingStyles as styles } from '../styles';

export interface FormOfLoad {
  /** Under which it is kept. */
  name: string;
  loadId: string;
  typed: Partial<QuickForm>;
  held?: HeldRecipe;
}

interface BegunQuickBatchesProps {
  forms: readonly FormOfLoad[];
  /** What the form at hand is for, and whose that is. */
  loadId: string;
  loadName: string;
  /** Takes the entries along; without it, others stand there already. */
  onTake?: (form: FormOfLoad) => void;
  /** Shows the form where they were typed. */
  onGoOn: (form: FormOfLoad) => void;
  onDiscard: (form: FormOfLoad) => void;
}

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
  onDiscard,
}: BegunQuickBatchesProps) {
  const { platform } = useCore();
  const document = useDocument((latest) => latest);
  return forms.map((form) => {
    const load = loadsInUse(document).find(({ id }) => id === form.loadId);
    const name = loadBesideOthers(document, form.loadId);
    const isOther = form.loadId !== loadId;
    const called = ((!isOther && form.typed.lot?.trim()) || name).toUpperCase();
    const told = TOLD.flatMap(([key, unit = '']) =>
      form.typed[key]?.trim() ? form.typed[key].trim() + unit : [],
    ).join(', ');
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
        <Button
          label={isOther ? `DISCARD THE BATCH OF ${called}` : `DISCARD ${called}`}
          onPress={() => askToDiscard(platform.dialogs, () => onDiscard(form))}
          variant="ghost"
        />
      </View>
    );
  });
}
