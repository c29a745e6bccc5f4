/*
 * Shows, for reading only, the plan, revision, run and evidence that a server lookup found for a
 * scanned target. The resolution names the records by id and the snapshot holds them; the
 * component joins the two and reads no store itself. Its only state is whether the raw record
 * fields are unfolded.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { FullPage } from '../../../ui/FullPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { quoted } from '../../model/plans/point-words';
import { isDevelopmentPlanHidden } from '../../model/plans/visibility';
import { isOfRun } from '../../model/records/run-scope';
import { numberedPoint } from '../../run-editor/points';
import type { ServerTargetRecord } from '../../workbench/desks/targets/linked-target-lookup';
import { namesOfRun } from '../../workflow/loaded-boxes';

interface ServerTargetRecordViewProps {
  result: ServerTargetRecord;
  onClose: () => void;
}

const READ_ONLY =
  'SERVER COPY · READ ONLY. No local record, pending change or sync cursor was replaced. Original attachment bytes have not been downloaded by this lookup.';
const HIDDEN = 'This plan is hidden from the ordinary list. Its original history remains available.';

/** What a scanned target belongs to, as far as only the server knows it. */
export function ServerTargetRecordView({ result, onClose }: ServerTargetRecordViewProps) {
  const [isWhole, setWhole] = useState(false);
  const { snapshot, resolution } = result;
  const { route, binding } = resolution;
  const { assignment, printInstance } = binding;
  // Plan and revision are found through the route, the run through the assignment printed on the
  // target. The revision is the one the route names, which need not be the current one: in the
  // test the plan has moved on to a lowered revision while the route still names the original.
  const plan = snapshot.plans.find(({ id }) => id === route.planId);
  const revision = snapshot.revisions.find(({ id }) => id === route.revisionId);
  const run = snapshot.runs.find(({ id }) => id === assignment.runId);
  // Everything below needs all three records, so a snapshot that lacks one of them renders
  // nothing.
  if (!plan || !revision || !run) return null;
  // Narrowed to this run, because both the count and the unfolded fields speak of this run's
  // evidence alone.
  const evidence = snapshot.evidence.filter((each) => isOfRun(run, each));
  // When there are no names for the run, an empty map makes each lookup miss, and the target line
  // falls back to the quoted label of the assignment.
  const names = namesOfRun(run, snapshot) ?? new Map();
  // The names are keyed by test point id and can carry a warning, as in "41 gr · ABOVE THE
  // PUBLISHED 40.9 gr". The lines are joined into one selectable text, so they can be copied
  // together.
  const lines = [
    `Original revision ${revision.revisionNumber} · ${revision.createdAt}`,
    `Run: ${run.label}`,
    `Target: ${names.get(assignment.testPointId) ?? quoted(assignment.testPointLabel)}`,
    `Printed: ${printInstance.createdAt}`,
  ];
  // Empty run notes are left out, while an empty point note is replaced by a sentence; that takes
  // || and not ??, since an empty string has to trigger it. Inside the list of points, result
  // means one result of the run and hides the prop of the same name.
  return (
    <FullPage label="Original linked target record" onBack={onClose}>
      <View style={{ gap: 10, padding: 16, paddingBottom: 10 }}>
        <Text accessibilityRole="header" style={common.subheading}>
          Original linked target record
        </Text>
        <LdButton compact label="CLOSE SERVER VIEW" onPress={onClose} />
      </View>
      <ScrollView contentContainerStyle={{ gap: 12, padding: 16, paddingTop: 0 }}>
        <LdNotice>{READ_ONLY}</LdNotice>
        {isDevelopmentPlanHidden(plan) && <LdNotice>{HIDDEN}</LdNotice>}
        <Text style={common.subheading}>{plan.title}</Text>
        <Text selectable style={common.text}>
          {lines.join('\n')}
        </Text>
        {run.notes !== '' && <Text style={common.text}>{run.notes}</Text>}
        <LdCard>
          <Text style={common.subheading}>Recorded point notes</Text>
          {run.results.map((result) => (
            <Text key={result.id} style={common.text}>
              {`${numberedPoint(result, names)}: ${result.notes || 'No point notes recorded.'}`}
            </Text>
          ))}
        </LdCard>
        <Text style={common.muted}>
          {`${evidence.length} retained evidence record(s) belong to this exact run and revision. Normal workspace sync is still required before editing these server-only records.`}
        </Text>
        <LdButton
          compact
          label={isWhole ? 'HIDE SAVED RECORD FIELDS' : 'SHOW SAVED RECORD FIELDS'}
          onPress={() => setWhole(!isWhole)}
        />
        {isWhole && (
          <Text selectable style={common.muted}>
            {JSON.stringify({ plan, revision, run, evidence }, null, 2)}
          </Text>
        )}
      </ScrollView>
    </FullPage>
  );
}
