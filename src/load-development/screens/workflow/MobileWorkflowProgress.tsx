/*
 * Draws the stages of a plan as wrapping buttons: the one in view is filled, the next one has a
 * thicker border, and a blocker is spelled out below them. The state comes ready-made from the
 * caller, and nothing is stored here. The window's width decides whether a line of text stands
 * above the buttons. A press only reports the stage's id; what opens is up to the caller.
 */
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Pressable } from '../../../ui/Pressable';
import { LARGEST_SCALE, strong } from '../../../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../../../ui/theme';
import {
  type MobileWorkflowStage,
  type MobileWorkflowState,
  STAGE_LABELS,
  type StageStatus,
  type WorkflowStageId,
} from '../../workflow/stages';

/**
 * A skipped stage doesn't get its words from here, since `Stage` looks at `isSkipped` first.
 */
const STATUS: Readonly<Record<StageStatus, string>> = {
  ACTIVE: 'In progress',
  READY: 'Ready',
  COMPLETE: 'Done',
  BLOCKED: 'Needs attention',
};

/** What is said of a stage that the work went on without. */
const skipped = (id: WorkflowStageId): string => (id === 'AMMUNITION' ? 'Not counted' : 'Not needed');

/** A narrower phone is a low one, too: there the filled stage alone says where the owner is. */
const ROOMY = 400;

interface MobileWorkflowProgressProps {
  state: MobileWorkflowState;
  /** The one whose page shows. */
  currentStage?: WorkflowStageId | null;
  disabled?: boolean;
  /**
   * Called for whichever stage is pressed, the current or a blocked one included: `disabled` alone
   * holds a press back, and it does so for the whole strip.
   */
  onStagePress: (stage: WorkflowStageId) => void;
}

/** The way from a plan to its decision: how far it is gone, and what comes next. */
export function MobileWorkflowProgress({
  state,
  currentStage = state.activeStage,
  disabled = false,
  onStagePress,
}: MobileWorkflowProgressProps) {
  const { stages, nextStage, blocker } = state;
  // At a width of 400 the line above the buttons shows, at 399 it doesn't. The hook renders again
  // when the window changes, so turning the phone can bring the line back.
  const isRoomy = useWindowDimensions().width >= ROOMY;
  // The active stage steps in only when `currentStage` is left out. A null that is passed stays
  // null: then no button is filled, and this line asks for a choice.
  const here = currentStage ? `CURRENT · ${STAGE_LABELS[currentStage].toUpperCase()}` : 'CHOOSE A STAGE';
  return (
    <View accessibilityLabel="Six-stage field workflow" style={styles.strip}>
      {isRoomy && <Text style={styles.eyebrow}>{`LOAD DEVELOPMENT · ${here}`}</Text>}
      <View style={styles.stages}>
        {stages.map((stage) => (
          <Stage
            disabled={disabled}
            isCurrent={stage.id === currentStage}
            isNext={stage.id === nextStage}
            key={stage.id}
            onPress={() => onStagePress(stage.id)}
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
  onPress: () => void;
}

function Stage({ stage, isCurrent, isNext, disabled, onPress }: StageProps) {
  const { id, order, label, status, isSkipped } = stage;
  // Being skipped outranks the status in words but not in looks. A skipped AMMUNITION stage that
  // is COMPLETE reads “Not counted”, yet has the border of a finished one, as `isDone` asks for
  // the status alone.
  const told = isSkipped ? skipped(id) : STATUS[status];
  const isDone = status === 'COMPLETE';
  // Comes last in the text styles, so its colour wins over that of a finished stage. The button's
  // own list works the same way: a stage that is done, next and current takes the border from
  // `next` and the fill from `current`.
  const text = isCurrent && styles.currentText;
  return (
    <Pressable
      accessibilityLabel={`${order}. ${label}, ${told}`}
      accessibilityRole="button"
      aria-disabled={disabled}
      aria-selected={isCurrent}
      disabled={disabled}
      onPress={onPress}
      style={[styles.stage, isDone && styles.done, isNext && styles.next, isCurrent && styles.current]}
    >
      <Text maxFontSizeMultiplier={LARGEST_SCALE} style={[styles.label, text]}>{`${order}. ${label}`}</Text>
      <Text maxFontSizeMultiplier={LARGEST_SCALE} style={[styles.status, isDone && styles.doneText, text]}>
        {told}
      </Text>
    </Pressable>
  );
}

/**
 * Three buttons go in a row: 3 × 31% is 93%, which leaves 7% for the two gaps, while a fourth
 * would need 124%. `flexGrow` then shares out what is left, so six stages make two full rows.
 */
const styles = StyleSheet.create({
  strip: { gap: 6 },
  eyebrow: { ...strong(11, 0.8), color: colors.accent },
  stages: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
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
  label: { ...strong(12, 0, '800'), color: colors.text },
  status: { ...strong(11, 0, '600'), color: colors.textMuted },
  doneText: { color: colors.successText },
  currentText: { color: colors.primaryText },
  blocker: { ...strong(12, 0, '700'), color: colors.warningText, lineHeight: 17 },
});
