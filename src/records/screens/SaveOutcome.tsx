import { Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { styles } from '../../ui/styles';
import type { RecordForm } from './use-record-form';

interface SaveOutcomeProps {
  recordForm: Pick<RecordForm<unknown>, 'draft' | 'isResumed' | 'startNew' | 'saveAsNew'>;
  /** Begins the next record, such as "CREATE ANOTHER RIFLE". */
  anotherLabel: string;
}

/** How the last save ended, and what can follow it. */
export function SaveOutcome({ recordForm, anotherLabel }: SaveOutcomeProps) {
  const { outcome } = recordForm.draft;
  if (!outcome) {
    return recordForm.isResumed ? (
      <Text aria-live="polite" style={styles.accepted}>
        What you had begun is back. CANCEL clears it.
      </Text>
    ) : null;
  }
  return (
    <View style={styles.recordCard}>
      <Text aria-live="polite" style={outcome.saved ? styles.accepted : styles.rejected}>
        {outcome.message}
      </Text>
      {!outcome.saved && <Button label="SAVE AS A NEW RECORD" onPress={recordForm.saveAsNew} />}
      <Button label={anotherLabel} onPress={recordForm.startNew} variant="secondary" />
    </View>
  );
}
