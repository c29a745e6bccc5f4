/*
 * Turns the service's diagnostics reply into two texts, one on the API and one on why there is no
 * AI audit. Incomplete diagnostics throw, and so does a failed request, so the caller has to
 * choose what to show then; two ready-made statuses stand beside the function.
 */
import { membersOf, textOf } from '../../shared/stored-values';
import type { LoadDevelopmentRequest } from './request';

/** What the load-development service says of itself. */
export interface DevelopmentServiceStatus {
  api: string;
  /** Why it has no AI audit; empty when it has. */
  aiReason: string;
}

export const NOT_CHECKED: DevelopmentServiceStatus = {
  api: 'not checked',
  aiReason: 'AI audit availability has not been verified with the server.',
};

export const NOT_CONFIRMED: DevelopmentServiceStatus = {
  api: 'update / connection check required',
  aiReason:
    'This server could not confirm API/schema compatibility or AI-worker availability. Ordinary local work remains available.',
};

export async function fetchDevelopmentServiceStatus(
  request: LoadDevelopmentRequest,
): Promise<DevelopmentServiceStatus> {
  const reply = membersOf(await request('/v1/load-development/diagnostics'));
  const { version, build } = membersOf(reply.api);
  const { compatibilityStatus, message } = membersOf(reply.schema);
  const aiAudit = membersOf(membersOf(reply.capabilities).aiAudit);
  // Build 0 passes, since it is an integer; a build given as the text "7" doesn't.
  if (!version || !Number.isInteger(build)) {
    throw new Error('Server diagnostics were incomplete; API compatibility is not confirmed.');
  }
  const unavailable = textOf(aiAudit.reason) || 'Optional AI audit is unavailable on this server.';
  // Version "2", build 7 and "compatible" give "API 2 / 7 · compatible". A schema that isn't
  // compatible outranks whatever the audit says of itself, and only an exact true leaves the
  // reason empty.
  return {
    api: `API ${version} / ${build} · ${textOf(compatibilityStatus) || 'not checked'}`,
    aiReason:
      compatibilityStatus !== 'compatible'
        ? textOf(message) || 'Server schema compatibility is not confirmed.'
        : aiAudit.available === true
          ? ''
          : unavailable,
  };
}
