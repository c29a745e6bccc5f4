import { Text, View } from 'react-native';
import { ask } from '../../core/asking';
import { dayText } from '../../shared/times';
import { Button, buttonStyles } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { RifleProfile } from '../record-types';
import { enteredTime } from '../rifle/barrel';
import { askOfNewBarrel } from '../rifle/settle-own-maxima';
import { withNewBarrel, withSameBarrel } from '../rifle/worn-barrel';
import { velocitiesTold } from '../rounds/former-values';
import type { RecordScreenProps } from './record-screen';

interface WornBarrelProps extends Pick<RecordScreenProps, 'document' | 'documents' | 'dialogs'> {
  rifle: RifleProfile;
}

/** Another length, twist or name is asked about when it is saved. A new barrel just like the old one has none of them. */
export function WornBarrel({ rifle, document, documents, dialogs }: WornBarrelProps) {
  const last = rifle.formerBarrels?.at(-1);
  const have = velocitiesTold(rifle, document.loads);
  if (!have) return null;
  const change = () =>
    ask(
      dialogs,
      {
        title: 'Is this a new barrel?',
        message: `It has the length and twist of the one before, and ${have}. Measure again with it, also the zero and the lands contact.`,
        confirm: 'IT WAS CHANGED',
      },
      () =>
        askOfNewBarrel(dialogs, documents.latest(), rifle, (settled) =>
          documents.update((current) => withNewBarrel(rifle.id)(settled(current))),
        ),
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
        <Text style={textStyles.smallMuted}>
          This rifle got a new barrel like the one before on {dayText(enteredTime(last))}.
        </Text>
      )}
      <View style={buttonStyles.buttonRow}>
        {last?.isWorn && <Button compact label="IT WAS NEVER CHANGED" onPress={takeBack} variant="ghost" />}
        <Button compact label="NEW BARREL LIKE THE OLD ONE" onPress={change} variant="ghost" />
      </View>
    </>
  );
}
