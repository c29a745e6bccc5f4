/*
 * Gathers what the audit view needs from the open place and from the stores around it. The bench's
 * audit store tells what is being done and what failed, while the two session stores tell whether
 * a request could go out. Staleness, connection and the profile's reconciliation are boiled down
 * to one reason, and the view may ask for an audit only while there is none.
 */
import { useStore } from 'zustand';
import {
  aiAuditUnavailableReason,
  createDevelopmentSession,
} from '../../../account/development-session/development-session';
import { useCore, useSubject } from '../../../core/core-context';
import { isAnalysisStale } from '../../workbench/place';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';
import type { PlaceProps } from '../place-props';
import { LoadDevelopmentAiAuditView } from './LoadDevelopmentAiAuditView';

const STALE =
  'Results or dispositions changed after this analysis. Regenerate deterministic analysis before requesting AI.';
const NOT_MET = 'Canonical Workspace reconciliation must complete before requesting AI.';

/** What the server says of the analysis that lies open. */
export function AiAuditPage({ place }: PlaceProps<'analysis'>) {
  const { goTo } = useWorkbench();
  const { aiAudits, sync } = useBench();
  const isLocked = useIsLocked();
  const online = useStore(useCore().session, ({ transportOnline }) => transportOnline);
  const connection = useStore(useSubject(createDevelopmentSession));
  // One failure is kept together with the id of its analysis. The comparison further down blanks
  // it when another analysis lies open, so a failure for A is not read as one for B.
  const { analysisId, doing, failure } = useStore(aiAudits);
  const { profile, analysis, snapshot, route } = place;
  const workspaceProblem = useStore(sync, ({ workspaceProblems }) => workspaceProblems[profile.id]);
  const analysisStale = isAnalysisStale(place);

  // The first obstacle wins, so a stale analysis hides a missing connection. The `||` lets an
  // empty workspace problem fall through to `NOT_MET`: without a canonical scope there is some
  // text in any case.
  function unavailableReason(): string | undefined {
    if (analysisStale) return STALE;
    const reason = aiAuditUnavailableReason(connection, online);
    return reason ?? (profile.canonicalScope ? undefined : workspaceProblem || NOT_MET);
  }

  const reason = unavailableReason();
  return (
    <LoadDevelopmentAiAuditView
      analysis={analysis}
      analysisStale={analysisStale}
      audits={snapshot.audits}
      available={reason === undefined}
      disabled={isLocked}
      doing={doing}
      failure={analysisId === analysis.id ? failure : ''}
      onBack={() => goTo({ ...route, view: 'analysis' })}
      onGenerate={() => void aiAudits.generate(place)}
      onUseSuggestion={(suggestion) => aiAudits.openSuggestion(suggestion, place)}
      online={online}
      unavailableReason={reason}
    />
  );
}
