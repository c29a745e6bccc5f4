/*
 * Tells of what waits with a pair that isn’t in use: calibration proposals, and the Range Day that
 * goes on. Both components find their pairs in the document and leave the card to `WaitingPair`,
 * whose button puts that pair in use. The sentence comes from a function as its child, which gets
 * the pair’s name.
 */
import { memo, useMemo } from 'react';
import { Text, View } from 'react-native';
import { useCore } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { withPair } from '../../records/active-pair';
import { nameAmong } from '../../records/names/name-among';
import { pairName } from '../../records/names/pair-name';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { Pair } from '../profiles/calibrated-values';
import { decisionsElsewhere } from '../proposals/decisions-elsewhere';
import { rangeDayInUse } from '../range-day/lifecycle';
import { usablePair } from '../range-day/pair-warning';

interface ElsewhereProps {
  document: LocalData;
}

/** This page shows the proposals of the load in use: those of others are soon forgotten. */
export const DecisionsElsewhere = memo(function DecisionsElsewhere({ document }: ElsewhereProps) {
  // Worked out again just for another document object, so the document has to be replaced on a
  // change, never altered in place.
  const pairs = useMemo(() => decisionsElsewhere(document), [document]);
  return pairs.map((pair) => (
    <WaitingPair document={document} key={pair.load.id} pair={pair}>
      {(name) => `A calibration proposal for ${name} waits for your decision.`}
    </WaitingPair>
  ));
});

/** Without a load in use, nothing else tells of the Range Day that is being shot. */
export function DayElsewhere({ document }: ElsewhereProps) {
  // Either step may find nothing, no day in use or no usable pair for it, and then nothing is
  // shown.
  const day = rangeDayInUse(document.calibration, document.rangeDayId);
  const pair = day && usablePair(document, day);
  return (
    pair && (
      <WaitingPair document={document} pair={pair}>
        {(name) => `The Range Day of ${name} goes on.`}
      </WaitingPair>
    )
  );
}

interface WaitingPairProps extends ElsewhereProps {
  pair: Pair;
  /** What waits, given the name of the pair. */
  children: (name: string) => string;
}

function WaitingPair({ document, pair: { rifle, load }, children }: WaitingPairProps) {
  const { documents } = useCore();
  // The button names the load alone, the sentence the whole pair: “USE Match load” below “Range
  // rifle / Match load”.
  const loadName = nameAmong('load', load, { loads: document.loads, settings: document.settings });
  const ids = { rifleId: rifle.id, loadId: load.id };
  // Works on the document at the time of the press, not on the one that was rendered, so that what
  // changed in between isn’t undone.
  const use = () => documents.update((current) => withPair(current, ids));
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>{children(pairName(document, ids))}</Text>
      <Button label={`USE ${loadName}`} onPress={use} variant="ghost" />
    </View>
  );
}
