import { createStore } from 'zustand/vanilla';
import type { Environment } from '../ballistics/environment/environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  type TracedEnvironment,
} from '../ballistics/environment/provenance';
import type { EnvironmentSuggestion } from '../ballistics/environment/suggestion';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { createResultRequests } from '../calibration/shots/result-requests';
import { isConfirmed, type Question } from '../core/asking';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import type { LocalData } from '../document/local-data';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { createTargets, newSheet } from '../targets/targets';
import { buildSolutionAnnouncement } from './announcement';
import { calculateSolution } from './calculate';
import { checkCalibration } from './calibration-cautions';
import { conditionsQuestion } from './condition-doubts';
import { type DialTexts, recommendedDial, recordUsedSolution } from './record-used-solution';
import { likelySheet } from './sheet-being-shot';
import { createSpeaker } from './speech-playback';
import { createUnreadableConditions } from './unreadable-conditions';

type Openable = 'conditions' | 'details';

/** What was opened and typed on the card of one solution. */
interface CardState extends Readonly<Record<Openable, boolean>> {
  /** Null until the shooter corrects what the solution says. */
  dial: DialTexts | null;
  /** The shooter said which sheet hangs on the frame. */
  isSheetNamed: boolean;
  solutionAt?: string;
}

const AS_CALCULATED: CardState = { conditions: false, details: false, dial: null, isSheetNamed: false };

/** What the solution tab does, and what it remembers while another tab is shown. */
export function createSolution({ documents, session, platform, navigation, subject }: Core) {
  const { speech, timers } = platform;
  const dialogs = dialogsInChosenUnits({ documents, platform });
  const { report } = session;
  const { inUse } = subject(createTargets);
  const { enterResult } = subject(createResultRequests);
  const speaker = createSpeaker({
    speech,
    timers,
    language: () => documents.latest().settings.language,
    report,
  });
  /** It belongs to the solution that stood there: a new one begins anew. */
  const card = createStore<CardState>(() => AS_CALCULATED);
  const unreadable = subject(createUnreadableConditions);
  /** What was asked about the conditions that the shooter said are right. */
  let confirmedDoubts = '';

  function cardNow({ lastSolution }: LocalData): CardState {
    const state = card.getState();
    return state.solutionAt === lastSolution?.calculatedAt ? state : AS_CALCULATED;
  }

  function changeCard(change: (now: CardState) => Partial<CardState>): void {
    const document = documents.latest();
    const now = cardNow(document);
    card.setState({ ...now, ...change(now), solutionAt: document.lastSolution?.calculatedAt });
  }

  function dialNow(): DialTexts {
    const document = documents.latest();
    return cardNow(document).dial ?? recommendedDial(document.lastSolution);
  }

  /** Null where none that was printed hangs at the solution's distance. */
  function sheetNow(document: LocalData): PrintableTarget | null {
    const sheet = inUse.getState();
    const { lastSolution } = document;
    const isKnown = cardNow(document).isSheetNamed || !lastSolution;
    return isKnown ? sheet : likelySheet(document, lastSolution.distanceM, sheet);
  }

  function openDoubts(): Question | null {
    if (unreadable.faults().length > 0) return null;
    const { environment, settings } = documents.latest();
    const question = conditionsQuestion(environment, settings);
    return question?.message === confirmedDoubts ? null : question;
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
    card,
    cardNow,
    unreadable,

    toggle: (part: Openable) => changeCard((now) => ({ [part]: !now[part] })),
    enterDial: (change: Partial<DialTexts>) => changeCard(() => ({ dial: { ...dialNow(), ...change } })),

    sheetNow,
    nameSheet(sheet: PrintableTarget = newSheet()): void {
      inUse.setState(sheet, true);
      changeCard(() => ({ isSheetNamed: true }));
    },

    recordUsedSolution(): void {
      const targetInUse = () => sheetNow(documents.latest()) ?? newSheet();
      recordUsedSolution({ documents, dialogs, targetInUse, enterResult }, dialNow());
    },

    async calculate(): Promise<void> {
      // The conditions may change while the question stands there.
      for (let question = openDoubts(); question; question = openDoubts()) {
        if (!(await isConfirmed(dialogs, question))) return;
        confirmedDoubts = question.message;
      }
      const ports = { documents, dialogs, report, speakText: speaker.speakText };
      await calculateSolution(ports, { unreadable: unreadable.faults() });
    },

    checkCalibration: () => checkCalibration({ documents, platform, navigation }),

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
