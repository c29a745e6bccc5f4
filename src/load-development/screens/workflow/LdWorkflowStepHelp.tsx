/*
 * Shows help for one stage of the workflow inside a panel that folds. The guidance is looked up
 * afresh from the stage on each render, and a fixed list of headings decides which parts of it
 * appear and in what order. No state is kept here: the disclosure itself knows whether it is open,
 * so another stage changes the words and not the fold.
 */
import { StyleSheet, Text, View } from 'react-native';
import { spaced } from '../../../shared/words';
import { LdDisclosure } from '../../../ui/strong/LdDisclosure';
import { body, strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';
import { type StageGuidance, workflowStageGuidance } from '../../workflow/stage-guidance';
import type { WorkflowStageId } from '../../workflow/stages';

/**
 * Ties a printed heading to a field of the guidance; `keyof` makes a field that was renamed there
 * fail to compile here. The heading serves as the React key too, so two rows can't share one.
 */
const HEADS: readonly [label: string, text: keyof StageGuidance][] = [
  ['RECORDS', 'what'],
  ['YOU PROVIDE', 'input'],
  ['DONE WHEN', 'completion'],
  ['NEXT', 'next'],
];

/** What happens at a stage of the work. It stays open while the owner goes from one to the next. */
export function LdWorkflowStepHelp({ stage }: { stage: WorkflowStageId }) {
  const guidance = workflowStageGuidance(stage);
  return (
    <View style={styles.box}>
      <LdDisclosure
        spoken={() => `${spaced(stage)} step help`}
        text={(expanded) => (expanded ? 'HIDE STEP HELP' : 'WHAT HAPPENS IN THIS STEP?')}
      >
        {HEADS.map(([label, text]) => (
          <View key={label} style={styles.pair}>
            <Text style={styles.label}>{label}</Text>
            <Text style={styles.text}>{guidance[text]}</Text>
          </View>
        ))}
      </LdDisclosure>
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderRadius: 10,
    borderWidth: 1,
    paddingHorizontal: 12,
  },
  pair: { gap: 2, paddingBottom: 8 },
  label: { ...strong(11, 0.8), color: colors.accentOnStrong },
  text: { ...body(12, 17), color: colors.textOnStrong },
});
