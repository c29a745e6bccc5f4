/*
 * Lists the revisions of one plan, newest first, each with its runs, its changes against its
 * parent and its origin. Two revisions must be kept apart throughout: the current one, named by
 * the plan's activeRevisionId, and the one being viewed, which the place carries. Viewing goes
 * through planEditors and changes no record, while restoring asks first and then has the workbench
 * make a new revision. Both are blocked while the plan is locked or has pending edits.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { compareText } from '../../../shared/text-order';
import { localTimeText } from '../../../shared/times';
import { counted } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard, LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isSound } from '../../kinds/record-members';
import { holdsResult } from '../../model/analysis/run-evidence';
import { countedRuns } from '../../model/evidence/taken-back';
import { changeLines, revisionNameAmong } from '../../model/plans/revision-words';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import { Fold } from '../Fold';
import type { PlaceProps } from '../place-props';
import { useIsPlanPending } from './plan-context';

const READ_ONLY =
  'READ ONLY — this historical revision cannot be edited, used to create a run, or silently made current. Return to current or explicitly restore it as a new current revision.';
const CURRENT =
  'The current revision is the only editable base. Every older revision and all evidence linked to it remain unchanged.';

/** Enough of a fingerprint to tell two revisions apart. */
const SHOWN_DIGITS = 16;

/** All that the plan has been. An older revision is read, or becomes a new one. */
export function RevisionHistory({ place: { plan, revision, snapshot } }: PlaceProps<'plan'>) {
  const { do: bench } = useWorkbench();
  const { planEditors } = useBench();
  const { dialogs } = useCore().platform;
  const isPending = useIsPlanPending();
  // Pending edits count like a lock here: looking at or restoring another revision has to wait
  // until they are settled.
  const isOff = useIsLocked() || isPending;
  // The filter returns a new array, so sorting in place leaves the snapshot's own order alone.
  // Equal revision numbers, as branches may have, are settled by the later createdAt coming first.
  const revisions = snapshot.revisions
    .filter(({ planId }) => planId === plan.id)
    .sort((a, b) => b.revisionNumber - a.revisionNumber || compareText(b.createdAt, a.createdAt));
  // May be undefined if the active id isn't among the plan's revisions; every card is then
  // HISTORICAL and offers to be restored.
  const current = revisions.find(({ id }) => id === plan.activeRevisionId);
  const isHistorical = revision.id !== plan.activeRevisionId;
  // A branch without a record in the snapshot is shown by its bare id.
  const branchOf = ({ branchId }: DevelopmentRevision) =>
    snapshot.branches.find(({ id }) => id === branchId)?.label ?? branchId;
  // Three outcomes: a parent in this plan is named, a parent id that isn't found among its
  // revisions is shown as it is, and no parent id means the initial revision.
  const parentOf = ({ parentRevisionId: parentId }: DevelopmentRevision) => {
    const parent = revisions.find(({ id }) => id === parentId);
    return parent ? nameOf(parent).toUpperCase() : (parentId ?? 'INITIAL REVISION');
  };
  // The name depends on the plan's whole list, not on the revision alone, so pass this list and
  // not a part of it.
  const nameOf = (each: DevelopmentRevision) => revisionNameAmong(each, revisions);
  // Compares objects, not ids, so the viewed revision must be the very object that the snapshot
  // holds. A revision can be current and viewed at once, and then carries both words.
  const headOf = (each: DevelopmentRevision) =>
    [
      nameOf(each).toUpperCase(),
      each === current ? 'CURRENT' : 'HISTORICAL',
      ...(each === revision ? ['VIEWING'] : []),
    ].join(' · ');

  // Nothing is restored by the press itself; the call sits in the callback that ask gets with the
  // question. The message tells the owner what the copy leaves alone, so it has to change along
  // with what restoreRevision does.
  function restore(chosen: DevelopmentRevision) {
    const question = {
      title: `Restore ${nameOf(chosen)} as new current?`,
      message: `Revision ${chosen.revisionNumber} stays immutable. TallowVane will copy its plan content into a new revision that descends from the current revision. Existing runs, evidence and history remain unchanged. The published limits stay as this plan last gave them for that powder.`,
      confirm: 'RESTORE AS NEW CURRENT',
    };
    ask(dialogs, question, () => void bench.restoreRevision(chosen));
  }

  return (
    <Fold
      summary={`Branch ${branchOf(revision)} · ${revision.changeReason}`}
      title={`REVISION HISTORY · ${revisions.length}`}
    >
      <LdNotice>{isHistorical ? READ_ONLY : CURRENT}</LdNotice>
      {revisions.map((each) => (
        <LdCard key={each.id}>
          <Text style={common.subheading}>{headOf(each)}</Text>
          <Text style={common.accent}>{heldBy(each, snapshot)}</Text>
          <Text style={common.text}>{each.changeReason}</Text>
          <Changes before={revisions.find(({ id }) => id === each.parentRevisionId)} revision={each} />
          <Text style={common.muted}>
            {`${localTimeText(each.createdAt)} · branch ${branchOf(each)}\nParent: ${parentOf(each)} · Fingerprint: ${each.contentFingerprint.slice(0, SHOWN_DIGITS)}…`}
          </Text>
          <View style={common.row}>
            {each !== revision && (
              <LdButton
                compact
                disabled={isOff}
                label="VIEW READ ONLY"
                onPress={() => planEditors.lookAt(each)}
              />
            )}
            {each !== current && (
              <LdButton
                compact
                disabled={isOff}
                label="RESTORE AS NEW CURRENT"
                onPress={() => restore(each)}
              />
            )}
          </View>
        </LdCard>
      ))}
    </Fold>
  );
}

/** What was shot as this revision planned it. */
function heldBy({ id }: DevelopmentRevision, { runs, dispositions }: LoadDevelopmentSnapshot): string {
  // Runs are narrowed to this revision first and then by countedRuns, which takes the dispositions
  // into account. A run that is left out there adds neither to the runs nor to the points.
  const own = countedRuns(
    runs.filter(({ revisionId }) => revisionId === id),
    dispositions,
  );
  // Counts results that hold something, across all the counted runs, not distinct points of the
  // plan: two runs with 3 and 4 such results give 7, even where both shot the same point.
  const points = own.flatMap(({ results }) => results.filter(holdsResult)).length;
  return own.length > 0 ? `${counted(own.length, 'run')}, ${counted(points, 'point')} shot` : 'No runs';
}

interface ChangesProps {
  revision: DevelopmentRevision;
  /** The one that it was made of. */
  before: DevelopmentRevision | undefined;
}

/**
 * Shows nothing for a revision without a known parent, or where the two don't differ in a way that
 * changeLines words.
 */
function Changes({ revision, before }: ChangesProps) {
  // Both records must pass isSound before they are compared, so an unsound one costs only these
  // lines and its card still appears with its buttons.
  const lines = useMemo(
    () => (before && isSound(before) && isSound(revision) ? changeLines(before, revision, 3) : []),
    [revision, before],
  );
  return lines.length > 0 ? (
    <Text style={common.muted}>{lines.map((line) => `• ${line}`).join('\n')}</Text>
  ) : null;
}
