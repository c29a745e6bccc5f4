import { useStore } from 'zustand';
import {
  createDevelopmentSession,
  ESTABLISHING,
} from '../../../account/development-session/development-session';
import { SESSION_OVER } from '../../../account/record-sync/envelope';
import { useCore, useSubject } from '../../../core/core-context';
import { QuietLine } from '../../../ui/QuietLine';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { useBench, useWorkbenchState } from '../bench-context';
import { RetrySync } from './RetrySync';

const FEW = 4;

/** What can't go to the server or come from it, for a place where nobody is in the middle of something. */
export function OutOfStep() {
  const { sync } = useBench();
  const { workspaceProblems, notices, elsewhere } = useStore(sync);
  const profiles = useWorkbenchState(({ snapshot }) => snapshot.profiles);
  const waiting = profiles.flatMap(({ id, name }) =>
    workspaceProblems[id] ? `${name}: ${workspaceProblems[id]}` : [],
  );
  const reasons = [...new Set([...useServiceProblem(), ...waiting, ...notices])];
  const others = `And ${reasons.length - FEW} more.`;
  return (
    <>
      {reasons.length > 0 && (
        <LdSection eyebrow="PHONE AND SERVER" title="Not in step yet">
          {reasons.slice(0, FEW).map((reason) => (
            <LdNotice key={reason}>{reason}</LdNotice>
          ))}
          {reasons.length > FEW && <LdNotice>{others}</LdNotice>}
          {!reasons.includes(SESSION_OVER) && <RetrySync />}
        </LdSection>
      )}
      {elsewhere.length > 0 && <QuietLine texts={elsewhere} />}
    </>
  );
}

/** Why the service can't be asked although the server answers; nothing while there is a way, or one is being opened. */
function useServiceProblem(): string[] {
  const isOnline = useStore(useCore().session, ({ transportOnline }) => transportOnline);
  const reason = useStore(
    useSubject(createDevelopmentSession),
    ({ connectedDevelopmentReason }) => connectedDevelopmentReason,
  );
  return isOnline && reason && reason !== ESTABLISHING ? [reason] : [];
}
