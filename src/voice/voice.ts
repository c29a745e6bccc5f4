import type { Core } from '../core/core';
import type { Session } from '../core/session';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Platform } from '../platform/platform';
import type { RangeMedia } from '../platform/range-media';
import type { Recorder } from '../platform/recorder';
import { latestRun } from '../shared/latest-run';
import type { ServerRequest } from '../shared/server-request';
import { createSolution } from '../solution/solution';
import type { CommandPorts } from './command';
import { createForegroundVoice } from './foreground';
import type { Notes } from './range-mode/capture-journal';
import { createCaptureQueue } from './range-mode/capture-queue';
import { createRangeMode } from './range-mode/range-mode';
import { createVoiceState, isBusy, type VoiceState } from './voice-state';

export interface VoicePorts {
  documents: Pick<DocumentStore, 'latest' | 'subscribe' | 'update' | 'changeSettings' | 'saveNow'>;
  session: Pick<Session, 'getState' | 'subscribe' | 'happened' | 'report' | 'token'>;
  request: ServerRequest;
  speaker: CommandPorts['speaker'];
  unreadable: CommandPorts['unreadable'];
  developedOf: CommandPorts['developedOf'];
  cautionsNow: CommandPorts['cautionsNow'];
  otherBoxNow: CommandPorts['otherBoxNow'];
  /** A small storage beside the record, for what must outlast a restart. */
  notes: Notes;
  platform: Pick<Platform, 'appState' | 'clock' | 'dialogs' | 'files' | 'timers'> & {
    recorder: Recorder;
    rangeMedia: RangeMedia;
  };
}

/** The record change that the panel speaks of, while it waits for a decision. Others may wait on their pages. */
export const proposalInReview = (
  { proposals }: Pick<LocalData, 'proposals'>,
  { proposalId }: Pick<VoiceState, 'proposalId'>,
) => proposals.find(({ id, status }) => id === proposalId && status === 'pending');

/** Spoken commands, by the VOICE button and by an earbud. It owns the voice state, and the newest command wins. */
export function createVoice(voicePorts: VoicePorts) {
  const {
    documents,
    session,
    request,
    speaker,
    unreadable,
    developedOf,
    cautionsNow,
    otherBoxNow,
    notes,
    platform,
  } = voicePorts;
  const { appState, clock, dialogs, files, timers, recorder, rangeMedia } = platform;
  const media = rangeMedia.control;
  const state = createVoiceState(media.getState());
  const runs = latestRun();
  const ports = {
    state,
    runs,
    documents,
    session,
    request,
    speaker,
    unreadable,
    developedOf,
    cautionsNow,
    otherBoxNow,
    dialogs,
    timers,
    files,
  };

  const foreground = createForegroundVoice({ ...ports, recorder, clock });
  const queue = createCaptureQueue({ ...ports, media, notes });
  const rangeMode = createRangeMode({ ...ports, rangeMedia, notes, recorder, queue, voice: foreground });

  /** For as long as an account is signed in: its events and its recordings. */
  function accountOpened(): () => void {
    queue.forgetFailures();
    const stopEvents = rangeMode.subscribeRangeMediaEvents();
    return () => {
      stopEvents();
      // What was said for this account must not end in the record of the next.
      void foreground.cancelVoiceCapture();
    };
  }

  return {
    state,
    isRangeModeAvailable: media.isAvailable,
    pressVoice() {
      rangeMode.giveWay();
      return foreground.pressVoice();
    },
    cancelVoiceCapture: foreground.cancelVoiceCapture,
    toggleRangeMode: rangeMode.toggleRangeMode,
    learnEarbudButton: rangeMode.learnEarbudButton,

    /** Follows the account, the connection and the phone; gives the function that stops it. */
    watch(): () => void {
      let followed = '';
      let closeAccount = () => {};
      function followAccount(): void {
        const { authPhase, verifiedAccountId } = session.getState();
        const account = `${authPhase} ${verifiedAccountId}`;
        if (account === followed) return;
        followed = account;
        closeAccount();
        closeAccount = () => {};
        if (authPhase === 'signedIn') closeAccount = accountOpened();
        if (authPhase === 'signedOut' || authPhase === 'legalGate') rangeMode.leaveAccount();
      }
      followAccount();
      const stops = [
        session.subscribe(({ transportOnline }, before) => {
          followAccount();
          if (transportOnline && !before.transportOnline) void queue.drainRangeModeQueue();
        }),
        appState.add((next) => {
          if (next !== 'active') return;
          state.set({ rangeMediaState: media.refresh() });
          void queue.drainRangeModeQueue();
        }),
        documents.subscribe(({ document }, before) => {
          const now = state.getState();
          const { voiceStage } = now;
          // Whoever has calculated by hand since is done with the command that failed.
          const isAnswered = voiceStage === 'error' && document.lastSolution !== before.document.lastSolution;
          const isDecided = voiceStage === 'review' && !proposalInReview(document, now);
          if (isAnswered || isDecided) state.show('idle');
        }),
        // A moment later: the next command may begin where this one ends.
        state.subscribe((now, before) => {
          if (isBusy(before) && !isBusy(now)) timers.after(0, queue.resume);
        }),
      ];
      return () => {
        for (const stop of stops) stop();
        closeAccount();
        rangeMode.leaveApp();
      };
    },
  };
}

export type Voice = ReturnType<typeof createVoice>;

/** The app's own. */
export function createAppVoice(core: Core): Voice {
  const { storage } = core;
  const notes: Notes = {
    read: storage.readNote,
    write(key, text) {
      try {
        storage.writeNote(key, text);
      } catch (error) {
        core.platform.log.warn('Range Mode note lost', error);
      }
    },
  };
  const { speaker, spoken, unreadable } = core.subject(createSolution);
  const { developedOf, cautionsNow, otherBoxNow } = spoken;
  return createVoice({ ...core, speaker, developedOf, cautionsNow, otherBoxNow, unreadable, notes });
}
