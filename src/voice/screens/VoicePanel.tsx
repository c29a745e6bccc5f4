/*
 * Shows the progress of one spoken command, drawn wholly from the voice's store. The stage decides
 * whether there is a panel at all and whether the proposal can be opened; the listening flag adds
 * the example phrase, the elapsed time and the microphone level.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { Voice } from '../voice';
import { VOICE_STAGE_LABELS } from '../voice-state';
import { whatToSay } from '../what-to-say';
import { voiceStyles } from './styles';

interface VoicePanelProps {
  voice: Pick<Voice, 'state'>;
  /** Leads to the proposal that a command has become. */
  onReview: () => void;
}

/** What becomes of the spoken command, from the first word to the clicks. */
export function VoicePanel({ voice, onReview }: VoicePanelProps) {
  const { voiceStage, voiceMessage, heard, listening, voiceElapsedMs, voiceMeterDb } = useStore(voice.state);
  const language = useDocument(({ settings }) => settings.language);
  // Has to stay below both hooks, since React needs the same hooks in every render.
  if (voiceStage === 'idle') return null;
  // Null means no reading yet, while 0 is a real level and reads 'Mic 0.0 dB'; a plain truth test
  // would mix them up.
  const level = voiceMeterDb === null ? 'Mic checking…' : `Mic ${voiceMeterDb.toFixed(1)} dB`;
  return (
    <View aria-live="polite" style={voiceStyles.voiceInlineStatus}>
      <Text style={voiceStyles.voiceStage}>{VOICE_STAGE_LABELS[voiceStage]}</Text>
      {heard !== '' && <Text style={voiceStyles.deviceStatus}>{`Heard: “${heard}”`}</Text>}
      <Text style={textStyles.cardBody}>{voiceMessage}</Text>
      {listening && <Text style={textStyles.cardBody}>{whatToSay(language)}</Text>}
      {listening && (
        <Text style={voiceStyles.voiceDiagnostic}>
          {(voiceElapsedMs / 1000).toFixed(1)} s · {level}
        </Text>
      )}
      {voiceStage === 'review' && <Button label="REVIEW PROPOSAL" onPress={onReview} variant="secondary" />}
    </View>
  );
}
