/*
 * Holds the plan form back until its draft has been restored. The state in planEditors decides
 * between three views: a problem shows the recovery notice with its retry button, an editor that
 * is absent or belongs to another plan shows the spinner, and a matching editor opens the form.
 */
import { useEffect } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { textStyles } from '../../../ui/styles/text';
import { outdoorColors } from '../../../ui/theme';
import { useBench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { PlanForm } from './PlanForm';

/** The plan that lies open, once it is as it was left. */
export function PlanPage({ place }: PlaceProps<'plan'>) {
  const { planEditors } = useBench();
  const { editor, problem } = useStore(planEditors);
  // Whatever follow() returns goes to React as this effect's cleanup, so the bare arrow has to
  // stay.
  useEffect(() => planEditors.follow(), [planEditors]);
  if (problem) return <DraftUnreadable problem={problem} />;
  // Without an editor the left side is undefined, which differs from the plan's id too, so both
  // cases wait here.
  if (editor?.revision.planId !== place.plan.id) {
    return (
      <View style={{ alignItems: 'center', gap: 12, paddingVertical: 40 }}>
        <ActivityIndicator color={outdoorColors.text} />
        <Text style={textStyles.cardBody}>Restoring the latest offline plan draft…</Text>
      </View>
    );
  }
  // The key remounts the form when another plan's editor arrives, so no local state crosses over.
  return <PlanForm editor={editor} key={editor.plan.id} place={place} />;
}

function DraftUnreadable({ problem }: { problem: string }) {
  const { planEditors } = useBench();
  return (
    <LdSection eyebrow="LOCAL DRAFT RECOVERY BLOCKED" title="Plan editor stayed closed">
      <LdNotice warning>{problem}</LdNotice>
      <Text style={common.text}>
        The immutable revision is intact. TallowVane will not overwrite or merge unreadable draft bytes.
      </Text>
      <LdButton label="RETRY DRAFT RESTORE" onPress={planEditors.retry} primary />
    </LdSection>
  );
}
