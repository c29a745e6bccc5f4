/*
 * Asks what should become of the parts that partsPutAway finds in the document, with one button to
 * have them back and one to leave them where they are. Both buttons run the same update and differ
 * only in the flag that withPartsDecided gets. No state is kept here, so the card goes away as
 * soon as the document yields no such parts.
 */
import { Text, View } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { Button, buttonStyles } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { partsPutAway, partsPutAwayText, withPartsDecided } from '../put-away';
import type { RecordScreenProps } from './record-screen';

interface PartsPutAwayProps {
  document: Pick<LocalData, 'components'>;
  documents: Pick<RecordScreenProps['documents'], 'update'>;
}

/** Where somebody looks for a part, they read that the app has put it away, and can have it back. */
export function PartsPutAway({ document, documents }: PartsPutAwayProps) {
  const parts = partsPutAway(document);
  if (parts.length === 0) return null;
  // The answer covers the very parts that this card lists, all of them together: there is no way
  // here to restore one and leave another.
  const decide = (isNeeded: boolean) => documents.update(withPartsDecided(parts, isNeeded));
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>{partsPutAwayText(parts)}</Text>
      <View style={buttonStyles.buttonRow}>
        <Button
          label={parts.length > 1 ? 'RESTORE THEM' : 'RESTORE IT'}
          onPress={() => decide(true)}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        <Button
          label="LEAVE THERE"
          onPress={() => decide(false)}
          style={buttonStyles.buttonGrow}
          variant="ghost"
        />
      </View>
    </View>
  );
}
