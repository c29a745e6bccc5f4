import { createStore } from 'zustand/vanilla';
import type { Environment } from '../ballistics/environment/environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  type TracedEnvironment,
} from '../ballistics/environment/provenance';
import type { EnvironmentSuggestion } from '../ballistics/environment/suggestion';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import { buildSolutionAnnouncement } from './announcement';
import { calculateSolution } from './calculate';
import { createSpeaker } from './speech-playback';

const ALL_CLOSED = { conditions: false, details: false };
type Openable = keyof typeof ALL_CLOSED;

/** What the solution tab does, and what it remembers while another tab is shown. */
export function createSolution({ documents, session, platform }: Core) {
  const { dialogs, speech, timers } = platform;
  const { report } = session;
  const speaker = createSpeaker({
    speech,
    timers,
    language: () => documents.latest().settings.language,
    report,
  });
  /** What was opened while the solution of that time stood there: a new one closes everything. */
  const opened = createStore<typeof ALL_CLOSED & { solutionAt?: string }>(() => ALL_CLOSED);
  const unreadable = new Map<string, string>();

  function openedNow({ lastSolution }: LocalData) {
    const state = opened.getState();
    return state.solutionAt === lastSolution?.calculatedAt ? state : ALL_CLOSED;
  }

  function changeConditions(change: (current: TracedEnvironment) => TracedEnvironment): void {
    documents.update((current) => {
      const { environment, environmentProvenance: provenance } = current;
      const changed = change({ environment, provenance });
      return { ...current, environment: changed.environment, environmentProvenance: changed.provenance };
    }, false);
  }

  return {
    speaker,
    speechStatus: speaker.status,
    opened,
    openedNow,
    /** What stands in the condition fields but is no number. */
    unreadable,

    toggle(part: Openable): void {
      const document = documents.latest();
      const now = openedNow(document);
      opened.setState({ ...now, [part]: !now[part], solutionAt: document.lastSolution?.calculatedAt });
    },

    calculate: () =>
      calculateSolution({ documents, dialogs, report, speakText: speaker.speakText }, { unreadable }),

    announce: (solution: BallisticSolution) =>
      speaker.speakText(buildSolutionAnnouncement(solution, documents.latest().settings.language)),

    editConditions: (patch: Partial<Environment>) =>
      changeConditions(({ environment, provenance }) =>
        applyManualEnvironmentEdit(environment, provenance, patch),
      ),

    applySuggestion(suggestion: EnvironmentSuggestion, options: { overwriteManual: boolean }): void {
      changeConditions(({ environment, provenance }) =>
        applyEnvironmentSuggestionPreservingManual(environment, provenance, suggestion, options),
      );
      report(
        options.overwriteManual
          ? 'The latest internet suggestion replaced the protected manual weather fields by explicit request.'
          : 'Current conditions applied. Existing manual field overrides were preserved.',
      );
    },

    selectRifle: (activeRifleId: string, markPending = true) =>
      documents.update((current) => ({ ...current, activeRifleId, activeLoadId: '' }), markPending),

    selectLoad: (activeLoadId: string) => documents.update((current) => ({ ...current, activeLoadId })),
  };
}

export type Solution = ReturnType<typeof createSolution>;
