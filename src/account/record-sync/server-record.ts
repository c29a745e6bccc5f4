import { introduceRecords } from '../../document/introduction';
import { indexedEntities } from '../../document/items/indexed-items';
import { COLLECTION_OF_KIND } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { proofOf } from '../../document/normalize';
import { withUnreadableAside } from '../../document/put-aside';
import { NewerDocument } from '../../document/schema';
import type { TextBody } from '../../platform/text-body';
import { inSlices, type SlicePorts } from '../../shared/in-slices';
import type { Steps } from '../../shared/in-turns';
import { prepareLongJson, readLongJson, writeLongJson } from '../../shared/long-json';
import type { RequestOptions, ServerRequest } from '../../shared/server-request';
import { isRecord, membersOf } from '../../shared/stored-values';
import { nextTurn } from '../../shared/timers';
import {
  type BetaStateEnvelope,
  buildConditionalStateWrite,
  documentIn,
  isSessionOver,
  isUnchangedReply,
  parseBetaStateEnvelope,
  recordTag,
  revisionIn,
  SESSION_OVER,
  withSentRecord,
} from './envelope';
import type { StateAccountContext } from './state-owner';

export interface ServerRecordPorts extends SlicePorts {
  request: ServerRequest;
  textBody: TextBody;
  /** The session that every request belongs to. */
  token: string;
  /** The phone's own document: what says the same in a reply becomes the very same objects. */
  held(): LocalData;
  context(): StateAccountContext;
  /** Fails once the session is over. */
  requireCurrent(): void;
}

/** The phone may not have proven its own record yet. */
function* provenText(base: BetaStateEnvelope, state: LocalData): Steps<string[]> {
  yield* proofOf(state);
  return yield* writeLongJson(buildConditionalStateWrite(base, state));
}

/** The account's record on its server, as one session reads and writes it: a little at a time when it is long. */
export function openServerRecord(ports: ServerRecordPorts) {
  const { request, token, held, context, requireCurrent } = ports;
  let baseline: BetaStateEnvelope | null = null;
  /** What only a newer release can read needn't come again. */
  let unreadable: { tag: string; error: NewerDocument } | null = null;

  async function slowly<Result>(work: Generator<void, Result>): Promise<Result> {
    await nextTurn(ports.timers);
    const result = await inSlices(work, ports, () => {
      requireCurrent();
      return true;
    });
    requireCurrent();
    return result as Result;
  }

  async function exchange(options: RequestOptions, sent?: LocalData): Promise<BetaStateEnvelope | null> {
    requireCurrent();
    const read = (text: string) =>
      slowly(readLongJson(text, [{ state: held() }, baseline])).catch((error) => {
        if (error instanceof SyntaxError) return undefined; // a hotel's sign-in page, say
        throw error;
      });
    const reply = await request('/beta/state', { ...options, read }, token).catch((error) => {
      throw isSessionOver(error) ? new Error(SESSION_OVER) : error;
    });
    requireCurrent();
    const whole = sent ? withSentRecord(reply, sent) : reply;
    if (isRecord(whole)) await slowly(introduceRecords(whole.state, held()));
    const envelope = await readSound(whole).catch((error) => readPartly(whole, error));
    if (envelope) await slowly(prepareLongJson(envelope.state));
    return envelope;
  }

  async function readSound(reply: unknown): Promise<BetaStateEnvelope | null> {
    const envelope = readEnvelope(reply);
    if (!envelope) return null;
    for (const collection of Object.values(COLLECTION_OF_KIND)) {
      indexedEntities<unknown>(envelope.state[collection], `The server's list of ${collection}`);
    }
    await slowly(proofOf(envelope.state));
    return envelope;
  }

  /** One entry that breaks a rule must not part the phones from all others. */
  async function readPartly(reply: unknown, error: unknown): Promise<BetaStateEnvelope | null> {
    const { accountId } = context();
    const document = documentIn(reply);
    if (error instanceof NewerDocument || !document || !accountId) throw error;
    const state = await slowly(withUnreadableAside(document, accountId));
    const envelope = await readSound({ ...membersOf(reply), state });
    // The server is to hold it in this form too, which every phone can read.
    return envelope && { ...envelope, mayLackEdits: true };
  }

  function readEnvelope(reply: unknown): BetaStateEnvelope | null {
    unreadable = null;
    try {
      return parseBetaStateEnvelope(reply, context());
    } catch (error) {
      if (error instanceof NewerDocument) unreadable = { tag: recordTag(revisionIn(reply)), error };
      throw error;
    }
  }

  return {
    /** What the phone has in common with the server: the record that it last took in or sent. */
    baseline: () => baseline,
    setBaseline(envelope: BetaStateEnvelope): void {
      baseline = envelope;
    },

    /** The very record that is known already when the server has nothing newer; null for a reply without one. */
    async read(known: BetaStateEnvelope | null): Promise<BetaStateEnvelope | null> {
      const tag = unreadable?.tag ?? (known && recordTag(known));
      try {
        return await exchange({ headers: tag ? { 'If-None-Match': tag } : undefined });
      } catch (error) {
        if (!isUnchangedReply(error)) throw error;
        if (unreadable) throw unreadable.error;
        if (!known) return null;
        // The phone's own document may stand for it, as the app's start has just found it.
        await slowly(proofOf(known.state));
        return known;
      }
    },

    /** Writes over the baseline, and over nothing else. Gives the record as the server has it then. */
    async write(base: BetaStateEnvelope, state: LocalData): Promise<BetaStateEnvelope | null> {
      const body = await ports.textBody(await slowly(provenText(base, state)));
      // The phone knows what it has sent; a weak signal needn't carry it back.
      const headers = { 'If-Match': `W/"${base.revision}"`, Prefer: 'return=minimal' };
      return exchange({ method: 'PUT', headers, body }, state);
    },
  };
}

export type ServerRecord = ReturnType<typeof openServerRecord>;
