import { Text } from 'react-native';
import { useCore, useDocument } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { areRoundsSpent } from '../batch/spent-rounds';
import { findBatchRow } from '../batch/stored-batches';
import { askedAtBatch, batchNotice, dangerNotice } from '../editor/batch-notices';
import { BatchAnswers } from './BatchAnswers';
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
  const isDangerous = dangerNotice(row, document) !== '';
  const areSpent = isDangerous && areRoundsSpent(row, document);
  return (
    <>
      <Text style={[areSpent ? textStyles.cardBody : styles.notice, { marginBottom: 8 }]}>
        {areSpent ? `None of these rounds are left. ${notice}` : notice}
      </Text>
      <BatchAnswers asked={asked} batchId={batchId} />
      {isDangerous && (
        <Button
          compact
          {...(areSpent ? roundsLeft(core, [batchId]) : roundsSpent(core, [batchId]))}
          style={{ marginBottom: 8 }}
          variant="ghost"
        />
      )}
    </>
  );
}
