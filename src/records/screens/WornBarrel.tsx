import { Text } from 'react-native';
import { ask } from '../../core/asking';
import { dayText } from '../../shared/times';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { RifleProfile } from '../record-types';
import { enteredTime } from '../rifle/barrel';
import { withNewBarrel, withSameBarrel } from '../rifle/worn-barrel';
import type { RecordScreenProps } from './record-screen';

interface WornBarrelProps extends Pick<RecordScreenProps, 'documents' | 'dialogs'> {
  rifle: RifleProfile;
}

/** Another length, twist or name is asked about when it is saved. A new barrel just like the old one has none of them. */
export function WornBarrel({ rifle, documents, dialogs }: WornBarrelProps) {
  const last = rifle.formerBarrels?.at(-1);
  const change = () =>
    ask(
      dialogs,
      {
        title: 'Is this a new barrel?',
        message:
          'It has the length and twist of the one before. Velocities, the zero and the lands contact were found out with that one: measure them again.',
        confirm: 'IT WAS CHANGED',
      },
      () => documents.update(withNewBarrel(rifle.id)),
    );
  const takeBack = () =>
    ask(
      dialogs,
      {
        title: 'Was the barrel never changed?',
        message: 'What was measured before then counts again.',
        confirm: 'IT WAS NEVER CHANGED',
      },
      () => documents.update(withSameBarrel(rifle.id)),
    );
  return (
    <>
      {last?.isWorn && (
        <>
          <Text style={textStyles.smallMuted}>
            This rifle got a new barrel like the one before on {dayText(enteredTime(last))}.
          </Text>
          <Button label="IT WAS NEVER CHANGED" onPress={takeBack} variant="ghost" />
        </>
      )}
      <Button label="NEW BARREL LIKE THE OLD ONE" onPress={change} variant="ghost" />
    </>
  );
}
