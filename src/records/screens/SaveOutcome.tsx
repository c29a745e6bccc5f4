import { Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { NoticeLink } from '../../ui/NoticeLink';
import { cardStyles } from '../../ui/styles/card';
import type { RecordForm } from './use-record-form';

interface SaveOutcomeProps<Form> {
  recordForm: RecordForm<Form>;
  /** Begins the next record, such as "CREATE ANOTHER RIFLE". */
  anotherLabel: string;
}

/** How the last save ended, and what can follow it. */
export function SaveOutcome<Form>({ recordForm, anotherLabel }: SaveOutcomeProps<Form>) {
  const { form, missing } = recordForm;
  const { outcome } = recordForm.draft;
  if (!outcome) {
    return recordForm.isResumed ? (
      <Text aria-live="polite" style={cardStyles.accepted}>
        What you had begun is back. CANCEL clears it.
      </Text>
    ) : null;
  }
  return (
    <View style={cardStyles.recordCard}>
      <Text aria-live="polite" style={outcome.saved ? cardStyles.accepted : cardStyles.rejected}>
        {outcome.message}
      </Text>
      {outcome.saved && missing[0] && (
        <NoticeLink
          onPress={() => missing[0] && form.guide.goTo(missing[0].key)}
          text={`COMPLETE PROFILE: ${missing.map(({ fact }) => fact).join(' · ')}`}
        />
      )}
      {!outcome.saved && <Button label="SAVE AS A NEW RECORD" onPress={recordForm.saveAsNew} />}
      <Button label={anotherLabel} onPress={recordForm.startNew} variant="secondary" />
    </View>
  );
}
