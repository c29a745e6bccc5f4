/*
 * Draws the card from which the user teaches the app an earbud button. The component keeps no
 * state of its own: a tap goes straight to the voice, and the label, the message and the
 * diagnostic lines are read from the voice's store. While learning runs the button is disabled, so
 * a second tap can't start it again.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../ui/Button';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { earbudDiagnostics } from '../range-mode/media-texts';
import type { Voice } from '../voice';
import { voiceStyles } from './styles';

/** Learns which button of the earbud gives commands. */
export function EarbudSection({ voice }: { voice: Pick<Voice, 'state' | 'learnEarbudButton'> }) {
  // Without a selector, any change of the voice state draws the card again. The diagnostic lines
  // are their own keys, so they must differ from one another.
  const { earbudLearning, earbudLearningMessage, rangeMediaState } = useStore(voice.state);
  return (
    <Section accent="blue" eyebrow="RANGE MODE SETUP" title="Learn the earbud media button">
      <Text style={textStyles.cardBody}>
        Wear one earbud, tap LEARN, then press the physical media button once. TallowVane records only the
        Android media action it actually receives. When Range Mode is armed, the same button uses the native
        two-press workflow even with the screen locked: one ready beep, then two stop-and-send beeps.
      </Text>
      <Button
        disabled={earbudLearning}
        label={earbudLearning ? 'PRESS YOUR EARBUD BUTTON NOW' : 'LEARN EARBUD BUTTON'}
        onPress={voice.learnEarbudButton}
        variant="secondary"
      />
      <View style={voiceStyles.rangeDiagnosticBox}>
        <Text aria-live="polite" style={voiceStyles.deviceStatus}>
          {earbudLearningMessage}
        </Text>
        {earbudDiagnostics(rangeMediaState).map((line) => (
          <Text key={line} style={voiceStyles.voiceDiagnostic}>
            {line}
          </Text>
        ))}
      </View>
    </Section>
  );
}
