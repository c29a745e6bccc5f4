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
  loadId: string;
  typed: Partial<QuickForm>;
  held?: HeldRecipe;
}

interface BegunForOthersProps {
  forms: readonly FormOfLoad[];
  /** What the form at hand is for, and whose that is. */
  loadName: string;
  /** Takes the entries along; without it, others stand there already. */
  onTake?: (form: FormOfLoad) => void;
  /** Shows the form where they were typed. */
  onGoOn: (loadId: string) => void;
  onDiscard: (form: FormOfLoad) => void;
}

const TOLD: readonly [field: keyof QuickForm, unit?: string][] = [
  ['lot'],
  ['date'],
  ['rounds', ' rounds'],
  ['charge', ' gr'],
  ['notes'],
];

/** What was typed into the quick form for another load waits there: it is named here, and can come along. */
export function BegunForOthers({ forms, loadName, onTake, onGoOn, onDiscard }: BegunForOthersProps) {
  const { platform } = useCore();
  const document = useDocument((latest) => latest);
  return forms.map((form) => {
    const load = loadsInUse(document).find(({ id }) => id === form.loadId);
    const name = loadBesideOthers(document, form.loadId);
    const told = TOLD.flatMap(([key, unit = '']) =>
      form.typed[key]?.trim() ? form.typed[key].trim() + unit : [],
    ).join(', ');
    return (
      <View key={form.loadId} style={styles.stack}>
        <Text style={styles.notice}>{`You began a batch of ${name}: ${told}.`}</Text>
        {load && (
          <Button
            label={`GO ON WITH ${name.toUpperCase()}`}
            onPress={() => onGoOn(load.id)}
            variant="secondary"
          />
        )}
        {onTake && (
          <Button
            label={`MOVE THE BATCH OF ${name.toUpperCase()} TO ${loadName.toUpperCase()}`}
            onPress={() => onTake(form)}
            variant="secondary"
          />
        )}
        <Button
          label={`DISCARD THE BATCH OF ${name.toUpperCase()}`}
          onPress={() => askToDiscard(platform.dialogs, () => onDiscard(form))}
          variant="ghost"
        />
      </View>
    );
  });
}
