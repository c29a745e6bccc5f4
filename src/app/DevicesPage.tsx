import { useSubject } from '../core/core-context';
import { EarbudSection } from '../voice/screens/EarbudSection';
import { createAppVoice } from '../voice/voice';
import { laterPage } from './later-page';

const Bluetooth = laterPage('DEVICES', 'Bluetooth devices cannot be connected in this version yet.');

export function DevicesPage() {
  return (
    <>
      <Bluetooth />
      <EarbudSection voice={useSubject(createAppVoice)} />
    </>
  );
}
