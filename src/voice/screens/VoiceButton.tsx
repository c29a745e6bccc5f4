import type { StyleProp, ViewStyle } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../ui/Button';
import type { Voice } from '../voice';
import { canInterruptVoicePlayback, type VoiceState } from '../voice-state';

interface VoiceButtonProps {
  voice: Pick<Voice, 'state' | 'pressVoice'>;
  /** Its place beside the button that calculates. */
  style?: StyleProp<ViewStyle>;
}

/** Records a command, sends it with the second press, and cuts a readback short for the next one. */
export function VoiceButton({ voice, style }: VoiceButtonProps) {
  const state = useStore(voice.state);
  return (
    <Button
      disabled={state.voiceProcessing && !canInterruptVoicePlayback(state.voicePhase)}
      label={labelOf(state)}
      onPress={voice.pressVoice}
      style={style}
      variant="secondary"
    />
  );
}

function labelOf({ listening, voicePhase, voiceProcessing }: VoiceState): string {
  if (listening) return 'STOP + SEND';
  if (canInterruptVoicePlayback(voicePhase)) return 'VOICE AGAIN';
  return voiceProcessing ? 'PROCESSING…' : 'VOICE';
}
