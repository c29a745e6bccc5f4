import { Pressable, StyleSheet, Text, View } from 'react-native';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../../ui/theme';
import {
  type MobileWorkflowStage,
  type MobileWorkflowState,
  STAGE_LABELS,
  type StageStatus,
  type WorkflowStageId,
} from '../../workflow/stages';

const STATUS: Readonly<Record<StageStatus, string>> = {
  ACTIVE: 'In progress',
  READY: 'Ready',
  COMPLETE: 'Done',
  BLOCKED: 'Needs attention',
};

interface MobileWorkflowProgressProps {
  state: MobileWorkflowState;
  /** The one whose page shows. */
  currentStage?: WorkflowStageId | null;
  disabled?: boolean;
  /** A stage that can't be opened only says how it stands. */
  canOpen?: (stage: WorkflowStageId) => boolean;
  onStagePress: (stage: WorkflowStageId) => void;
}

/** The way from a plan to its decision: how far it is gone, and what comes next. */
export function MobileWorkflowProgress({
  state,
  currentStage = state.activeStage,
  disabled = false,
  canOpen = () => true,
  onStagePress,
}: MobileWorkflowProgressProps) {
  const { stages, nextStage, blocker } = state;
  const here = currentStage ? `CURRENT · ${STAGE_LABELS[currentStage].toUpperCase()}` : 'CHOOSE A STAGE';
  return (
    <View accessibilityLabel="Six-stage field workflow" style={styles.strip}>
      <Text style={styles.eyebrow}>{`LOAD DEVELOPMENT · ${here}`}</Text>
      <View style={styles.stages}>
        {stages.map((stage) => (
          <Stage
            disabled={disabled}
            isCurrent={stage.id === currentStage}
            isNext={stage.id === nextStage}
            key={stage.id}
            onPress={canOpen(stage.id) ? () => onStagePress(stage.id) : undefined}
            stage={stage}
          />
        ))}
      </View>
      {blocker !== null && (
        <Text aria-live="polite" style={styles.blocker}>
          {blocker}
        </Text>
      )}
    </View>
  );
}

interface StageProps {
  stage: MobileWorkflowStage;
  isCurrent: boolean;
  isNext: boolean;
  disabled: boolean;
  onPress?: () => void;
}

function Stage({ stage, isCurrent, isNext, disabled, onPress }: StageProps) {
  const { order, label, status } = stage;
  const isDone = status === 'COMPLETE';
  const look = [styles.stage, isDone && styles.done, isNext && styles.next, isCurrent && styles.current];
  const text = isCurrent && styles.currentText;
  const lines = (
    <>
      <Text style={[styles.label, text]}>{`${order}. ${label}`}</Text>
      <Text style={[styles.status, isDone && styles.doneText, text]}>{STATUS[status]}</Text>
    </>
  );
  if (!onPress) return <View style={[look, styles.still]}>{lines}</View>;
  return (
    <Pressable
      accessibilityLabel={`${order}. ${label}, ${STATUS[status]}`}
      accessibilityRole="button"
      aria-disabled={disabled}
      aria-selected={isCurrent}
      disabled={disabled}
      onPress={onPress}
      style={look}
    >
      {lines}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  strip: { gap: 6 },
  eyebrow: { ...strong(11, 0.8), color: colors.accent },
  stages: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  stage: {
    backgroundColor: colors.surface,
    borderColor: colors.border,
    borderRadius: 10,
    borderWidth: 1,
    flexBasis: '31%',
    flexGrow: 1,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 8,
    paddingVertical: 5,
  },
  done: { borderColor: colors.readySignal },
  next: { borderColor: colors.accent, borderWidth: 2 },
  current: { backgroundColor: colors.action },
  still: { backgroundColor: colors.surfaceRaised },
  label: { ...strong(12, 0, '800'), color: colors.text },
  status: { ...strong(10, 0, '600'), color: colors.textMuted },
  doneText: { color: colors.successText },
  currentText: { color: colors.primaryText },
  blocker: { ...strong(12, 0, '700'), color: colors.warningText, lineHeight: 17 },
});
