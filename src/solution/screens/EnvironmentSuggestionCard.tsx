/*
 * Asks for the current conditions when the button is pressed, hands them to the owner of the
 * environment, and shows where the last ones came from. The request runs inside a busy store,
 * which drives the spinner and blocks a second press. A reply is first kept as evidence and then
 * applied without touching the values typed by hand; only the button in `LastSuggestion` sends it
 * again with leave to overwrite them. The evidence lives in this card's state, whereas the last
 * suggestion comes in with `provenance`, so after the card is drawn anew there may be a suggestion
 * without evidence.
 */
import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Text } from 'react-native';
import { useStore } from 'zustand';
import {
  DEFAULT_LOCATION_STALE_AFTER_MS,
  DEFAULT_OBSERVATION_STALE_AFTER_MS,
} from '../../ballistics/environment/age';
import type { EnvironmentProvenance } from '../../ballistics/environment/provenance';
import {
  describeEnvironmentSuggestionError,
  type PositionPorts,
  requestEnvironmentSuggestionFromUserAction,
  type SuggestionRequest,
} from '../../ballistics/environment/request-suggestion';
import type { EnvironmentSuggestion } from '../../ballistics/environment/suggestion';
import {
  evidenceFromSuggestion,
  type SuggestionEvidence,
} from '../../ballistics/environment/suggestion-evidence';
import { createBusy } from '../../core/busy';
import { buttonStyles } from '../../ui/Button';
import { Pressable } from '../../ui/Pressable';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { outdoorColors, outdoorDisclosure } from '../../ui/theme';
import { LastSuggestion } from './LastSuggestion';
import { solutionTabStyles as styles } from './styles';

interface EnvironmentSuggestionCardProps {
  request: SuggestionRequest;
  /**
   * Called with `overwriteManual` false after a fetch, and with true only from the button under
   * the details.
   */
  onApplySuggestion: (suggestion: EnvironmentSuggestion, options: { overwriteManual: boolean }) => void;
  provenance: EnvironmentProvenance;
  shotAzimuthDeg: number;
  ports: PositionPorts;
  endpoint?: string;
  disabled?: boolean;
  /**
   * Both ages are only passed on to the details, where they decide how the location and the
   * observation are described; they do not start a new request.
   */
  locationStaleAfterMs?: number;
  observationStaleAfterMs?: number;
}

/** Fetches the weather at the phone's position on a tap, and tells where the applied values came from. */
export function EnvironmentSuggestionCard({
  request,
  onApplySuggestion,
  provenance,
  shotAzimuthDeg,
  ports,
  endpoint,
  disabled = false,
  locationStaleAfterMs = DEFAULT_LOCATION_STALE_AFTER_MS,
  observationStaleAfterMs = DEFAULT_OBSERVATION_STALE_AFTER_MS,
}: EnvironmentSuggestionCardProps) {
  // Made by a function in `useState`, so that one busy store lasts as long as the card and belongs
  // to it alone.
  const [fetching] = useState(() => createBusy());
  const busy = useStore(fetching) !== null;
  const [problem, setProblem] = useState('');
  const [evidence, setEvidence] = useState<SuggestionEvidence>();
  const [detailsOpen, setDetailsOpen] = useState<boolean>(
    outdoorDisclosure.environmentSuggestionDetailsDefaultExpanded,
  );
  // The request is given a function that reads this ref, so it gets the azimuth as it is when
  // asked for. If the shooter turns from 90 to 180 degrees while waiting, a later call gives 180,
  // where a plain value would still say 90.
  const azimuth = useRef(shotAzimuthDeg);
  azimuth.current = shotAzimuthDeg;
  // A reply that comes after the card has left the screen may belong to the account before.
  useEffect(() => fetching.drop, [fetching]);

  async function requestSuggestion() {
    // A message from the last attempt must not stand beside the spinner of a new one.
    setProblem('');
    try {
      const options = { endpoint, shotAzimuthDeg: () => azimuth.current };
      const suggestion = await fetching.run('Getting current conditions', () =>
        requestEnvironmentSuggestionFromUserAction(ports, request, options),
      );
      // Without a suggestion there is nothing to apply; the evidence and the details stay as they
      // were.
      if (!suggestion) return;
      setEvidence(evidenceFromSuggestion(suggestion));
      // Details that were open for the suggestion before are closed, so the new one begins with
      // its summary.
      setDetailsOpen(false);
      onApplySuggestion(suggestion, { overwriteManual: false });
    } catch (error) {
      // Takes in whatever is thrown above, by `onApplySuggestion` as well as by the request.
      setProblem(describeEnvironmentSuggestionError(error));
    }
  }

  // Both states stop a press, but only `disabled` makes the button look switched off; while busy
  // it keeps its look and shows the spinner.
  const isOff = busy || disabled;
  const label = provenance.lastSuggestion ? 'REFRESH SUGGESTION' : 'GET CURRENT CONDITIONS';
  return (
    <Section accent="blue" eyebrow="OPTIONAL INTERNET CONDITIONS" title="Refresh range weather">
      <Text style={textStyles.smallMuted}>
        Uses one foreground GPS fix to pre-fill the editable calculator fields below.
      </Text>
      <Text style={textStyles.smallMuted}>
        Weather and wind stand at the top of this page, the latitude below.
      </Text>
      <Pressable
        accessibilityLabel="Request location and environment suggestion"
        accessibilityRole="button"
        aria-busy={busy}
        aria-disabled={isOff}
        disabled={isOff}
        onPress={requestSuggestion}
        style={({ pressed }) => [
          buttonStyles.button,
          buttonStyles.buttonSecondary,
          styles.busyButton,
          pressed && buttonStyles.buttonSecondaryPressed,
          disabled && buttonStyles.buttonDisabled,
        ]}
      >
        {busy && <ActivityIndicator color={outdoorColors.textOnStrong} />}
        <Text style={[buttonStyles.buttonText, disabled && buttonStyles.buttonDisabledText]}>
          {busy ? 'GETTING CURRENT CONDITIONS…' : label}
        </Text>
      </Pressable>
      {problem !== '' && (
        <Text accessibilityRole="alert" aria-live="assertive" style={cardStyles.rejected}>
          {problem}
        </Text>
      )}
      {provenance.lastSuggestion && (
        <LastSuggestion
          evidence={evidence}
          isOpen={detailsOpen}
          lastSuggestion={provenance.lastSuggestion}
          locationStaleAfterMs={locationStaleAfterMs}
          observationStaleAfterMs={observationStaleAfterMs}
          onOverwrite={(suggestion) => onApplySuggestion(suggestion, { overwriteManual: true })}
          onToggle={() => setDetailsOpen(!detailsOpen)}
          provenance={provenance}
        />
      )}
    </Section>
  );
}
