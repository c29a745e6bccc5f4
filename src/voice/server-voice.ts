import type { Session } from '../core/session';
import { errorText } from '../shared/error-text';
import type { ServerRequest } from '../shared/server-request';
import { isRecord, membersOf, textOf } from '../shared/stored-values';
import type { Timers } from '../shared/timers';
import type { RecordingUpload } from './recording-file';

const TRANSCRIPTION_LIMIT_MS = 45_000;
const INTERPRETATION_LIMIT_MS = 12_000;

export interface VoiceServerPorts {
  request: ServerRequest;
  session: Pick<Session, 'happened'>;
  timers: Timers;
}

export const CANNOT_LISTEN =
  'This server has no speech recognition. Enter the distance and the wind on the SOLUTION page, and press CALCULATE.';

/** A server that says nothing of it listens. */
export const saysItListens = (reply: unknown): boolean => membersOf(reply).speechRecognition !== false;

/** Whether a spoken command would be understood. A server that couldn't is asked again: it may have learned to. */
export async function isServerListening({
  request,
  session,
}: {
  request: ServerRequest;
  session: Pick<Session, 'getState' | 'happened'>;
}): Promise<boolean> {
  if (session.getState().serverListens) return true;
  const reply = await request('/me').catch(() => null);
  const serverListens = reply !== null && saysItListens(reply);
  session.happened({ type: 'hearingLearned', serverListens });
  return serverListens;
}

class RequestOverdue extends Error {}

/** Ends a request that takes too long, with a sentence of its own. */
export function withRequestTimeout<Reply>(
  timers: Timers,
  request: (signal: AbortSignal) => Promise<Reply>,
  limitMs: number,
  sentence: string,
): Promise<Reply> {
  const abort = new AbortController();
  return new Promise((resolve, reject) => {
    const stopTimer = timers.after(limitMs, () => {
      reject(new RequestOverdue(sentence));
      abort.abort();
    });
    request(abort.signal).then(resolve, reject).finally(stopTimer);
  });
}

/** The server's words for a recording; empty when it heard none. */
export async function transcribe(
  { request, session, timers }: VoiceServerPorts,
  recording: RecordingUpload,
  { headers, overdue }: { headers?: Record<string, string>; overdue: string },
): Promise<string> {
  const send = (signal: AbortSignal) =>
    request('/beta/ai/transcribe', {
      method: 'POST',
      headers,
      body: JSON.stringify(recording),
      signal,
      timeoutMs: TRANSCRIPTION_LIMIT_MS,
    });
  try {
    const reply = await withRequestTimeout(timers, send, TRANSCRIPTION_LIMIT_MS, overdue);
    const { text, transcript } = isRecord(reply) ? reply : {};
    const heard = [text, transcript].find((words) => typeof words === 'string' && words !== '');
    return textOf(heard).trim();
  } catch (error) {
    if (error instanceof RequestOverdue) session.happened({ type: 'serverLost' });
    throw error;
  }
}

export interface IntentQuestion {
  schemaVersion: number;
  transcript: string;
  locale: string;
  activeRifleId?: string;
  activeLoadId?: string;
}

/** The server's reading of a transcript, as it came. */
export async function askVoiceIntent(
  { request, timers }: VoiceServerPorts,
  question: IntentQuestion,
): Promise<unknown> {
  const reply = await withRequestTimeout(
    timers,
    (signal) => request('/beta/ai/voice-intent', { method: 'POST', body: JSON.stringify(question), signal }),
    INTERPRETATION_LIMIT_MS,
    'Voice interpretation timed out; the local command parser was used.',
  );
  return (isRecord(reply) && reply.draft) || reply;
}

/** A failure as the panel and the alerts show it, with the server's code for whoever has to help. */
export function describeVoiceServerError(error: unknown): string {
  const { code, status, responseBody } = isRecord(error) ? error : ({} as Record<string, unknown>);
  const named = [code, isRecord(responseBody) ? responseBody.code : ''].find(
    (candidate) => typeof candidate === 'string' && candidate.trim(),
  );
  const answered = Number.isFinite(status) ? `[HTTP ${status}] ` : '';
  return `${named ? `[${named}] ` : answered}${errorText(error, 'Voice transcription failed.')}`;
}

/** Whether the server can't be reached at all, or no longer knows who is signed in: nothing else will pass either. */
export function isCutOff(error: unknown): boolean {
  const { status } = isRecord(error) ? error : { status: undefined };
  return typeof status !== 'number' || status === 401 || status === 403;
}
