/*
 * Offers two buttons for a plan step, one that creates a run with QR targets and one that leads to
 * the offline target page, with notes on why each is open or locked. Both readiness checks start
 * from the same place and step. A non-empty editBlocker locks both buttons and hides both notes.
 */
import { Text, View } from 'react-native';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { Places } from '../../workbench/place';
import { offlineTargetsRoute } from '../../workbench/route/route';
import {
  resolveOfflinePlanTargetsReadiness,
  resolvePlannedTargetsReadiness,
  type TargetReadiness,
} from '../../workflow/readiness';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';

interface StepTargetsProps {
  place: Places['plan'];
  step: DevelopmentStep;
  /** Why what is typed can't be printed yet. */
  editBlocker: string;
  /** What stands above the steps already. */
  said: string;
}

const READY =
  'Ready: one linked planned run and QR target pack will be created for this exact revision and step.';
const OFFLINE =
  'Offline lane available: this prints the committed revision and step only, with manual identification and no run or QR identity.';

/**
 * A lane that isn't ready explains itself with the message of its own check.
 */
const Note = ({ ready, readiness }: { ready: string; readiness: TargetReadiness }) =>
  readiness.ready ? (
    <QuietLine onStrong texts={[ready]} />
  ) : (
    <Text style={common.muted}>{readiness.message}</Text>
  );

/** The two ways in which the targets of a step get onto paper. */
export function StepTargets({ place, step, editBlocker, said }: StepTargetsProps) {
  const { do: bench } = useWorkbench();
  const { planEditors } = useBench();
  const isLocked = useIsLocked();
  // Both checks get the same input, so their codes can be compared when the notes are chosen.
  const at = { ...place, safetyAcknowledgement: place.acknowledgement, stepId: step.id };
  const linked = resolvePlannedTargetsReadiness(at);
  const offline = resolveOfflinePlanTargetsReadiness(at);
  // An empty text has to be ruled out first: each string starts with '', so the linked note would
  // otherwise never show.
  const isSaid = said !== '' && linked.message.startsWith(said);
  // The lock is left out of these two on purpose of the labels: it disables the buttons, but their
  // wording follows readiness and edits alone.
  const isLinkedOpen = !editBlocker && linked.ready;
  const isOfflineOpen = !editBlocker && offline.ready;
  // The offline note is dropped when that lane is blocked by the same code as the linked one, so a
  // shared reason isn't told twice.
  return (
    <>
      {!editBlocker && !isSaid && <Note ready={READY} readiness={linked} />}
      {!editBlocker && (offline.ready || offline.code !== linked.code) && (
        <Note ready={OFFLINE} readiness={offline} />
      )}
      <View style={common.row}>
        <LdButton
          disabled={isLocked || !isLinkedOpen}
          label={isLinkedOpen ? 'CREATE LINKED RUN + QR TARGETS' : 'LINKED QR TARGETS LOCKED'}
          onPress={() => void bench.createTargetsRun(step.id)}
        />
        <LdButton
          disabled={isLocked || !isOfflineOpen}
          label={isOfflineOpen ? 'PRINT OFFLINE PLAN TARGET SET' : 'OFFLINE TARGETS LOCKED'}
          onPress={() => planEditors.leaveFor(offlineTargetsRoute(place.revision, step.id))}
        />
      </View>
    </>
  );
}
