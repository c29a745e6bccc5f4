import { Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { maximumNotice } from '../../records/known-charge';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { greatestCharge } from '../batch/charge';
import { findRecordBatch } from '../batch/stored-batches';
import { reloadingStyles as styles } from './styles';
import { useKnownForBatch } from './use-known-for-batch';

/** The same for the batch that is open, as it is stored: what is being typed is asked about beside its field. */
export function StoredMaximumNotice({ batchId }: { batchId: string }) {
  const batch = useDocument((document) => findRecordBatch(document, batchId));
  return batch && <MaximumNotice batch={batch} />;
}

/** Stands at a batch for as long as it holds more than is published by now, whoever said that it is right. */
export function MaximumNotice({ batch }: { batch: ReloadRecordBatch }) {
  const notice = maximumNotice(greatestCharge(batch) ?? 0, useKnownForBatch(batch), [batch.lot, batch.notes]);
  return notice === '' ? null : <Text style={[styles.notice, { marginBottom: 8 }]}>{notice}</Text>;
}
