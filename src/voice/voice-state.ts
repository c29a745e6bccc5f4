import { createStore } from 'zustand/vanilla';
import type { RangeMediaState } from '../platform/range-media-control';

export type VoicePhase =
  'disarmed' | 'armedIdle' | 'listening' | 'processing' | 'readingBack' | 'announcing' | 'errorPrompt';

/** What the voice panel shows above its sentence; "idle" hides it. */
export const VOICE_STAGE_LABELS = {
  idle: '',
  listening: 'LISTENING',
  uploading: 'PREPARING AUDIO',
  transcribing: 'TRANSCRIBING',
  interpreting: 'INTERPRETING',
  readingBack: 'READING BACK VALUES',
  announcing: 'ANNOUNCING CLICKS',
  review: 'REVIEW REQUIRED',
  error: 'NEEDS ATTENTION',
};
export type VoiceStage = keyof typeof VOICE_STAGE_LABELS;

export interface VoiceState {
  /** The VOICE button's own recording runs. */
  listening: boolean;
  /** A recording, or one that Range Mode made, is being sent and carried out. */
  voiceProcessing: boolean;
  voicePhase: VoicePhase;
  voiceStage: VoiceStage;
  voiceMessage: string;
  /** The words of the command that this is about, as the server understood them. */
  heard: string;
  /** What the last spoken record change waits as, for the stage "review". */
  proposalId: string;
  voiceElapsedMs: number;
  voiceMeterDb: number | null;
  rangeModeArmed: boolean;
  /** Why Range Mode has ended without having been disarmed; empty until then. */
  rangeModeEnd: string;
  rangeMediaState: RangeMediaState;
  /** The next press of an earbud button is the one to learn. */
  earbudLearning: boolean;
  earbudLearningMessage: string;
}

export function createVoiceState(rangeMediaState: RangeMediaState) {
  const { getState, getInitialState, subscribe, setState } = createStore<VoiceState>(() => ({
    listening: false,
    voiceProcessing: false,
    voicePhase: 'disarmed',
    voiceStage: 'idle',
    voiceMessage: '',
    heard: '',
    proposalId: '',
    voiceElapsedMs: 0,
    voiceMeterDb: null,
    rangeModeArmed: false,
    rangeModeEnd: '',
    rangeMediaState,
    earbudLearning: false,
    earbudLearningMessage: 'No learning attempt yet.',
  }));
  return {
    getState,
    getInitialState,
    subscribe,
    set: (change: Partial<VoiceState>) => setState(change),
    show: (voiceStage: VoiceStage, voiceMessage = '', heard = '') =>
      setState({ voiceStage, voiceMessage, heard }),
    /** Nothing is being said, heard or sent any more. What the panel shows stays. */
    rest: () => setState(({ rangeModeArmed }) => ({ voicePhase: rangeModeArmed ? 'armedIdle' : 'disarmed' })),
  };
}

export type VoiceStore = ReturnType<typeof createVoiceState>;

/** A command is being spoken or carried out: older ones wait. */
export const isBusy = ({ listening, voiceProcessing, voicePhase }: VoiceState): boolean =>
  listening || voiceProcessing || voicePhase === 'listening' || voicePhase === 'errorPrompt';

export const canInterruptVoicePlayback = (phase: VoicePhase): boolean =>
  phase === 'readingBack' || phase === 'announcing';

interface PressedWhile {
  listening: boolean;
  processing: boolean;
  playbackCanBeInterrupted: boolean;
}

/** What a press of VOICE does. */
export function foregroundVoicePressAction({
  listening,
  processing,
  playbackCanBeInterrupted,
}: PressedWhile) {
  if (listening) return 'stop_and_send';
  if (playbackCanBeInterrupted) return 'restart_after_playback';
  return processing ? 'ignore' : 'start';
}
