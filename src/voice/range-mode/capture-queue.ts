import type { Session } from '../../core/session';
import type { DocumentStore } from '../../document/document-store';
import type { Files } from '../../platform/files';
import type { RangeCaptureJob, RangeMediaControl } from '../../platform/range-media-control';
import { errorText } from '../../shared/error-text';
import type { latestRun, Run } from '../../shared/latest-run';
import { type CommandPorts, handleVoiceTranscript, SUPERSEDED } from '../command';
import { describeVoiceServerError, isCutOff, transcribe } from '../server-voice';
import { isBusy } from '../voice-state';
import { verifyRangeCaptureUpload } from './capture-check';
import { createCaptureJournal, type Notes } from './capture-journal';
import { tellLoss } from './lost-command';

export interface QueuePorts extends CommandPorts {
  runs: ReturnType<typeof latestRun>;
  documents: Pick<DocumentStore, 'latest' | 'update' | 'saveNow'>;
  session: Pick<Session, 'happened' | 'report' | 'getState' | 'token'>;
  media: RangeMediaControl;
  notes: Notes;
  files: Pick<Files, 'info' | 'readBase64'>;
}

/** How often the server is looked for while a recording waits for it. */
const LOOK_EVERY_MS = 60_000;

/** Sends the recordings that Range Mode made by itself, and carries each out once. */
export function createCaptureQueue(ports: QueuePorts) {
  const { state, runs, session, media, files, timers, documents, request, speaker } = ports;
  const journal = createCaptureJournal(ports.notes);
  /** Failed for a reason of their own: they wait for the next sign-in and hold up nobody. */
  const passedOver = new Set<string>();
  /** Met a lost connection. One that always does, because it takes too long, lets the others go first. */
  const interrupted = new Set<string>();
  /** The shooter has heard that they wait. */
  const told = new Set<string>();
  let isDraining = false;
  /** Somebody asked for it, and something newer came first. */
  let isWanted = false;
  let isLooking = false;

  function isSignedIn(): boolean {
    const { authPhase, verifiedAccountId } = session.getState();
    return authPhase === 'signedIn' && verifiedAccountId !== null && session.token() !== null;
  }

  const mayDrain = () => isSignedIn() && !isBusy(state.getState());

  function listWaiting(): RangeCaptureJob[] {
    const jobs = media.listPendingCaptureJobs();
    journal.follow(
      jobs.map(({ jobId }) => jobId),
      documents.latest(),
    );
    return jobs;
  }

  async function drainRangeModeQueue(): Promise<void> {
    listWaiting();
    isWanted = true;
    if (isDraining) return;
    isDraining = true;
    try {
      while (isWanted && mayDrain()) {
        isWanted = false;
        await sendWaiting();
      }
    } finally {
      isDraining = false;
    }
  }

  async function sendWaiting(): Promise<void> {
    const { captureConfigured, accountScopeHash } = media.getState();
    const jobs = listWaiting();
    for (const { jobId } of jobs) if (journal.isDone(jobId)) acknowledge(jobId);

    // Until it is known who speaks, nobody can tell whose a recording is; another's waits until he signs in.
    if (!captureConfigured) return;
    const waiting = jobs.filter(
      (job) =>
        job.accountScopeHash === accountScopeHash && !journal.isDone(job.jobId) && !passedOver.has(job.jobId),
    );
    const isInterrupted = ({ jobId }: RangeCaptureJob) => interrupted.has(jobId);
    const inOrder = [...waiting.filter((job) => !isInterrupted(job)), ...waiting.filter(isInterrupted)];
    for (const job of inOrder) {
      const outcome = mayDrain() ? await carryOut(job) : 'superseded';
      if (outcome === 'settled') continue;
      isWanted = outcome === 'superseded';
      if (outcome === 'cutOff') lookForServer();
      return;
    }
  }

  /** With the screen off, nothing else would find out that there is reception again. Its answer starts the queue. */
  function lookForServer(): void {
    if (isLooking) return;
    isLooking = true;
    timers.after(LOOK_EVERY_MS, async () => {
      const isLost = () => isSignedIn() && !session.getState().transportOnline;
      if (isLost()) await request('/auth/status').catch(() => {});
      isLooking = false;
      if (isLost()) lookForServer();
    });
  }

  async function carryOut(job: RangeCaptureJob): Promise<'settled' | 'superseded' | 'cutOff'> {
    const run = runs.begin();
    let isSending = false;
    try {
      const { idempotencyKey, body } = await checkedUpload(job);
      if (!run.isLatest()) return 'superseded';
      const seconds = Math.max(0.1, job.durationMs / 1000).toFixed(1);
      state.set({ voiceProcessing: true, voicePhase: 'processing' });
      state.show('transcribing', `Sending queued Range Mode command (${seconds} s).`);
      isSending = true;
      const transcript = await transcribe(ports, body, {
        headers: { 'Idempotency-Key': idempotencyKey },
        overdue: 'Queued Range Mode transcription timed out; the private recording remains queued.',
      });
      // The sign-in page of a strange network answers too, but doesn't speak for the server.
      isSending = !session.getState().transportOnline;
      if (!run.isLatest()) return 'superseded';
      const command = commandRun(job, run);
      if (!transcript) {
        command.used();
        // VOICE must not wait for the end of a sentence that asks for another try.
        state.set({ voiceProcessing: false, voicePhase: 'errorPrompt' });
        await tellLoss(ports, 'No clear speech was detected in the Range Mode command.');
        return run.isLatest() ? 'settled' : 'superseded';
      }
      const { reason } = await handleVoiceTranscript(ports, transcript, command);
      // Refused is refused: the shooter was told, and says it in other words.
      if (reason && reason !== SUPERSEDED) command.used();
      return run.isLatest() ? 'settled' : 'superseded';
    } catch (error) {
      if (!run.isLatest()) return 'superseded';
      const isLost = isSending && isCutOff(error);
      (isLost ? interrupted : passedOver).add(job.jobId);
      reportFailure(job, error, run);
      return isLost ? 'cutOff' : 'settled';
    } finally {
      if (run.isLatest()) {
        state.set({ voiceProcessing: false, rangeMediaState: media.refresh() });
        state.rest();
      }
    }
  }

  async function checkedUpload(job: RangeCaptureJob) {
    if (!(await files.info(job.audioUri)).exists) {
      throw new Error('The queued Range Mode audio file is missing.');
    }
    return verifyRangeCaptureUpload(job, await files.readBase64(job.audioUri), media.getState(), timers);
  }

  /** Acknowledged as soon as its values are in use: what ends the readback doesn't bring the command back. */
  const commandRun = ({ jobId }: RangeCaptureJob, run: Run) => ({
    ...run,
    pair: journal.pairOf(jobId),
    used(calculatedAt?: string) {
      // The recording goes, so the phone must hold what came of it.
      documents.saveNow();
      if (calculatedAt) journal.answered(jobId, calculatedAt);
      journal.done(jobId);
      acknowledge(jobId);
    },
    isOutdated: () => journal.isOutdated(jobId, documents.latest().lastSolution),
  });

  function acknowledge(jobId: string): void {
    if (media.acknowledgeCaptureJob(jobId)) {
      state.set({ rangeMediaState: media.getState() });
      return;
    }
    media.reportCaptureJobFailure(
      jobId,
      'The processed Range Mode command could not be acknowledged locally.',
    );
  }

  function reportFailure({ jobId }: RangeCaptureJob, error: unknown, run: Run): void {
    const text = describeVoiceServerError(error);
    if (run.isLatest()) {
      const isNews = !told.has(jobId) && documents.latest().settings.audibleFeedback;
      told.add(jobId);
      state.show(
        'error',
        `${text} The app-private Range Mode recording remains queued for authenticated retry.`,
      );
      if (isNews) void speaker.speakText(`${errorText(error, text)} Your command is kept, and sent later.`);
    }
    media.reportCaptureJobFailure(
      jobId,
      `${text} The authenticated upload or command handling must be retried.`,
    );
  }

  return {
    drainRangeModeQueue,
    /** The voice has come to rest: what had to give way goes on. */
    resume: () => void (isWanted && drainRangeModeQueue()),
    /** At a new sign-in, what failed before gets another chance. */
    forgetFailures: () => passedOver.clear(),
  };
}

export type CaptureQueue = ReturnType<typeof createCaptureQueue>;
