import { useMemo, useState } from 'react';
import { Text } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import { differencesInWords } from '../../store/sync/conflict-words';
import { ConflictReview } from './ConflictReview';
import { conflictName, createLoadDevelopmentConflictResolutionRequest } from './conflict-choice';

interface ConflictResolutionPanelProps {
  conflict: ConflictingVersions;
  /** Those of the plan that it may be about are told by name. */
  revisions?: readonly DevelopmentRevision[];
  busy?: boolean;
  /** Does what was chosen, and takes the panel away. */
  onResolve: (request: LoadDevelopmentConflictResolutionRequest) => Promise<void>;
  /** Asks the server again, which may have settled it by now. */
  onRetry?: () => void;
}

/** One record that was changed here and elsewhere: its owner says which version stays. */
export function ConflictResolutionPanel({
  conflict,
  revisions,
  busy = false,
  onResolve,
  onRetry,
}: ConflictResolutionPanelProps) {
  const [isOpen, setOpen] = useState(false);
  const differences = useMemo(() => differencesInWords(conflict, revisions), [conflict, revisions]);
  const saving = useOutcome('The choice could not be confirmed. Your conflict remains available for review.');
  const isSaving = saving.doing !== null;

  const choose = (choice: LoadDevelopmentConflictResolutionRequest['choice']) =>
    saving.run('Saving your choice', async () => {
      await onResolve(createLoadDevelopmentConflictResolutionRequest(conflict, choice));
      return '';
    });

  return (
    <LdCard>
      <Text style={common.accent}>SYNC CONFLICT · YOUR DATA IS RETAINED</Text>
      <Text style={common.subheading}>{conflictName(conflict)}</Text>
      <Text style={common.text}>
        The phone and server copies differ. Review the differences before choosing which copy to keep.
      </Text>
      <Text style={common.warning}>
        Until you choose, no other load-development record is sent to the server or received from it.
      </Text>
      <LdButton
        expanded={isOpen}
        label={`REVIEW DIFFERENCES · ${differences.length} ${differences.length === 1 ? 'FIELD' : 'FIELDS'}`}
        onPress={() => setOpen(true)}
        primary
      />
      {onRetry && <LdButton disabled={busy || isSaving} label="CHECK SERVER AGAIN" onPress={onRetry} />}
      {isOpen && (
        <ConflictReview
          conflict={conflict}
          differences={differences}
          failure={saving.text}
          isOff={busy || isSaving}
          isSaving={isSaving}
          onChoose={(choice) => void choose(choice)}
          onClose={() => isSaving || setOpen(false)}
        />
      )}
    </LdCard>
  );
}
