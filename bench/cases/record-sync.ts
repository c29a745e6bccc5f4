/*
 * Measures the synchronising of a large record with the server. A first reply is read and marked
 * as the common baseline, from which two versions part: one edited here, one edited elsewhere. The
 * main case reads the other version, merges it with the local one and writes the result as the
 * next upload.
 */
import { buildConditionalStateWrite, parseBetaStateEnvelope } from '../../src/account/record-sync/envelope';
import { applyRestoredCabinetState } from '../../src/account/record-sync/merge';
import { asUpload, withMarks, withReplacedMarks } from '../../src/document/join/lineage';
import type { LocalData } from '../../src/document/local-data';
import { proofOf } from '../../src/document/normalize';
import { atOnce } from '../../src/shared/in-turns';
import { longJson, readLongJson } from '../../src/shared/long-json';
import { documentOfYears } from '../../src/testing/years';
import type { BenchCase } from '../harness';

const ACCOUNT = { accountId: 'account-1' };
const TIME = '2026-05-01T06:07:08.000Z';
const replyText = (state: unknown): string => JSON.stringify({ revision: 7, updatedAt: TIME, state });

/**
 * Changes one dope record and leaves the others as the same objects. An id that isn't found still
 * changes the date and the pending flag of the document.
 */
const withNote = (document: LocalData, id: string): LocalData => ({
  ...document,
  updatedAt: '2026-05-02T06:07:08.000Z',
  pendingSync: true,
  dopeRecords: document.dopeRecords.map((dope) =>
    dope.id === id ? { ...dope, notes: 'Gusts', updatedAt: '2026-05-02T06:07:08.000Z' } : dope,
  ),
});

function received(text: string, held: unknown[]) {
  const envelope = parseBetaStateEnvelope(atOnce(readLongJson(text, held)), ACCOUNT)!;
  // The result is dropped: the proof is made here so that its cost counts as part of receiving.
  atOnce(proofOf(envelope.state));
  return envelope;
}

const firstReply = replyText(documentOfYears());
const firstRecord = received(firstReply, []);
const baseline = { ...firstRecord, state: asUpload(withMarks(firstRecord.state), 'first') };
const local = withNote(baseline.state, 'dope-7');
/**
 * The edit elsewhere touches dope-507 and the local one dope-7, so the merge has a change to keep
 * from either side.
 */
const changedElsewhere = replyText(asUpload(withMarks(withNote(baseline.state, 'dope-507')), 'second'));

export const cases: BenchCase[] = [
  {
    name: 'the record of years synchronised: read, merged and written',
    run() {
      // Hands over both documents that the phone already holds, while a new phone has none to
      // offer.
      const server = received(changedElsewhere, [baseline, { state: local }]);
      const merged = applyRestoredCabinetState(local, server.state, ACCOUNT);
      // The marks are set against the state just received, and the write is built on the envelope
      // of that same reply.
      return longJson(buildConditionalStateWrite(server, asUpload(withMarks(merged, server.state), 'third')));
    },
  },
  {
    name: 'one edit of the record of years, remembered for the next meeting',
    run: () => withReplacedMarks(withNote(baseline.state, 'dope-909'), baseline.state),
  },
  { name: 'the record of years on a new phone', run: () => received(firstReply, []) },
];
