import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createAccount } from '../account';
import { keptApart } from '../record-sync/kept-apart';

/** Why changes still wait for the server, and what two phones have entered differently. */
export function SyncNotes() {
  const { uploadProblem } = useSubject(createAccount);
  const { sentence } = useStore(uploadProblem);
  const isWaiting = useDocument(({ pendingSync }) => pendingSync);
  const apart = useDocument((document) => keptApart(document).join('\n'));
  return (
    <>
      {isWaiting && sentence !== '' && (
        <Text aria-live="polite" style={cardStyles.rejected}>
          Your changes are safe on this phone, but the server doesn’t have them yet: {sentence} The app tries
          again by itself.
        </Text>
      )}
      {apart !== '' && (
        <View aria-live="polite" style={cardStyles.recordCard}>
          <Text style={textStyles.cardTitle}>Changed on two phones</Text>
          {apart.split('\n').map((text) => (
            <Text key={text} style={textStyles.cardBody}>
              {text}
            </Text>
          ))}
        </View>
      )}
    </>
  );
}
