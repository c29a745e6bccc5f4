/*
 * Draws the card that arms and disarms the earbud, with what to say, how it works and what is
 * wrong at the moment. Three sources feed it: the voice's store, the session's connection flag and
 * the language in the document's settings. The single button hands its press to the voice, and its
 * label changes once the store says the mode is armed.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { QuietLine } from '../../ui/QuietLine';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { rangeModeDiagnostics, rangeModeStatus } from '../range-mode/media-texts';
import type { Voice } from '../voice';
import { WHAT_FOLLOWS, whatToSay } from '../what-to-say';
import { voiceStyles } from './styles';

const HOW_IT_WORKS =
  'Arm once while TallowVane is visible. Range Mode then stays armed through screen lock and while another app is in front. First earbud press: one beep confirms the microphone is listening. Second press: two beeps confirm STOP + SEND. Only explicit DISARM, sign-out, closing TallowVane, STOP in its notification, reboot or revoked Android permission ends it.';

/**
 * Stands as the gist of HOW_IT_WORKS, so the two have to tell the same two-press routine.
 */
const IN_SHORT = 'Press the earbud, speak after the beep, press again.';

/** The microphone needs no server, the clicks do. */
const WAITS_FOR_SERVER =
  'The server, which turns speech into text, can’t be reached now. What you say by the earbud is kept on this phone, and gives clicks only once the server is back. CALCULATE works without it.';

interface RangeModeSectionProps {
  voice: Pick<Voice, 'state' | 'isRangeModeAvailable' | 'toggleRangeMode'>;
}

/** Arms the earbud, and tells why its presses may not arrive. */
export function RangeModeSection({ voice }: RangeModeSectionProps) {
  const state = useStore(voice.state);
  // The selector yields one boolean, so other session news doesn't draw the card again. The
  // warning needs both flags: a disarmed earbud records nothing that could wait for the server.
  const isOnline = useStore(useCore().session, ({ transportOnline }) => transportOnline);
  const language = useDocument(({ settings }) => settings.language);
  // Armed without captureReady is the case in which a press would do nothing, and it makes the
  // diagnostics due.
  const { rangeModeArmed, rangeMediaState } = state;
  return (
    <Section accent="blue" eyebrow="RANGE MODE" title="Earbud hands-free capture">
      <Text style={textStyles.cardBody}>{`${whatToSay(language)} ${WHAT_FOLLOWS}`}</Text>
      <QuietLine gist={[IN_SHORT]} lines={2} texts={[HOW_IT_WORKS]} />
      <Text aria-live="polite" style={voiceStyles.deviceStatus}>
        {rangeModeStatus(state)}
        {rangeModeArmed && !isOnline && `\n\n${WAITS_FOR_SERVER}`}
      </Text>
      <QuietLine
        isDue={rangeModeArmed && !rangeMediaState.captureReady}
        texts={rangeModeDiagnostics(voice.isRangeModeAvailable(), rangeMediaState)}
        title="If a press does nothing"
      />
      <Button
        label={rangeModeArmed ? 'DISARM RANGE MODE' : 'ARM RANGE MODE'}
        onPress={voice.toggleRangeMode}
        variant={rangeModeArmed ? 'secondary' : 'primary'}
      />
    </Section>
  );
}
