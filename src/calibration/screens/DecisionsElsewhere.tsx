import { memo, useMemo } from 'react';
import { Text, View } from 'react-native';
import { useCore } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { withPair } from '../../records/active-pair';
import { nameAmong } from '../../records/name-among';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { decisionsElsewhere } from '../proposals/decisions-elsewhere';

/** This page shows the proposals of the load in use: those of others are soon forgotten. */
export const DecisionsElsewhere = memo(function DecisionsElsewhere({ document }: { document: LocalData }) {
  const { documents } = useCore();
  const pairs = useMemo(() => decisionsElsewhere(document), [document]);
  return pairs.map(({ rifle, load }) => {
    const loadName = nameAmong('load', load, { loads: document.loads, settings: document.settings });
    return (
      <View key={load.id} style={cardStyles.recordCard}>
        <Text style={textStyles.cardBody}>
          A calibration proposal for {nameAmong('rifle', rifle, document)} / {loadName} waits for your
          decision.
        </Text>
        <Button
          label={`USE ${loadName}`}
          onPress={() =>
            documents.update((current) => withPair(current, { rifleId: rifle.id, loadId: load.id }))
          }
          variant="ghost"
        />
      </View>
    );
  });
});
