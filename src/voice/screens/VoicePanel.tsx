import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { textStyles } from '../../ui/styles/text';
import type { Voice } from '../voice';
import { VOICE_STAGE_LABELS } from '../voice-state';
import { voiceStyles } from './styles';

/** What becomes of the spoken command, from the first word to the clicks. */
export function VoicePanel({ voice }: { voice: Pick<Voice, 'state'> }) {
  const { voiceStage, voiceMessage, listening, voiceElapsedMs, voiceMeterDb } = useStore(voice.state);
  if (voiceStage === 'idle') return null;
  const level = voiceMeterDb === null ? 'Mic checking…' : `Mic ${voiceMeterDb.toFixed(1)} dB`;
  return (
    <View aria-live="polite" style={voiceStyles.voiceInlineStatus}>
      <Text style={voiceStyles.voiceStage}>{VOICE_STAGE_LABELS[voiceStage]}</Text>
      <Text style={textStyles.cardBody}>{voiceMessage}</Text>
      {listening && (
        <Text style={voiceStyles.voiceDiagnostic}>
          {(voiceElapsedMs / 1000).toFixed(1)} s · {level}
        </Text>
      )}
    </View>
  );
}
