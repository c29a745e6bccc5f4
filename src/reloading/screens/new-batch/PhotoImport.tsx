import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../../core/core-context';
import { Button, buttonStyles } from '../../../ui/Button';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { createReloading } from '../../reloading';

export function PhotoImport() {
  const book = useSubject(createReloading);
  const isBusy = useStore(book.busy) !== null;
  const { capture } = book.photo;
  return (
    <View style={cardStyles.recordCard}>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Optional printed-form photo import
      </Text>
      <Text style={textStyles.cardBody}>
        This is separate from ENTER IN APP. Photograph a completed TallowVane form or choose its image;
        extracted values remain proposals until reviewed.
      </Text>
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={isBusy}
          label="TAKE PHOTO"
          onPress={() => void capture('camera')}
          style={buttonStyles.buttonGrow}
        />
        <Button
          disabled={isBusy}
          label="CHOOSE"
          onPress={() => void capture('library')}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
    </View>
  );
}
