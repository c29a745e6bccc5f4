/*
 * Decides, when a load is about to be saved, whether the batches recorded with it take over the
 * changes or keep what they had. It compares the stored load with the new one and finds which
 * parts of each batch follow that load. With no batch in doubt, save runs at once; otherwise one
 * of two dialogs asks, and the answer picks the change that save receives. That change is a
 * function of the current document, so it works on the batches stored when it is applied. KEEP
 * EDITING calls nothing, and the load isn’t saved.
 */
import type { DocumentChange } from '../../document/document-store';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { chargeCaution } from '../../records/charges/charge-doubts';
import type { KnownCharge } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { calledAsSaid } from '../../records/rounds/called-as-said';
import { PARTS } from '../../records/rounds/rounds-as-loaded';
import { grouped } from '../../shared/grouped';
import { nowIso } from '../../shared/times';
import { listed } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import { knownForRounds } from '../batch/known-rounds';
import { comparedBatch, doubtAbout, followedOf } from '../batch/load-since';
import { roundsText } from '../batch/round-count';
import { batchRows } from '../batch/stored-batches';
import { tooMuchNotice } from '../editor/batch-notices';
import { isReleased } from '../editor/charge-of-rounds';
import { heldIn } from '../editor/held-powder';
import { batchName } from './card-texts';

/**
 * Before a load is saved: goes on with what becomes of its batches. What takes a warning away from rounds is said of these, and never
 * follows from a word on the record.
 */
export function settleRounds(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  now: LoadProfile,
  save: (settled: DocumentChange) => void,
): void {
  const stored = document.loads.find(({ id }) => id === now.id);
  const before = calledAsSaid(stored, now, document.confirmedChanges);
  // Without a former load, or for a batch of another load, the list is empty and the batch is left
  // untouched.
  const followed = (row: ReloadBatchRow) =>
    before && row.loadId === now.id ? followedOf(row, before, now) : [];
  // Both answers go through here and differ in what they correct: the followed parts, or none.
  // Trashed batches are settled along, though nobody is asked about them.
  const compared =
    (correct: typeof followed): DocumentChange =>
    (current) => ({
      ...current,
      reloadBatches: batchRows(current).map((row) =>
        followed(row).length > 0 ? comparedBatch(row, now, correct(row)) : row,
      ),
    });
  // Also stamps the load with the time of its correction, which the other answer doesn’t.
  const wasWrong: DocumentChange = (current) => ({
    ...compared(followed)(current),
    loads: current.loads.map((load) =>
      load.id === now.id ? { ...load, recipeCorrectedAt: nowIso() } : load,
    ),
  });
  // An archived one still stands on the shelf.
  const inDoubt = batchRows(document).filter(
    (row) => lifecycleOf(row).state !== 'trashed' && followed(row).length > 0,
  );
  if (!before || inDoubt.length === 0) {
    save((current) => current);
    return;
  }
  const nameOf = (rows: readonly ReloadBatchRow[]) =>
    rows.length > MOST_NAMED
      ? `${rows.length} batches`
      : listed(rows.map((row) => `“${batchName(row, document)}”`));
  // Batches whose former and latter texts are the same share one entry, so a sentence names them
  // together. The joined text is the key, and the first row can speak for its group.
  const doubts = [...grouped(inDoubt, (row) => doubtAbout(row, before, now).join('\n')).values()].map(
    (rows) => {
      const [former, latter] = doubtAbout(rows[0]!, before, now);
      return { name: nameOf(rows), former, latter };
    },
  );
  const each = doubts.map(({ name, former }) => `${name} with ${former}`);
  const loaded = listed(each);
  const becomes = listed(
    doubts.map(({ name, latter }) => (doubts.length > 1 ? `${latter} for ${name}` : latter)),
  );
  // The document as a correction would leave it, with the new load in place, so that warnings can
  // be weighed before anybody answers.
  const corrected = {
    ...wasWrong(document),
    loads: document.loads.map((load) => (load === stored ? now : load)),
  };
  const cautionOf = (row: ReloadBatchRow) =>
    chargeCaution(...chargeOf(comparedBatch(row, now, followed(row)), corrected));
  // Rounds that are warned of now and would lose that by the correction, such as 44 gr against a
  // maximum of 43, corrected to 42.
  const released = inDoubt.filter(
    (row) =>
      tooMuchNotice(row, document) &&
      isReleased(chargeOf(row, document), chargeOf(comparedBatch(row, now, followed(row)), corrected)),
  );
  const keep = () => save(compared(() => []));
  const correct = () => save(wasWrong);
  if (released[0]) {
    // A single group lets the buttons name the contents, as in “THEY HOLD HARRIER”. Several groups
    // have no common text, so general words stand there.
    const [doubt] = doubts.length === 1 ? doubts : [];
    const warned = released.map((row) => {
      const rounds = roundsText(row);
      return `“${batchName(row, document)}”${rounds && ` (${rounds})`}: ${tooMuchNotice(row, document)}`;
    });
    dialogs.show({
      title: 'What is in these rounds?',
      message: [
        doubt ? `By the record, you loaded ${loaded}.` : ['By the record, you loaded', ...each].join('\n• '),
        ...warned,
        'Which is in them? What the load has from now on changes no round.',
      ].join('\n\n'),
      buttons: [
        { label: 'KEEP EDITING', look: 'cancel' },
        { label: `THEY HOLD ${doubt?.former.toUpperCase() ?? 'WHAT WAS RECORDED'}`, onPress: keep },
        {
          label: `THEY HOLD ${doubt?.latter.toUpperCase() ?? 'WHAT I CORRECTED'}`,
          look: 'destructive',
          onPress: correct,
        },
      ],
    });
    return;
  }
  // True once a doubtful part is empty in its row: then only the load spoke of it, and the
  // sentence must not claim more.
  const isOnlyOfLoad = inDoubt.some((row) =>
    PARTS.some((part) => followed(row).includes(part) && !row[part]),
  );
  const doubtful = inDoubt.filter(cautionOf);
  // Tells the caution of the first batch only, however many are named before it.
  const warning = doubtful[0]
    ? ` Then ${nameOf(doubtful)} may not be safe to fire. ${cautionOf(doubtful[0])}`
    : '';
  dialogs.show({
    title: 'Was this load changed?',
    message: `${isOnlyOfLoad ? 'By what the load said until now, you' : 'You'} loaded ${loaded}. If you load it otherwise from now on, those rounds keep that. If only the record was wrong, theirs becomes ${becomes}, too.${warning}`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'IT WAS CHANGED', onPress: keep },
      { label: 'ONLY THE RECORD WAS WRONG', onPress: correct },
    ],
  });
}

/**
 * Three batches are still named, four become “4 batches”.
 */
const MOST_NAMED = 3;

/** How much the rounds of a batch may hold, with what that is held to. */
const chargeOf = (row: ReloadBatchRow, document: LocalData): [grains: number, known: KnownCharge] => [
  heldIn(row).grains,
  knownForRounds(row, document),
];
