import type { CalibrationLedger } from '../../calibration/ledger/ledger-types';
import { isContradicted } from '../../calibration/ledger/legacy-evidence';
import { disputedResults, isContradictedResult } from '../../calibration/ledger/shot-results';
import { isDecision, overruledDecisions } from '../../calibration/proposals/overruled-decisions';
import { disputedResultText } from '../../calibration/shots/result-cards';
import { personalItemLabel } from '../../document/items/kinds';
import { openCopies } from '../../document/join/open-copies';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import { overruledText } from '../../records/join/replaced-values';
import { repairWorksheetSettings } from '../../reloading/worksheet/settings';
import { madeAt } from '../../shared/ids';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { dayText } from '../../shared/times';
import { unreadableNote } from './unreadable-note';

/** Whether both phones have taken this step with a candidate or a Range Day. */
function isTakenByBoth(
  { calibrationWorkflowEvents, rangeDays }: CalibrationLedger,
  { type, proposalId, rangeDayId }: Stored,
): boolean {
  const day = rangeDays.find(({ id }) => id === rangeDayId);
  const steps: readonly Stored[] = [...calibrationWorkflowEvents, ...(day?.events ?? [])].map(membersOf);
  return steps.some((step) => step.type === type && step.proposalId === proposalId);
}

/**
 * The steps of calibration that another phone's contradicted, as the shooter knows them. Results, decisions and ends of a Range Day are told by themselves, and
 * nothing is to be told of what both have said.
 */
const contradictedIn = remembered((ledger: CalibrationLedger) => {
  const decided = new Set<unknown>(overruledDecisions(ledger).map(({ proposal }) => proposal.id));
  return ledger.legacyEvidence
    .filter((entry) => isContradicted(entry) && !isContradictedResult(entry))
    .filter(
      ({ snapshot }) =>
        !decided.has(snapshot.proposalId ?? snapshot.id) &&
        !isDecision(snapshot) &&
        snapshot.type !== 'completed' &&
        !isTakenByBoth(ledger, snapshot),
    )
    .map(({ snapshot, capturedAt }) => {
      const { distanceM } = membersOf(snapshot.target);
      const enteredAt = textOf(snapshot.enteredAt) || undefined;
      const day = dayText(madeAt({ id: textOf(snapshot.id), at: capturedAt, enteredAt }));
      return `${distanceM ? `a shot at ${distanceM} m` : 'a calibration step'} (${day})`;
    });
});
const contradictedEventsIn = remembered((sessions: LocalData['chronographSessions']) =>
  sessions
    .filter(({ contradictedEvents }) => listOf(contradictedEvents).length > 0)
    .map((session) => `the use of ${personalItemLabel('chronographSession', session)}`),
);

/** Worksheets with the number that another form of theirs has too. */
const designedTwiceIn = remembered((settings: DocumentSettings) => {
  const { reloadWorksheetTemplates: known } = repairWorksheetSettings(settings);
  return known.filter((form, i) =>
    known.slice(0, i).some(({ id, revision }) => id === form.id && revision === form.revision),
  );
});

/** What two phones entered so that it can't stand as one, and nobody has to settle, each in a sentence. */
export function keptApart(document: LocalData): string[] {
  const sentences: string[] = [];
  for (const { name, revision } of designedTwiceIn(document.settings)) {
    sentences.push(
      `Revision ${revision} of the worksheet “${name}” was designed on two phones, and both forms are kept. The app asks which one it is when you photograph a printed sheet. There is nothing to do.`,
    );
  }
  const contradicted = [
    ...contradictedIn(document.calibration),
    ...contradictedEventsIn(document.chronographSessions),
  ];
  if (contradicted.length > 0) {
    const names = [...new Set(contradicted)].join(', ');
    sentences.push(
      `Two phones recorded ${names} differently. What reached the server first counts; the rest is kept and changes no calculation.`,
    );
  }
  for (const { shot } of disputedResults(document.calibration)) {
    sentences.push(
      `${disputedResultText(shot, document.settings)} The one that reached the server first counts. DOPE in MY WORKSPACE shows both, for you to say which is true.`,
    );
  }
  return sentences;
}

/** The same with the copies that wait for their owner, and what can't be read, for as long as that is so. */
export const keptBeside = (document: LocalData): string[] =>
  [
    ...openCopies(document).map(({ kind, copy: { id } }) =>
      overruledText(document, { kind, id, isCopy: true }),
    ),
    ...keptApart(document),
    unreadableNote(document.unreadable),
  ].filter(Boolean);
