import { Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { linkedName, refOf } from '../former-records';
import { pinnedRifle, settleForRifle } from '../forms/barrel-of-load';
import type { LoadForm } from '../forms/load-form';
import { nameAmong } from '../name-among';
import type { RifleProfile } from '../record-types';
import type { RecordScreenProps } from './record-screen';
import { recordStyles } from './styles';
import type { RecordForm } from './use-record-form';

interface BegunLoadsProps extends Pick<RecordScreenProps, 'dialogs' | 'document'> {
  recordForm: RecordForm<LoadForm>;
}

/**
 * New loads that were begun for other rifles wait there, and would seem lost: also those of a rifle that was deleted for good.
 * Whoever has typed one for the wrong rifle takes it along to this one.
 */
export function BegunLoads({ dialogs, document, recordForm }: BegunLoadsProps) {
  const { draft, nameBegunFor, begunFor, startFor, takeAlong } = recordForm;
  const rifle = pinnedRifle(draft.form, document);
  const former = document.formerRecords.map(refOf).filter(({ kind }) => kind === 'rifle');
  const rifleIds = new Set([...document.rifles, ...former].map(({ id }) => id));
  return [...rifleIds].map((id) => {
    const load = id === draft.form.rifleId ? undefined : nameBegunFor(id);
    if (load === undefined) return null;
    const name = linkedName(document, 'rifle', id);
    function takeAlongTo(to: RifleProfile) {
      const begun = begunFor(id);
      settleForRifle(begun, to, { dialogs, settings: document.settings }, (form) => takeAlong(form, begun));
    }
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
        {rifle && (
          <Button
            label={`USE ${load ? load.toUpperCase() : 'ITS ENTRIES'} FOR ${nameAmong('rifle', rifle, document).toUpperCase()}`}
            onPress={() => takeAlongTo(rifle)}
            variant="secondary"
          />
        )}
      </View>
    );
  });
}
