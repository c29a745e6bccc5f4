/*
 * Shows whichever stage a scan of a printed target has reached: the scanner, a waiting notice, or
 * the record the server gave back. The scanned text goes into the shared targetScans store and the
 * result returns through that store, not as a return value, so this component keeps no state of
 * its own.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { LdNotice } from '../../../ui/strong/panels';
import { useBench } from '../bench-context';
import { TargetQrScanner } from '../capture/TargetQrScanner';
import { ServerTargetRecordView } from './ServerTargetRecordView';

const INSTRUCTION =
  'Scan a linked target QR. One exact account-owned match opens its original saved plan revision. Missing local records can be viewed read-only from the server; no run is created or changed.';
const LOOKING_UP = 'Looking up the original target record. Local records and pending work are retained.';

/** From a printed target back to its plan, whatever lies open. */
export function LinkedTargetScan() {
  const { targetScans } = useBench();
  const { isScanning, serverRecord } = useStore(targetScans);
  // The lookup is a separate store inside targetScans; a value other than null means that one is
  // under way.
  const isLookingUp = useStore(targetScans.lookup) !== null;
  return (
    <>
      {isScanning && (
        <TargetQrScanner
          instruction={INSTRUCTION}
          onClose={targetScans.closeScanner}
          onScan={(text) => void targetScans.openLinkedTargetQr(text)}
        />
      )}
      {isLookingUp && (
        <View aria-live="polite">
          <LdNotice>{LOOKING_UP}</LdNotice>
        </View>
      )}
      {serverRecord && (
        <ServerTargetRecordView onClose={targetScans.closeServerRecord} result={serverRecord} />
      )}
    </>
  );
}
