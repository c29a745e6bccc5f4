import { Text } from 'react-native';
import { useCore, useDocument } from '../../core/core-context';
import { AsRecorded } from '../../records/screens/AsRecorded';
import { findBatchRow } from '../batch/stored-batches';
import { askedAtBatch, batchNotice } from '../editor/batch-notices';
import { reloadingStyles as styles } from './styles';

/** Stands at a batch as it is stored: what is being typed is asked about beside its field. */
export function MaximumNotice({ batchId }: { batchId: string }) {
  const { documents } = useCore();
  const notice = useDocument((document) => {
    const row = findBatchRow(document, batchId);
    return row ? batchNotice(row, document) : '';
  });
  if (notice === '') return null;
  const document = documents.latest();
  const asked = askedAtBatch(findBatchRow(document, batchId)!, document);
  return (
    <>
      <Text style={[styles.notice, { marginBottom: 8 }]}>{notice}</Text>
      <AsRecorded documents={documents} named={asked} />
    </>
  );
}
