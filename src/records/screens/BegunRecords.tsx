import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import type { PersonalRecord } from '../../document/items/kinds';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { nameOfForm, type RecordDraft, type RecordSaving } from '../forms/record-form';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface BegunRecordsProps<Form, Item extends PersonalRecord> {
  recordForm: RecordForm<Form, Item>;
  saving: RecordSaving<Form, Item>;
  /** For what it was begun, such as " for Howa". */
  purposeOf?(begun: RecordDraft<Form>): string;
  /** What else can be done with it. */
  waysOf?(begun: RecordDraft<Form>, name: string): ReactNode;
}

/** New records that were begun wait while another one is typed, and would seem lost. */
export function BegunRecords<Form extends object, Item extends PersonalRecord>({
  recordForm,
  saving,
  purposeOf = () => '',
  waysOf,
}: BegunRecordsProps<Form, Item>) {
  return recordForm.waiting().map((begun) => {
    const name = nameOfForm(begun.form, saving);
    const purpose = purposeOf(begun);
    return (
      <View key={begun.keptAs} style={recordStyles.fieldStack}>
        <Text style={textStyles.cardBody}>
          {`You began ${name ? `“${name}”` : 'another one'}${purpose}. It isn’t saved yet.`}
        </Text>
        <Button
          label={`GO ON WITH ${(name || `THE OTHER ONE${purpose}`).toUpperCase()}`}
          onPress={() => recordForm.goOnWith(begun)}
          variant="secondary"
        />
        {waysOf?.(begun, name)}
      </View>
    );
  });
}
