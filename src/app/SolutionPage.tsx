/*
 * Puts the voice controls into the solution tab and leads from a spoken proposal to the records
 * page where it is reviewed. Voice and workspace are subjects of the shared core, so the voice can
 * outlive this page, and leaving has to end a running capture.
 */
import { useEffect } from 'react';
import { proposalDestination } from '../cabinet/proposals/proposals';
import { useCore, useSubject } from '../core/core-context';
import { SolutionTab } from '../solution/screens/SolutionTab';
import { buttonStyles } from '../ui/Button';
import { RangeModeSection } from '../voice/screens/RangeModeSection';
import { VoiceButton } from '../voice/screens/VoiceButton';
import { VoicePanel } from '../voice/screens/VoicePanel';
import { createAppVoice, proposalInReview } from '../voice/voice';
import { PAGE_NAMES, PAGES } from './workspace/pages';
import { createWorkspace } from './workspace/workspace';

export function SolutionPage() {
  const { documents, navigation } = useCore();
  const voice = useSubject(createAppVoice);
  const { restore } = useSubject(createWorkspace);
  // Elsewhere, nothing shows that the microphone is on.
  useEffect(
    () => () => {
      // Runs on unmount and reads the state at that moment, not the one from the first render, so
      // a capture begun later is cancelled too.
      if (voice.state.getState().listening) void voice.cancelVoiceCapture();
    },
    [voice],
  );

  function openProposal() {
    const proposal = proposalInReview(documents.latest(), voice.state.getState());
    const destination = proposal && proposalDestination(proposal);
    // Rifles and loads share their proposals, and those change a load.
    const recordTab = PAGE_NAMES.filter((name) => PAGES[name].proposals === destination).at(-1);
    // Without a proposal in review, or without a page for its destination, the tap leads nowhere
    // and the place stays as it is.
    if (destination && recordTab) navigation.goTo({ tab: 'records', recordTab });
  }

  return (
    <SolutionTab
      onRestore={restore}
      voice={{
        button: <VoiceButton style={buttonStyles.buttonGrow} voice={voice} />,
        status: <VoicePanel onReview={openProposal} voice={voice} />,
        rangeMode: <RangeModeSection voice={voice} />,
      }}
    />
  );
}
