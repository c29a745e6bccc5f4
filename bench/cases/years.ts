/*
 * Times common actions on a document that holds years of records. The module keeps one current
 * `document` and a `count` of edits; `change` replaces the first and raises the second, and the
 * actions that edit go through it. A case therefore starts from what earlier cases and its own
 * repetitions left behind. Opening and proving work from the stored text instead and leave the
 * current document alone, while the search, the deletion and the session cards only read it.
 */
import { calculateBallistics } from '../../src/ballistics/firing-solution';
import { planPermanentPersonalItemDeletion } from '../../src/cabinet/deletion/deletion';
import { buildPersonalItemCabinet } from '../../src/cabinet/view-model';
import { listPendingObservationShots } from '../../src/calibration/ledger/shot-results';
import { fireSolution } from '../../src/calibration/shots/entry/fire';
import { countingDope } from '../../src/calibration/shots/sent-dope';
import type { EvidenceSession } from '../../src/chronograph/session/evidence-session';
import { sessionCard } from '../../src/chronograph/session/session-card';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData, proofOf } from '../../src/document/normalize';
import { activeLoad, activeRifle } from '../../src/records/active-pair';
import type { ReloadBatchRow } from '../../src/reloading/batch/batch-row';
import { atOnce } from '../../src/shared/in-turns';
import { longJson } from '../../src/shared/long-json';
import { firingContext } from '../../src/solution/firing-context';
import { documentOfYears } from '../../src/testing/years';
import type { BenchCase } from '../harness';

// What somebody waits for who has lived with the app for years.

/** As the phone's storage gives it back. */
const stored = longJson(documentOfYears());
/**
 * Parsing belongs to the timed work, and it gives each run new objects that share nothing with the
 * last run's.
 */
const open = () => normalizePersonalItemData(JSON.parse(stored), { provenLater: true });

/**
 * `open` leaves the proof for later, so it is worked off here in one go. The value returned is the
 * very object that the proof was made for.
 */
function proven(): LocalData {
  const document = open();
  atOnce(proofOf(document));
  return document;
}

let document = proven();
let count = 0;

/**
 * Members are replaced whole, not merged: whoever changes one field of `environment` has to spread
 * the rest of it, as `typeWind` does.
 */
function change(members: Partial<LocalData>): LocalData {
  count += 1;
  document = normalizePersonalItemData({ ...document, ...members });
  return document;
}

/**
 * The argument is evaluated before `change` raises `count`, so the first edit of all types 0. The
 * remainder keeps the speed within 0 to 89: a count of 89 gives 89, and 90 gives 0 again.
 */
const typeWind = () => change({ environment: { ...document.environment, windSpeedKmh: count % 90 } });

/**
 * Only the record at index 500 becomes a new object; the others go into `change` as they are. The
 * count in the text makes each note differ from the one before.
 */
const typeNote = () =>
  change({
    dopeRecords: document.dopeRecords.map((dope, i) =>
      i === 500 ? { ...dope, notes: `Note ${count}` } : dope,
    ),
  });

function calculate() {
  const { environment } = typeWind();
  // This has to follow `typeWind`, which has just replaced the module's `document`; read earlier,
  // the rifle and load would come from the document before the key.
  const { calibratedRifle: rifle, calibratedLoad: load } = firingContext(document);
  return { rifle, load, solution: calculateBallistics(rifle!, load!, environment) };
}

function fire() {
  const fired = fireSolution(document.calibration, {
    ...calculate(),
    staleReasons: [],
    elevationDial: '10',
    windDial: '0',
    currentTargetId: 'QNT-000000000000',
    usedAt: '2026-05-01T08:00:00.000Z',
  });
  // A refusal ends the benchmark with its message, so that a quick refusal can't pass for a quick
  // shot.
  if (fired.refusal) throw new Error(fired.refusal.message);
  return listPendingObservationShots(change({ calibration: fired.ledger }).calibration);
}

/** Nobody has looked into any of these batches yet. */
function search() {
  // Both the row and its `recordV2` are copied, since either object could be one that was met
  // before. A row without `recordV2` keeps its empty value. The copies stay local, so each
  // repetition starts with new ones.
  const reloadBatches = document.reloadBatches.map((row) => {
    const batch = row as ReloadBatchRow;
    return { ...batch, recordV2: batch.recordV2 && { ...batch.recordV2 } };
  });
  return buildPersonalItemCabinet({ ...document, reloadBatches }, { query: '7' });
}

/** The first after another shot: nothing is known of this history. */
function reviewDeletion() {
  const [batch, ...others] = document.reloadBatches;
  // The first batch is marked as trashed in a copy alone, with its creation time as a ready
  // timestamp, so the shared document still holds it unmarked for the next run.
  const reloadBatches = [{ ...batch!, trashedAt: batch!.createdAt }, ...others];
  return planPermanentPersonalItemDeletion(
    { ...document, reloadBatches, calibration: { ...document.calibration } },
    { kind: 'reloadBatch', id: batch!.id },
    { accountId: 'account-1', revision: 1 },
  );
}

/** None of them was drawn before. */
const drawSessions = () =>
  document.chronographSessions.map((session) => sessionCard({ ...session } as EvidenceSession, document));

/** What Settings puts into a file, once anything was edited. */
function sendProfile() {
  const now = typeNote();
  return countingDope(now, activeRifle(now)!, activeLoad(now)!);
}

export const cases: BenchCase[] = [
  { name: 'years: the document opened at the start', run: open },
  { name: 'years: the same, and its history proven', run: proven },
  { name: 'years: a key in the conditions', run: () => firingContext(typeWind()) },
  { name: 'years: a calculation', run: calculate },
  { name: 'years: a shot fired', run: fire },
  {
    name: 'years: MY WORKSPACE after an edit',
    run: () => buildPersonalItemCabinet(typeNote(), { states: ['active', 'archived', 'trashed'] }),
  },
  { name: 'years: the first key of a search there', run: search },
  { name: 'years: the review before a batch is deleted for good', run: reviewDeletion },
  { name: 'years: the cards of 30 traced sessions', run: drawSessions },
  { name: 'years: the results of a rifle and load for a file', run: sendProfile },
  { name: 'years: the text that an edit leaves to store', run: () => longJson(typeNote()) },
];
