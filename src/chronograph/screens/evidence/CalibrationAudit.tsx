/*
 * Shows which values of a chronograph session were applied to its load or reverted, and offers
 * both actions where the caller hands in a handler. The apply part goes by eligibility and by the
 * events in force, while the list beneath goes through every event of the model. Nothing is
 * changed here: handlers get a metric or an event, and the result comes back as new props. Without
 * handlers only the record remains.
 */
import { Text, View } from 'react-native';
import { useDocument } from '../../../core/core-context';
import type { DocumentSettings } from '../../../document/local-data';
import { localTimeText } from '../../../shared/times';
import { measuredVelocityFirst } from '../../../shared/units';
import { inWords } from '../../../shared/words';
import { Button } from '../../../ui/Button';
import { activeChronographCalibrationEvents } from '../../session/calibration-events';
import type {
  CalibrationMetric,
  ChronographCalibrationEvent,
  ChronographCalibrationSide,
} from '../../session/evidence-session';
import { body, muted, success, warning } from '../../status-line';
import { StatusLines } from '../StatusLines';
import type { PanelProps } from './panel-props';
import { decimals, NONE, shortHash } from './panel-texts';
import { evidenceStyles as styles } from './styles';

/**
 * One entry for each button. The metric has to be a key of isEligible below, and the active label
 * replaces the other while an event for that metric is in force.
 */
const APPLIES: { metric: CalibrationMetric; label: string; active: string }[] = [
  { metric: 'mean_v0', label: 'APPLY REVIEWED MEAN V0', active: 'MEAN V0 ACTIVE' },
  { metric: 'apparent_g7', label: 'APPLY QUALIFIED APPARENT G7', active: 'APPARENT G7 ACTIVE' },
];

/** What of this session went into its load, and came out again. */
export function CalibrationAudit({
  model,
  activeEvents: inForce = activeChronographCalibrationEvents(model),
  onApplyCalibration,
  onRevertCalibration,
}: PanelProps) {
  // If the caller gives no events in force, they are worked out from the model. Revert buttons
  // compare with includes, thus by identity: the events in force must be the very objects of
  // calibrationEvents, as a copy with the same id would get no button.
  const { calibrationEvents, calibrationEligibility } = model;
  // Looks at the side that the event led to. An active metric can't be applied a second time
  // before it is reverted, even if it is eligible.
  const isActive = (metric: CalibrationMetric) => inForce.some(({ to }) => to.metric === metric);
  // Keyed by metric so that the buttons can look themselves up. A V0 that is eligible says nothing
  // about the G7, which may stay disabled beside it.
  const isEligible = {
    mean_v0: calibrationEligibility.meanV0.eligible,
    apparent_g7: calibrationEligibility.apparentG7.eligible,
  };
  return (
    <>
      {onApplyCalibration && (
        <View style={styles.card}>
          <Text style={styles.legend}>SEPARATE EXPLICIT APPLY ACTIONS</Text>
          <Text style={styles.muted}>
            Opening or exporting this report never mutates the load. Apply writes an append-only before/after
            profile-version event; Revert is a separate guarded event.
          </Text>
          {APPLIES.map(({ metric, label, active }) => (
            <Button
              disabled={!isEligible[metric] || isActive(metric)}
              key={metric}
              label={isActive(metric) ? active : label}
              onPress={() => onApplyCalibration(metric)}
            />
          ))}
        </View>
      )}
      {calibrationEvents.length === 0 && (
        <Text style={styles.muted}>No explicit chronograph Apply/Revert events.</Text>
      )}
      {calibrationEvents.map((event) => (
        <View key={event.id} style={styles.card}>
          <CalibrationEvent event={event} />
          {onRevertCalibration && inForce.includes(event) && (
            <Button
              label="REVERT THIS CALIBRATION"
              onPress={() => onRevertCalibration(event)}
              variant="danger"
            />
          )}
        </View>
      ))}
    </>
  );
}

/**
 * A G7 is written with 4 decimals and its own unit, as it has nothing to convert. A velocity gets
 * 1 decimal, as in 2711.8 fps, and also hands over its unrounded value, so that the chosen unit
 * can come first.
 */
const sideText = (
  { metric, value, unit, versionId }: ChronographCalibrationSide,
  settings: DocumentSettings,
): string =>
  metric === 'apparent_g7'
    ? `${decimals(value, 4)} ${unit} (${versionId})`
    : `${measuredVelocityFirst(`${decimals(value, 1)} ${unit}`, value, settings)} (${versionId})`;

/**
 * Reads from top to bottom as before and after: the title, the old side, the new side behind an
 * arrow, then time and reason. An empty fit id is shown as NONE, since an event need not rest on a
 * fit.
 */
function CalibrationEvent({ event }: { event: ChronographCalibrationEvent }) {
  const { sequence, type, from, to, at, reason, sourceEvidence } = event;
  const settings = useDocument((document) => document.settings);
  // The metric is taken from the new side. Only the type applied gets the look of success; any
  // other gets that of a warning.
  const title = `#${sequence} ${type.toUpperCase()} · ${inWords(to.metric)}`;
  return (
    <>
      <StatusLines
        lines={[
          type === 'applied' ? success(title) : warning(title),
          body(sideText(from, settings)),
          body(`→ ${sideText(to, settings)}`),
          muted(`${localTimeText(at)} · ${reason}`),
        ]}
      />
      <Text style={styles.code}>
        Source {shortHash(sourceEvidence.parsedModelSha256)} · fit {sourceEvidence.fitEvidenceId || NONE}
      </Text>
    </>
  );
}
