/*
 * Maps each record tab except the cabinet to the component that draws it and, where there is one,
 * to the proposal queue shown above it. The record pages render this list in order and find the
 * visible entry by its `value`. Tabs without a form get a component from `later`, called once
 * while the module loads: the component keeps its identity, whereas one created during render
 * would be remounted each time.
 */
import type { ComponentType } from 'react';
import { Text, View } from 'react-native';
import type { ProposalDestination } from '../../cabinet/proposals';
import { ComponentRecords } from '../../records/screens/ComponentRecords';
import { EquipmentRecords } from '../../records/screens/EquipmentRecords';
import { LoadRecords } from '../../records/screens/LoadRecords';
import { RifleRecords } from '../../records/screens/RifleRecords';
import type { RecordScreenProps } from '../../records/screens/record-screen';
import { styles } from '../../ui/styles';
import type { RecordTab } from '../navigation';

/** Records whose screen comes in a later version. */
const later = (title: string, sentence: string) => () => (
  <View style={styles.pageIntro}>
    <Text accessibilityRole="header" style={styles.pageTitle}>
      {title}
    </Text>
    <Text style={styles.pageBody}>{sentence}</Text>
  </View>
);

/**
 * `value` doubles as the React key, so it must be unique in the list.
 */
interface RecordPage {
  value: Exclude<RecordTab, 'cabinet'>;
  /**
   * Each screen receives the same full set of props; those built by `later` ignore them.
   */
  Screen: ComponentType<RecordScreenProps>;
  /** The proposals that wait above these records. */
  proposals?: ProposalDestination;
}

/** The record screens in the order of the ribbon. */
export const RECORD_PAGES: readonly RecordPage[] = [
  { value: 'rifles', Screen: RifleRecords, proposals: 'profile' },
  { value: 'loads', Screen: LoadRecords, proposals: 'profile' },
  { value: 'components', Screen: ComponentRecords },
  { value: 'equipment', Screen: EquipmentRecords },
  {
    value: 'reloading',
    Screen: later(
      'Reloading',
      'New batches cannot be recorded in this version yet. The ones you have are in My Workspace.',
    ),
    proposals: 'reloading',
  },
  {
    value: 'dope',
    Screen: later(
      'DOPE',
      'New DOPE cannot be recorded in this version yet. The records you have are in My Workspace.',
    ),
    proposals: 'dope',
  },
  {
    value: 'chronograph',
    Screen: later(
      'Chronograph',
      'Chronograph files cannot be imported in this version yet. The sessions you have are in My Workspace.',
    ),
  },
];
