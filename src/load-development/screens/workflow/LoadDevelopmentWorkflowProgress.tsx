/*
 * Draws how far a revision has come through its stages, then the issues found, then a single card
 * with the next action. What it says of the work is read from the projection's `state`; the
 * component adds the wording, the colours and the decision whether the button can be pressed. A
 * press goes to the caller through `onAction`.
 */
import { StyleSheet, Text, View } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';
import type { LoadDevelopmentWorkflowProjection } from '../../workflow/seven-stage-projection';
import type { LoadDevelopmentWorkflowStage } from '../../workflow/seven-stages';

interface LoadDevelopmentWorkflowProgressProps {
  projection: LoadDevelopmentWorkflowProjection;
  disabled?: boolean;
  /** Why the next action can't be taken. */
  blockedReason?: string;
  /**
   * Gets no argument, so the caller has to take the target of the action from the same projection
   * that is shown here.
   */
  onAction: () => void;
}

const EXPLANATION =
  'Seven explicit stages. User-confirmed actions never happen automatically; only deterministic analysis is calculated by TallowVane.';

/**
 * READY and NOT READY share a colour, so the printed word alone tells them apart. Because the
 * record is keyed by the status type, a new status won't compile until it has a colour.
 */
const COLORS: Readonly<Record<LoadDevelopmentWorkflowStage['status'], string>> = {
  COMPLETE: colors.readySignal,
  ACTIVE: colors.warningOnStrong,
  READY: colors.disabledTextOnStrong,
  'NOT READY': colors.disabledTextOnStrong,
};

/** How far a whole revision has come, and the one thing to do next. */
export function LoadDevelopmentWorkflowProgress({
  projection: { state },
  disabled = false,
  blockedReason = '',
  onAction,
}: LoadDevelopmentWorkflowProgressProps) {
  const { revisionId, stages, nextAction, issues } = state;
  // Three things can shut the button: `disabled`, `complete` and a `blockedReason` that isn't
  // empty. Only the last changes its label, to LINKED ACTION LOCKED, and adds a notice above it. A
  // finished revision without a reason keeps the action's own label on a shut button, under the
  // words NO FURTHER ACTION.
  const { stage, label, reason, progression, complete } = nextAction;
  return (
    <LdSection
      eyebrow={`EXACT IMMUTABLE REVISION · ${revisionId ?? 'NOT SELECTED'}`}
      title="Load Development progress"
    >
      <Text style={common.text}>{EXPLANATION}</Text>
      <View accessibilityLabel="Seven-stage Load Development workflow">
        {stages.map(({ id, order, status, progression: by }) => (
          <View key={id} style={styles.stage}>
            <View>
              <Text style={common.subheading}>{`${order}. ${id}`}</Text>
              <Text style={common.muted}>{by}</Text>
            </View>
            <Text style={[styles.status, { color: COLORS[status] }]}>{status}</Text>
          </View>
        ))}
      </View>
      {issues.map(({ stage: at, message }) => {
        // The whole text is the key, because the stage by itself would repeat as soon as it had
        // two issues. Two issues must therefore differ in stage or in message.
        const text = `${at} · ${message}`;
        return (
          <LdNotice key={text} warning>
            {text}
          </LdNotice>
        );
      })}
      <LdCard selected>
        <Text style={common.accent}>{`ONE NEXT ACTION · ${stage}`}</Text>
        <Text style={common.subheading}>{label}</Text>
        <Text style={common.text}>{reason}</Text>
        <Text style={common.muted}>
          {`${progression} · ${complete ? 'NO FURTHER ACTION' : 'EXPLICIT ACTION REQUIRED'}`}
        </Text>
        {blockedReason !== '' && <LdNotice warning>{blockedReason}</LdNotice>}
        <LdButton
          disabled={disabled || complete || blockedReason !== ''}
          label={blockedReason ? 'LINKED ACTION LOCKED' : label}
          onPress={onAction}
          primary
        />
      </LdCard>
    </LdSection>
  );
}

const styles = StyleSheet.create({
  stage: { alignItems: 'center', flexDirection: 'row', justifyContent: 'space-between', minHeight: 52 },
  status: strong(11),
});
