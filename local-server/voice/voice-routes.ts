import { readFile } from 'node:fs/promises';
import { Hono } from 'hono';
import { validateVoiceCommand } from '../../src/voice/intent/draft';
import { parseLocalVoiceIntent } from '../../src/voice/intent/parse-intent';
import type { ApiEnv, ApiRoutes } from '../api';
import { plainValue } from '../json-members';
import { givenText, MEGABYTE, Refusal, readMembers, readRecord } from '../requests';

/** Several minutes of speech, which the app sends twice over. */
const LONGEST_RECORDING_BYTES = 20 * MEGABYTE;
const LONGEST_TRANSCRIPT_BYTES = 20_000;
const MOST_REMEMBERED = 500;

async function commandsIn(file: string | undefined): Promise<string[]> {
  const text = file && (await readFile(file, 'utf8').catch(() => ''));
  const commands = (text || '').split('\n').map((line) => line.trim());
  return commands.filter((line) => line && !line.startsWith('#'));
}

const transcriptsFile = () => process.env.TALLOWVANE_TRANSCRIPTS;

/** The app asks before anybody speaks in vain. */
export const canListen = async (): Promise<boolean> => (await commandsIn(transcriptsFile())).length > 0;

async function readCommands(file: string | undefined): Promise<string[]> {
  const spoken = await commandsIn(file);
  if (spoken.length > 0) return spoken;
  console.warn(
    'Somebody used VOICE. This server has no speech recognition: to try the rest, name a file with prepared commands in TALLOWVANE_TRANSCRIPTS.',
  );
  throw new Refusal(503, 'This server has no speech recognition.', {
    code: 'speech_recognition_unavailable',
  });
}

/**
 * Nothing here listens to a recording: each one is answered with the next line of a file, in turn, so that the rest of
 * the way can be tried. The file is read for every request, and may be written while the server runs.
 */
export const voiceRoutesFrom =
  (transcriptsFile: () => string | undefined): ApiRoutes =>
  () => {
    let heard = 0;
    /** A recording that is sent again under its key is the same command. */
    const answered = new Map<string, string>();
    function remember(key: string, text: string): void {
      answered.set(key, text);
      const [oldest = ''] = answered.keys();
      if (answered.size > MOST_REMEMBERED) answered.delete(oldest);
    }

    return (
      new Hono<ApiEnv>()
        .post('/beta/ai/transcribe', async (context) => {
          const { base64 } = await readMembers(
            context,
            ['base64'],
            LONGEST_RECORDING_BYTES,
            'This recording is too long for the server.',
          );
          if (!plainValue(base64)) throw new Refusal(422, 'The recording is empty.');
          const commands = await readCommands(transcriptsFile());
          const sentKey = context.req.header('Idempotency-Key');
          const key = sentKey && `${context.get('account').id} ${sentKey}`;
          const text = (key && answered.get(key)) || commands[heard++ % commands.length];
          if (key && text) remember(key, text);
          return context.json({ text });
        })

        // The phone's own reading: no AI service is called from here.
        .post('/beta/ai/voice-intent', async (context) => {
          const { transcript, locale } = await readRecord(context, LONGEST_TRANSCRIPT_BYTES);
          const language = locale === 'af-ZA' ? 'af' : 'en';
          return context.json({
            draft: validateVoiceCommand(parseLocalVoiceIntent(givenText(transcript), language)),
          });
        })
    );
  };

export const voiceRoutes = voiceRoutesFrom(transcriptsFile);
