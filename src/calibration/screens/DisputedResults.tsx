import { memo } from 'react';
import { Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { disputedResults } from '../ledger/shot-results';
import { createResultRequests } from '../shots/entry/result-requests';
import { disputedResultText } from '../shots/result-cards';

/** The history shows only the load in use: what two phones say differently of another one's shot has to be found, too. */
export const DisputedResults = memo(function DisputedResults({
  calibration,
  settings,
}: Pick<LocalData, 'calibration' | 'settings'>) {
  const { enterResult } = useSubject(createResultRequests);
  return disputedResults(calibration).map(({ shot }) => (
    <View key={shot.id} style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>{disputedResultText(shot, settings)}</Text>
      <Button label="SAY WHICH IS TRUE" onPress={() => enterResult(shot.id)} variant="ghost" />
    </View>
  ));
});
