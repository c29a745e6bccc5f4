import { createStore } from 'zustand/vanilla';
import type { DevelopmentSession } from '../../../../account/development-session/development-session';
import { errorText } from '../../../../shared/error-text';
import type { Timers } from '../../../../shared/timers';
import { validateCanonicalDevelopmentAiAuditProjection } from '../../../audit/evidence-check';
import {
  CANONICAL_AI_AUDIT_PREREQUISITE,
  canonicalDevelopmentAiAuditJobAdapter,
  type DevelopmentAiAuditJobInput,
  type UnfinishedAudits,
} from '../../../audit/request';
import type { DevelopmentAiAuditSuggestion } from '../../../model/records/outcome-types';
import { isAnalysisStale, type Places, placeAt, requirePlace } from '../../place';
import { developmentAiSuggestionDraftRoute, type LoadDevelopmentRoute } from '../../route/route';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
import type { SyncDesk } from './sync-desk';

const STALE =
  'Regenerate deterministic analysis after the latest evidence or disposition change before requesting AI.';
const NOT_ACKNOWLEDGED =
  'Normalized AI preflight requires the frozen branch and current retained safety acknowledgement.';

interface AiAuditsState {
  /** The analysis that was asked about last. */
  analysisId: string | null;
  /** What is being done for it; null once that has ended. */
  doing: string | null;
  /** Why nothing came of it. */
  failure: string;
  /** What the owner wants to look at in a plan. */
  suggested: { planId: string; suggestion: DevelopmentAiAuditSuggestion } | null;
}

interface AiAuditPorts {
  workbench: Workbench;
  sync: Pick<SyncDesk, 'passNow'>;
  connection: Pick<DevelopmentSession, 'getState'>;
  timers: Timers;
}

/** Has the server look at an analysis, and keeps what it says. The owner may go elsewhere meanwhile. */
export function createAiAudits({ workbench, sync, connection, timers }: AiAuditPorts) {
  const { setState, ...store } = createStore<AiAuditsState>(() => ({
    analysisId: null,
    doing: null,
    failure: '',
    suggested: null,
  }));
  const unfinished: UnfinishedAudits = new Map();
  let isOwnerHere = true;

  /** Fails with a sentence when nothing can be asked about the analysis at this place. */
  function questionAt(route: LoadDevelopmentRoute): DevelopmentAiAuditJobInput {
    const place = requirePlace('analysis', placeAt(route, workbench.getState().snapshot));
    const { profile, revision, analysis, acknowledgement, snapshot } = place;
    const { loadDevelopmentRequest: api } = connection.getState();
    if (isAnalysisStale(place)) throw new Error(STALE);
    if (!api || !profile.canonicalScope) throw new Error(CANONICAL_AI_AUDIT_PREREQUISITE);
    if (!acknowledgement) throw new Error(NOT_ACKNOWLEDGED);
    const runs = snapshot.runs.filter(({ id }) => analysis.selectedRunIds.includes(id));
    const accountId = workbench.ownerUserId;
    return { accountId, profile, revision, analysis, runs, api, timers, unfinished };
  }

  async function ask(route: LoadDevelopmentRoute): Promise<void> {
    questionAt(route);
    // The server looks at its own copy of the analysis.
    await sync.passNow();
    const question = questionAt(route);
    setState({ doing: 'Waiting for the server’s report' });
    const projection = await canonicalDevelopmentAiAuditJobAdapter(question);
    const audit = validateCanonicalDevelopmentAiAuditProjection(projection, question);
    if (!isOwnerHere) return;
    const { id } = question.analysis;
    // Until it is saved, the next try asks for the same one.
    unfinished.set(id, audit.id);
    await requireDone(workbench, workbench.do.keepAiAudit(audit));
    unfinished.delete(id);
  }

  return {
    ...store,

    async generate({ analysis, route }: Places['analysis']): Promise<void> {
      if (store.getState().doing !== null) return;
      setState({ analysisId: analysis.id, doing: 'Synchronising the analysis', failure: '' });
      try {
        await ask(route);
        setState({ doing: null });
      } catch (error) {
        setState({ doing: null, failure: `No report was kept. ${errorText(error, '')}`.trim() });
      }
    },

    /** Leads to where the owner can follow a suggestion by hand. */
    openSuggestion(suggestion: DevelopmentAiAuditSuggestion, place: Places['analysis']): void {
      const { profile, plan, revision, analysis, snapshot } = place;
      const { runs } = snapshot;
      setState({ suggested: { planId: plan.id, suggestion } });
      workbench.goTo(
        developmentAiSuggestionDraftRoute({
          suggestion,
          profileId: profile.id,
          plan,
          revision,
          analysis,
          runs,
        }),
      );
    },

    /** The owner has gone: what the server still answers is kept by nobody. */
    close(): void {
      isOwnerHere = false;
    },
  };
}
