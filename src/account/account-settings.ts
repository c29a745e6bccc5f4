import type { Notice } from '../core/asking';
import { errorText } from '../shared/error-text';
import type { RequestOptions, ServerRequest } from '../shared/server-request';
import { membersOf } from '../shared/stored-values';

/** The first path that the server accepts answers; older servers know one request under another path. */
export async function firstAcceptedRequest(
  request: ServerRequest,
  paths: string[],
  options: RequestOptions,
): Promise<unknown> {
  let failure: unknown;
  for (const path of paths) {
    try {
      return await request(path, options);
    } catch (error) {
      failure = error;
    }
  }
  throw failure instanceof Error ? failure : new Error('The server did not accept this request.');
}

export interface AccountOutcome extends Notice {
  done: boolean;
}

export interface AiConfigurationPorts {
  request: ServerRequest;
  configured(aiConfigured: boolean): void;
}

/** Hands the shared key to the private server; the phone never keeps it. */
export async function saveAiConfiguration(
  { request, configured }: AiConfigurationPorts,
  typedKey: string,
): Promise<AccountOutcome> {
  const apiKey = typedKey.trim();
  if (!apiKey) {
    return { done: false, title: 'API key required', message: 'Enter the server-side OpenAI API key.' };
  }
  try {
    await firstAcceptedRequest(request, ['/beta/settings/ai', '/beta/ai/config'], {
      method: 'POST',
      body: JSON.stringify({ apiKey }),
    });
    const status = membersOf(await request('/beta/status'));
    configured(Boolean(status.aiConfigured ?? true));
    return {
      done: true,
      title: 'AI connected',
      message: 'The key was sent to your private server and was not stored in the mobile record.',
    };
  } catch (error) {
    return {
      done: false,
      title: 'AI setup failed',
      message: errorText(error, 'The server rejected the key.'),
    };
  }
}
