/*
 * Draws a card for each pair of shots that openTwice finds in the document, and nothing when it
 * finds none; the button hands that pair to askIfSame.
 */
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createCalibration } from '../calibration';
import { enteredTwiceText } from '../shots/entry/same-shots-question';
import { openTwice } from '../shots/flight-ledger';

/** Of any load: the other phone may have been the one that was asked. */
export const EnteredTwice = memo(function EnteredTwice() {
  const { askIfSame } = useSubject(createCalibration);
  const settings = useDocument((document) => document.settings);
  const open = useDocument(openTwice);
  // Keyed by the shot entered again, so that the remaining cards keep their identity when one pair
  // is settled.
  return open.map((twice) => (
    <View key={twice.again.shot.id} style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>{enteredTwiceText(twice, settings)}</Text>
      <Button label="SAY IF THEY ARE" onPress={() => askIfSame(twice)} variant="ghost" />
    </View>
  ));
});
