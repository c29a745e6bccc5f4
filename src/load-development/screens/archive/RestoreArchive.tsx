/*
 * Restores a workspace archive in two steps that must come in this order. Validating reads a
 * chosen archive and works out a plan without writing; a plan that is ready is kept in state and
 * shown in a card with its counts and reasons. Confirming hands that same archive and plan to the
 * restore, and cancelling drops them. Both steps report through one outcome, which also switches
 * the buttons off while one of them runs.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdCard, LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { OutdatedReviewError, type ReviewedRestore } from '../../workbench/desks/files/workspace-archives';
import { workspaceRoute } from '../../workbench/route/route';
import { useBench, useIsLocked } from '../bench-context';

const reviewNote = ({ insertedRecordCount, duplicateRecordCount, binaryWrites }: ReviewedRestore['plan']) =>
  `Restore is still a dry run. Confirm only after checking the exact scope and counts: ${insertedRecordCount} new records, ${duplicateRecordCount} exact duplicates, and ${binaryWrites.length} retained files. The database write is atomic; conflicting records are never overwritten.`;

/** Brings an archive in, in two steps: what it would do, and the owner's word for it. */
export function RestoreArchive({ profile }: { profile: RifleProjectileProfile | null }) {
  const { workbench, workspaceArchives } = useBench();
  const isLocked = useIsLocked();
  const { run, ...outcome } = useOutcome('The archive could not be read.');
  // Holds a review whose plan is ready, or null. The card with the confirm button hangs on it, so
  // clearing it takes away the means to restore.
  const [reviewed, setReviewed] = useState<ReviewedRestore | null>(null);
  const isOff = isLocked || outcome.doing !== null;

  const review = () =>
    run('Validate archive restore', async () => {
      const found = await workspaceArchives.review(profile);
      // Returning here leaves an earlier review as it was, so its card can still be confirmed.
      if (!found) return 'No archive was chosen.';
      const { status, putAside = [], duplicateRecordCount, insertedRecordCount, binaryWrites } = found.plan;
      // A plan that is not ready also clears the review before it; otherwise the card would offer
      // an archive other than the one just read.
      setReviewed(status === 'ready' ? found : null);
      if (status === 'ready') {
        return `Archive validated without writing: ${insertedRecordCount} records and ${binaryWrites.length} retained files await explicit confirmation.`;
      }
      const present = `Archive is already present: ${duplicateRecordCount} exact records matched.`;
      // What was put aside follows the first sentence, because no card is shown in this case that
      // could list the reasons.
      return [present, ...putAside].join(' ');
    });

  // Takes the review as an argument, so what gets written is what the card showed when the owner
  // confirmed it.
  const restore = ({ archive, plan }: ReviewedRestore) =>
    run('Restore portable archive', async () => {
      await workspaceArchives.restore({ archive, plan }).catch((error) => {
        // An outdated review has to be made anew, so its card goes. After other failures it stays,
        // and the owner can confirm again without choosing the file once more.
        if (error instanceof OutdatedReviewError) setReviewed(null);
        // Thrown on so that run learns of the failure and the lines for a completed restore are
        // not reached.
        throw error;
      });
      // Done once the write has succeeded, so the same plan cannot be confirmed a second time.
      setReviewed(null);
      // Whoever brings it into an empty phone wants to see it.
      if (!profile) workbench.goTo(workspaceRoute(archive.manifest.rifleProjectileProfileId));
      // The counts come from the reviewed plan, not from an answer of the restore.
      return `Atomic restore completed: ${plan.insertedRecordCount} records and ${plan.binaryWrites.length} retained files restored.`;
    });

  return (
    <>
      <LdButton disabled={isOff} label="VALIDATE / DRY-RUN RESTORE" onPress={() => void review()} />
      {reviewed && (
        <LdCard>
          {!profile && <Text style={common.subheading}>{reviewed.archive.snapshot.profiles[0]!.name}</Text>}
          {reviewed.plan.putAside?.map((reason) => (
            <LdNotice key={reason} warning>
              {reason}
            </LdNotice>
          ))}
          <LdNotice warning>{reviewNote(reviewed.plan)}</LdNotice>
          <View style={common.row}>
            <LdButton
              disabled={isOff}
              label="CONFIRM ATOMIC RESTORE"
              onPress={() => void restore(reviewed)}
              primary
            />
            <LdButton disabled={isOff} label="CANCEL RESTORE" onPress={() => setReviewed(null)} />
          </View>
        </LdCard>
      )}
      <LdOutcome {...outcome} />
    </>
  );
}
