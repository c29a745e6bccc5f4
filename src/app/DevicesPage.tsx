import { BluetoothDevices } from '../chronograph/screens/BluetoothDevices';
import { DeviceSamples } from '../chronograph/screens/DeviceSamples';
import { useSubject } from '../core/core-context';
import { PageIntro } from '../ui/PageIntro';
import { EarbudSection } from '../voice/screens/EarbudSection';
import { createAppVoice } from '../voice/voice';

export function DevicesPage() {
  return (
    <>
      <PageIntro
        body="Garmin and LabRadar chronograph Bluetooth capture stays disabled until a documented, testable vendor protocol is available. Use Garmin ShotView CSV or verified legacy LabRadar Report/Track files in Import."
        eyebrow="DEVICE DIAGNOSTICS"
        title="Supported sensor connections"
      />
      <EarbudSection voice={useSubject(createAppVoice)} />
      <BluetoothDevices />
      <DeviceSamples />
    </>
  );
}
