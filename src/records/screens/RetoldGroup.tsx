import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import type { LoadProfile } from '../record-types';
import { createRetoldGroups, retoldGroupText } from '../velocity/retold-groups';
import { recordStyles } from './styles';

/** What to say of a load whose group was corrected after it was chosen; else empty. */
export function useRetoldGroup(load: LoadProfile): string {
  const retold = useStore(useSubject(createRetoldGroups), ({ byLoad }) => byLoad.get(load.id));
  const settings = useDocument((document) => document.settings);
  return retold ? retoldGroupText(load, retold, settings) : '';
}

/** The same where the load stands in the cabinet. */
export function RetoldGroup({ load }: { load: LoadProfile }) {
  const text = useRetoldGroup(load);
  return text ? <Text style={recordStyles.warning}>{text}</Text> : null;
}
