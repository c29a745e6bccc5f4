import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { styles } from '../../ui/styles';
import type { Voice } from '../voice';
import { VOICE_STAGE_LABELS } from '../voice-state';

/** What becomes of the spoken command, from the first word to the clicks. */
export function VoicePanel({ voice }: { voice: Pick<Voice, 'state'> }) {
  const { voiceStage, voiceMessage, listening, voiceElapsedMs, voiceMeterDb } = useStore(voice.state);
  if (voiceStage === 'idle') return null;
  const level = voiceMeterDb === null ? 'Mic checking…' : `Mic ${voiceMeterDb.toFixed(1)} dB`;
  return (
    <View aria-live="polite" style={styles.voiceInlineStatus}>
      <Text style={styles.voiceStage}>{VOICE_STAGE_LABELS[voiceStage]}</Text>
      <Text style={styles.cardBody}>{voiceMessage}</Text>
      {listening && (
        <Text style={styles.voiceDiagnostic}>
          {(voiceElapsedMs / 1000).toFixed(1)} s · {level}
        </Text>
      )}
    </View>
  );
}
