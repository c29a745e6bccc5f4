import { Text, View } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { linkedName, refOf } from '../former-records';
import type { LoadForm } from '../forms/load-form';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface BegunLoadsProps {
  document: LocalData;
  recordForm: RecordForm<LoadForm>;
}

/** New loads that were begun for other rifles wait there, and would seem lost: also those of a rifle that was deleted for good. */
export function BegunLoads({ document, recordForm }: BegunLoadsProps) {
  const { draft, nameBegunFor, startFor } = recordForm;
  const former = document.formerRecords.map(refOf).filter(({ kind }) => kind === 'rifle');
  const rifleIds = new Set([...document.rifles, ...former].map(({ id }) => id));
  return [...rifleIds].map((id) => {
    const load = id === draft.form.rifleId ? undefined : nameBegunFor(id);
    if (load === undefined) return null;
    const name = linkedName(document, 'rifle', id);
    return (
      <View key={id} style={recordStyles.fieldStack}>
        <Text style={textStyles.cardBody}>
          {`You began ${load ? `“${load}”` : 'a load'} for ${name}. It isn’t saved yet.`}
        </Text>
        <Button
          label={`GO ON WITH ${(load || `THE LOAD FOR ${name}`).toUpperCase()}`}
          onPress={() => startFor(id)}
          variant="secondary"
        />
      </View>
    );
  });
}
