import { Text, View } from 'react-native';
import { useCore, useDocument } from '../../core/core-context';
import type { LoadProfile } from '../../records/record-types';
import { AsRecorded } from '../../records/screens/AsRecorded';
import { Button, buttonStyles } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { ReloadBatchRow } from '../batch/batch-row';
import { loadSince, withCompared } from '../batch/load-since';
import { areRoundsSpent } from '../batch/spent-rounds';
import { findBatchRow } from '../batch/stored-batches';
import { askedAtBatch, batchNotice, tooMuchNotice } from '../editor/batch-notices';
import { roundsLeft, roundsSpent } from './rounds-spent';
import { reloadingStyles as styles } from './styles';

/** Stands at a batch as it is stored: what is being typed is asked about beside its field. */
export function MaximumNotice({ batchId }: { batchId: string }) {
  const core = useCore();
  // All of it out of one: a hidden page keeps the document that it was seen with, and the newest may lack this batch.
  const document = useDocument((shown) => shown);
  const row = findBatchRow(document, batchId);
  const notice = row ? batchNotice(row, document) : '';
  if (!row || notice === '') return null;
  const asked = askedAtBatch(row, document);
  const isTooMuch = tooMuchNotice(row, document) !== '';
  const areSpent = isTooMuch && areRoundsSpent(row, document);
  return (
    <>
      <Text style={[areSpent ? textStyles.cardBody : styles.notice, { marginBottom: 8 }]}>
        {areSpent ? `None of these rounds are left. ${notice}` : notice}
      </Text>
      {isTooMuch && (
        <Button
          compact
          {...(areSpent ? roundsLeft(core, [batchId]) : roundsSpent(core, [batchId]))}
          style={{ marginBottom: 8 }}
          variant="ghost"
        />
      )}
      <AsRecorded documents={core.documents} named={asked} />
      <WhichRecipe loads={document.loads} row={row} />
    </>
  );
}

/** Beneath the question which recipe is in the rounds: that of their load when they were logged, or of now. */
function WhichRecipe({ row, loads }: { row: ReloadBatchRow; loads: readonly LoadProfile[] }) {
  const { documents } = useCore();
  const since = loadSince(row, loads);
  if (!since) return null;
  const answer = (label: string, isByNow: boolean) => (
    <Button
      compact
      label={label}
      onPress={() => documents.update((document) => withCompared(document, row.id, isByNow))}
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
