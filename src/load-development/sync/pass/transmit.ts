import { ServerRequestError } from '../../../shared/server-request';
import { membersOf } from '../../../shared/stored-values';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { LoadDevelopmentSyncTransaction } from '../../store/sync/sync-journal';
import type { UnifiedSyncOptions } from './options';
import { type AtomicSyncReceipt, type AtomicSyncRequest, validateAtomicSyncReceipt } from './protocol';
import { OvertakenError, type Reading } from './reading';

/** The server took nothing of a commit, mostly because another phone was faster. It can be made anew. */
export class ProvenRollbackError extends OvertakenError {}

/** The server won't take what a commit says, however often it is sent. */
export class RefusedCommitError extends ProvenRollbackError {}

const REFUSALS: readonly number[] = [400, 413, 422];

/** Whether the refusal itself says that nothing of this very commit was kept. */
const isProof = (error: unknown, transactionId: string): error is ServerRequestError => {
  if (!(error instanceof ServerRequestError) || error.status < 400) return false;
  const details = membersOf(error.details);
  return details.atomicOutcome === 'rolled_back' && details.transactionId === transactionId;
};

function retainedRequest({ accountId, transactionId, requestBodyJson }: LoadDevelopmentSyncTransaction) {
  const request: AtomicSyncRequest = JSON.parse(requestBodyJson);
  const isWhole =
    request.transactionId === transactionId &&
    request.commands.length > 0 &&
    request.commands.every(
      ({ actorUserId, scope }) => actorUserId === accountId && scope.ownerUserId === accountId,
    );
  if (!isWhole) throw new Error('Retained sync transaction identity failed validation.');
  return request;
}

/**
 * Sends a commit that the phone has written down, always as it was written down. It counts once the server's receipt has
 * been read; until then nobody knows, and the next pass sends it again.
 */
export async function transmit(
  transaction: LoadDevelopmentSyncTransaction,
  { api, repository }: Pick<UnifiedSyncOptions, 'api' | 'repository'>,
  reading: Reading,
): Promise<AtomicSyncReceipt> {
  const { transactionId, outboxIds } = transaction;
  if (transaction.accountId !== repository.accountId) {
    throw new Error('A pending sync transaction crossed its account boundary.');
  }
  const request = retainedRequest(transaction);
  let reply: unknown;
  try {
    reply = await api('/v1/load-development/sync/commit', {
      method: 'POST',
      body: request,
      headers: { 'Idempotency-Key': transactionId },
    });
  } catch (error) {
    if (!isProof(error, transactionId)) throw error;
    const { status, code, details, message } = error;
    const receiptJson = canonicalDevelopmentJson({ status, code, details });
    await repository.rejectSyncTransaction({ transactionId, outboxIds, receiptJson });
    const Failure = REFUSALS.includes(status) ? RefusedCommitError : ProvenRollbackError;
    throw new Failure(message, { cause: error });
  }
  const receipt = validateAtomicSyncReceipt(reply, request);
  await reading.noteAccepted(receipt, request.commands);
  const receiptJson = canonicalDevelopmentJson(reply);
  await repository.confirmSyncTransaction({ transactionId, outboxIds, receiptJson });
  return receipt;
}
