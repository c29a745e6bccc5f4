import { useMemo } from 'react';
import { Text } from 'react-native';
import { useDocument, useShown, useSubject } from '../../core/core-context';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { FormButton } from '../../ui/form/FormButton';
import { textStyles } from '../../ui/styles/text';
import { asSession, createChronograph } from '../chronograph';
import type { ChronographImportDraft } from '../import/import-file';
import { createWaitingRuns, type WaitingRun } from '../session/waiting-runs';

/** The way from a saved session to the run that its rounds were loaded for. */
export function RunsOfRounds({ sessionId }: { sessionId: string }) {
  const session = useDocument(({ chronographSessions }) =>
    chronographSessions.find(({ id }) => id === sessionId),
  );
  return <RunButtons onChoose={(run) => run.open(sessionId)} runs={useRunsFor(session)} />;
}

/** The same way from an import, which is saved with that. A load that is only being developed is none that it can be saved to. */
export function RunsOfImport({ draft, canSave }: { draft: ChronographImportDraft; canSave: boolean }) {
  const { shareImportOut } = useSubject(createChronograph);
  const runs = useRunsFor(useMemo(() => asSession(draft), [draft]));
  if (runs.length === 0) return null;
  return (
    <>
      <Text style={textStyles.cardBody}>
        Were these rounds loaded for LOAD DEVELOPMENT? There, each gets to its own charge.{' '}
        {draft.targetLoadId === null
          ? 'First choose above which rifle and load the file is saved with: that load stays as it is.'
          : 'The load that is chosen above stays as it is.'}
      </Text>
      <RunButtons as={FormButton} disabled={!canSave} onChoose={shareImportOut} runs={runs} />
    </>
  );
}

function useRunsFor(session: ChronographSession | undefined): readonly WaitingRun[] {
  const runsFor = useShown(useSubject(createWaitingRuns), (state) => state.runsFor);
  return useMemo(() => (session ? runsFor(session) : []), [session, runsFor]);
}

interface RunButtonsProps {
  /** Those of an import take what stands in its fields along. */
  as?: typeof Button;
  runs: readonly WaitingRun[];
  disabled?: boolean;
  onChoose: (run: WaitingRun) => void;
}

const RunButtons = ({ runs, disabled, onChoose, as: Each = Button }: RunButtonsProps) => (
  <FewAtFirst few={2} items={runs}>
    {(run) => (
      <Each
        disabled={disabled}
        key={run.id}
        label={`SHARE THE ROUNDS OUT IN ${run.name.toUpperCase()}`}
        onPress={() => onChoose(run)}
        variant="secondary"
      />
    )}
  </FewAtFirst>
);
