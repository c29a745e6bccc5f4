import { Text } from 'react-native';
import { counted } from '../../shared/words';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { RifleForm } from '../forms/rifle-form';
import type { RifleProfile } from '../record-types';
import { isNamedBy, standingAnswer, withoutAnswer } from '../renamed-cartridge';
import type { RecordScreenProps } from './record-screen';
import type { RecordForm } from './use-record-form';

interface CartridgeAnswerProps extends Pick<RecordScreenProps, 'document' | 'documents'> {
  recordForm: RecordForm<RifleForm, RifleProfile>;
}

/** Whoever has called two cartridges one by a slip takes that back here. */
export function CartridgeAnswer({ recordForm, document, documents }: CartridgeAnswerProps) {
  const { form, recordId } = recordForm.draft;
  const rifle = document.rifles.find(({ id }) => id === recordId);
  const answer = rifle && standingAnswer(rifle);
  if (!answer) return null;
  const [former, now] = answer.names;
  const renamed = document.loads.filter(isNamedBy(answer)).length;

  function takeBack(given: typeof answer & object) {
    documents.update(withoutAnswer(recordId, given));
    const loads = renamed > 0 ? `${counted(renamed, 'load')} made for “${former}” again.` : '';
    recordForm.take({ form, status: `“${former}” and “${now}” are two cartridges now. ${loads}`.trim() });
  }

  return (
    <>
      <Text style={textStyles.smallMuted}>
        You said that “{former}” and “{now}” mean the same cartridge.
      </Text>
      <Button label="THEY ARE TWO CARTRIDGES" onPress={() => takeBack(answer)} variant="secondary" />
    </>
  );
}
