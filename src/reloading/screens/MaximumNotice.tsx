import { Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { findBatchRow } from '../batch/stored-batches';
import { batchNotice } from '../editor/batch-notices';
import { reloadingStyles as styles } from './styles';

/** Stands at a batch as it is stored: what is being typed is asked about beside its field. */
export function MaximumNotice({ batchId }: { batchId: string }) {
  const notice = useDocument((document) => {
    const row = findBatchRow(document, batchId);
    return row ? batchNotice(row, document) : '';
  });
  return notice === '' ? null : <Text style={[styles.notice, { marginBottom: 8 }]}>{notice}</Text>;
}
