/*
 * Offers the workspace as a portable archive and hosts the way to restore one. Sharing first tries
 * with every file; if retained files stand in the way, the owner is asked whether to go on without
 * them, and a yes starts the same action again with those files left out. The progress and the
 * result of each attempt go through one shared outcome.
 */
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { useOutcome } from '../../../core/use-outcome';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdSection } from '../../../ui/strong/panels';
import { RetainedFilesError } from '../../archive/write-archive';
import type { Places } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import { RestoreArchive } from './RestoreArchive';

const WHAT =
  'Export this rifle/projectile workspace with plans, branches, revisions, repeated runs, dispositions, analyses, evidence, original controlled source bytes, generated artifact bytes and AI audits. Every embedded file has a SHA-256 manifest entry.';

/** The whole workspace as one file, and the way back from it. */
export function ArchiveSection({ place }: { place: Places['plan'] }) {
  const { workspaceArchives } = useBench();
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  const { run, ...outcome } = useOutcome('The archive could not be made.');
  // Off while the bench is locked or an attempt is under way, so a second one cannot be started
  // from the button.
  const isOff = isLocked || outcome.doing !== null;

  // The set holds the record keys to leave out. It is empty when the button starts it and grows
  // with each question that is answered with yes.
  const share = (without: ReadonlySet<string> = new Set()): Promise<void> =>
    run('Share portable archive', async () => {
      try {
        await workspaceArchives.share(place, without);
        return 'Share portable archive completed.';
      } catch (error) {
        // Any other failure is passed on to run; leaving files out would not be an answer to it.
        if (!(error instanceof RetainedFilesError)) throw error;
        const { message, recordKeys } = error;
        const isOne = recordKeys.length === 1;
        const question = {
          title: `Make the archive without ${isOne ? 'this file' : `these ${recordKeys.length} files`}?`,
          message: `${message}\nTheir records stay in the archive, which will say what is missing.`,
          confirm: `GO ON WITHOUT ${isOne ? 'IT' : 'THEM'}`,
        };
        // The keys of earlier rounds are carried along. If a was left out before and b fails now,
        // the next attempt goes without both; with b alone, a would stand in the way again.
        ask(dialogs, question, () => void share(new Set([...without, ...recordKeys])));
        // This attempt ends while the question is still open, so its result says that nothing was
        // made. A yes begins an attempt of its own.
        return 'No archive was made yet.';
      }
    });

  return (
    <LdSection eyebrow="PORTABLE ARCHIVE · ACCOUNT-SCOPED" title="Workspace archive">
      <QuietLine onStrong texts={[WHAT]} />
      <LdButton disabled={isOff} label="SHARE PORTABLE .QUENLOAD.ZIP" onPress={() => void share()} primary />
      <LdOutcome {...outcome} />
      <RestoreArchive profile={place.profile} />
    </LdSection>
  );
}
