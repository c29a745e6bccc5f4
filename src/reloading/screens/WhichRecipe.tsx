import { View } from 'react-native';
import { useCore, useDocument } from '../../core/core-context';
import { lifecycleOf } from '../../document/items/lifecycle';
import { Button, buttonStyles } from '../../ui/Button';
import { loadSince, withCompared } from '../batch/load-since';
import { findBatchRow } from '../batch/stored-batches';

/** Beneath the question which recipe is in the rounds of a batch: that of their load when they were logged, or of now. */
export function WhichRecipe({ batchId }: { batchId: string }) {
  const { documents } = useCore();
  const document = useDocument((shown) => shown);
  const row = findBatchRow(document, batchId);
  const isAsked = row && lifecycleOf(row).state !== 'trashed';
  const since = isAsked && loadSince(row, document.loads);
  if (!since) return null;
  const answer = (label: string, isByNow: boolean) => (
    <Button
      compact
      label={label}
      onPress={() => documents.update((now) => withCompared(now, batchId, isByNow))}
      style={buttonStyles.buttonGrow}
      variant="ghost"
    />
  );
  return (
    <View style={[buttonStyles.buttonRow, { marginBottom: 8 }]}>
      {answer(since.former, false)}
      {answer(since.latter, true)}
    </View>
  );
}
