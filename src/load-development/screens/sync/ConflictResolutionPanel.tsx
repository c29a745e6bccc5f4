/*
 * Shows one conflict as a card and, on request, opens the full review in which a copy is chosen.
 * It turns the conflict into differences in words once, counts those that need a choice for its
 * button, and hands the same list to the review. The choice itself travels from the review
 * straight to onResolve; this component only remembers which conflict is being looked at.
 */
import { useMemo, useState } from 'react';
import { Text } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { asCounted } from '../../run-editor/settled-counts';
import type { ConflictingVersions } from '../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import { differencesInWords } from '../../store/sync/conflict-words';
import { useChosenUnits } from '../chosen-units';
import { ConflictReview } from './ConflictReview';
import { conflictName } from './conflict-choice';

interface ConflictResolutionPanelProps {
  conflict: ConflictingVersions;
  records: Pick<LoadDevelopmentSnapshot, 'revisions' | 'evidence' | 'dispositions'>;
  busy?: boolean;
  /** Does what was chosen, and takes the panel away. */
  onResolve: (request: LoadDevelopmentConflictResolutionRequest) => Promise<void>;
  /** Asks the server again, which may have settled it by now. */
  onRetry?: () => void;
}

/** One record that was changed here and elsewhere: its owner says which version stays. */
export function ConflictResolutionPanel({
  conflict,
  records,
  busy = false,
  onResolve,
  onRetry,
}: ConflictResolutionPanelProps) {
  /** The question whose review is open. Another one never takes its place under the finger. */
  const [reviewed, setReviewed] = useState<string | null>(null);
  // Comparing ids instead of keeping a plain flag leaves the review open when the same conflict
  // arrives as a new object, and closes it when a different one takes its place.
  const isOpen = reviewed === conflict.conflictId;
  const units = useChosenUnits();
  // Worked out again when the conflict, the records or the chosen units change, not when the
  // review opens or closes.
  const differences = useMemo(() => {
    const { revisions } = records;
    return differencesInWords(conflict, { revisions, asCounted: (run) => asCounted(run, records) }, units);
  }, [conflict, records, units]);

  // Differences marked as kept survive either choice, so they are left out of the count: a run
  // differing in group size and in its shots reads 1 FIELD.
  const { length: fields } = differences.filter(({ isKept }) => !isKept);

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
        label={`REVIEW DIFFERENCES · ${fields} ${fields === 1 ? 'FIELD' : 'FIELDS'}`}
        onPress={() => setReviewed(conflict.conflictId)}
        primary
      />
      {onRetry && <LdButton disabled={busy} label="CHECK SERVER AGAIN" onPress={onRetry} />}
      {isOpen && (
        <ConflictReview
          busy={busy}
          conflict={conflict}
          differences={differences}
          onClose={() => setReviewed(null)}
          onResolve={onResolve}
        />
      )}
    </LdCard>
  );
}
