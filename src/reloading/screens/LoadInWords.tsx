import { Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { loadNotice } from '../../records/charges/load-notices';
import { reloadingStyles as styles } from './styles';

/** Whoever loads where only the load's notes give a charge goes by that, and reads here what speaks against it. */
export function LoadInWords({ loadId }: { loadId: string }) {
  const notice = useDocument(({ loads, publishedCharges }) => {
    const load = loads.find(({ id }) => id === loadId);
    return load && !load.powderChargeGrains ? loadNotice(load, publishedCharges) : '';
  });
  return notice === '' ? null : <Text style={styles.notice}>{notice}</Text>;
}
