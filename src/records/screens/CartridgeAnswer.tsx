import { Text } from 'react-native';
import { ask } from '../../core/asking';
import { counted } from '../../shared/words';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { isNamedBy, standingAnswer, withoutAnswer } from '../cartridges/renamed-cartridge';
import type { RecordScreenProps } from './record-screen';

interface CartridgeAnswerProps extends Pick<RecordScreenProps, 'document' | 'documents' | 'dialogs'> {
  rifleId: string;
}

/** Whoever has called two cartridges one by a slip takes that back here. */
export function CartridgeAnswer({ rifleId, document, documents, dialogs }: CartridgeAnswerProps) {
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const answer = rifle && standingAnswer(rifle);
  if (!answer) return null;
  const [former, now] = answer.names;
  const renamed = document.loads.filter(isNamedBy(answer)).length;
  const loads = renamed > 0 ? counted(renamed, 'load') : 'What was made for it';
  const takeBack = () =>
    ask(
      dialogs,
      {
        title: 'Two cartridges?',
        message: `${loads} will be for “${former}” again, and can’t be used while this rifle has “${now}”.`,
        confirm: 'TWO CARTRIDGES',
      },
      () => documents.update(withoutAnswer(rifleId, answer)),
    );
  return (
    <>
      <Text style={textStyles.smallMuted}>
        What was made for “{former}” counts as made for “{now}”, as you said.
      </Text>
      <Button label="THEY ARE TWO CARTRIDGES" onPress={takeBack} variant="ghost" />
    </>
  );
}
