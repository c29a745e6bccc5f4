import { Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { lifecycleOf } from '../../document/items/lifecycle';
import { PUT_AWAY } from '../../records/forms/save-record';
import { findBatchRow } from '../batch/stored-batches';
import { reloadingStyles as styles } from './styles';

/** An open batch may have been put away on another phone: what is saved then goes there, too. */
export function PutAwayNotice({ batchId }: { batchId: string }) {
  const place = useDocument((document) => {
    const row = findBatchRow(document, batchId);
    return row ? PUT_AWAY[lifecycleOf(row).state] : '';
  });
  if (place === '') return null;
  return (
    <Text aria-live="polite" style={[styles.notice, { marginBottom: 8 }]}>
      This batch is {place}, with all that you save here. If you still want it, restore it in MY WORKSPACE.
    </Text>
  );
}
