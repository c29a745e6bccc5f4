import { useSubject } from '../core/core-context';
import { SolutionTab } from '../solution/screens/SolutionTab';
import { buttonStyles } from '../ui/Button';
import { RangeModeSection } from '../voice/screens/RangeModeSection';
import { VoiceButton } from '../voice/screens/VoiceButton';
import { VoicePanel } from '../voice/screens/VoicePanel';
import { createAppVoice } from '../voice/voice';

export function SolutionPage() {
  const voice = useSubject(createAppVoice);
  return (
    <SolutionTab
      voice={{
        button: <VoiceButton style={buttonStyles.buttonGrow} voice={voice} />,
        status: <VoicePanel voice={voice} />,
        rangeMode: <RangeModeSection voice={voice} />,
      }}
    />
  );
}
