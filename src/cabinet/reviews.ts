/*
 * Words the questions that are asked before records are archived, trashed, restored or deleted for
 * good. The functions turn a finished plan, and what else is known of its records, into `Question`
 * objects; they show nothing and change nothing. Passages that don't apply are false, and one
 * helper drops them while joining the rest into a message. Deleting for good takes two questions,
 * to be asked in the order of the array. Two further helpers word what is new when a question has
 * to be asked again.
 */
import type { Question } from '../core/asking';
import { counted, listed as listedInLine } from '../shared/words';
import type { BulkLifecyclePlan } from './bulk';
import type { PermanentDeletionPlan } from './deletion/deletion';
import { type EmptyTrashPlan, emptyTrashLabels } from './deletion/empty-trash';
import type { LifecyclePlan } from './lifecycle-plans';

/**
 * Takes false so that callers can write `condition && text`; unfiltered, it would be printed as
 * the word. `paragraphs('A', false, 'B')` gives A and B with one blank line between them.
 */
const paragraphs = (...texts: (string | false)[]): string => texts.filter(Boolean).join('\n\n');

/**
 * Puts each label on its own line, whereas `listedInLine` is for names within a sentence.
 */
const listed = (labels: readonly string[]): string => labels.map((label) => `• ${label}`).join('\n');

/** `warnings`: what nobody is told any more of the rounds in these batches. */
const roundsText = (warnings: readonly string[]): string | false =>
  warnings.length > 0 &&
  paragraphs(
    'Are all of these rounds fired or taken apart? Nobody is warned of them from then on:',
    listed(warnings),
  );

/** What is new in a question that is asked again, because another phone has changed something of it meanwhile. */
export const askedAgain = (
  review: Question,
  news = 'Something of this has changed since you were asked. Look through it again.',
): Question => ({ ...review, message: paragraphs(news, review.message) });

/**
 * Three new linked records are still named one by one; from four on, only their number is told.
 */
const MOST_TOLD = 3;

/** The same of one record: what belongs to it by now, or where it is. */
export function newsOf(before: LifecyclePlan, now: LifecyclePlan): string | undefined {
  // Kind and id together make the key, so a record isn't taken for known because one of another
  // kind has the same id.
  const known = new Set(before.dependencies.map(({ item }) => `${item.kind} ${item.id}`));
  // Only additions are news. A linked record that has gone since then isn't mentioned.
  const added = now.dependencies.filter(({ item }) => !known.has(`${item.kind} ${item.id}`));
  if (added.length > 0) {
    const labels = added.map(({ label }) => label);
    const told = labels.length > MOST_TOLD ? counted(labels.length, 'linked record') : listedInLine(labels);
    return `New since you were asked: ${told}.`;
  }
  // Among changes of state, only a return to active is told. Otherwise the result is undefined,
  // and passing that to `askedAgain` brings in its general sentence, as a default applies to
  // undefined.
  return before.currentState !== now.currentState && now.currentState === 'active'
    ? 'It was restored since you were asked.'
    : undefined;
}

/**
 * Words the question about a single record. `stays` holds whole paragraphs that are shown for each
 * action, while `warnings` matter only on the way to Trash.
 */
export function lifecycleReview(
  plan: LifecyclePlan,
  stays: readonly string[],
  warnings: readonly string[] = [],
): Question {
  const { action, targetLabel, dependencies, activeSelectionChanges } = plan;
  // Restoring is asked about only what `stays` tells. That is the entire message, without the
  // record's name, so the caller has to supply it.
  if (action === 'restore') {
    return {
      title: 'Does this count after all?',
      message: paragraphs(...stays),
      confirm: 'RESTORE IT',
      cancel: 'LEAVE IT THERE',
    };
  }
  // The record's name comes first, then the question about its rounds, then what happens to links
  // and to the active selection.
  const message = paragraphs(
    targetLabel,
    action === 'trash' && roundsText(warnings),
    dependencies.length > 0 &&
      `${dependencies.length} linked record(s) will remain intact and will not be deleted.`,
    ...stays,
    activeSelectionChanges.length > 0 && 'This item is active; the active selection will be cleared.',
  );
  // Only the move to Trash is marked destructive; archiving gets a plain button.
  return action === 'trash'
    ? { title: 'Move item to Trash?', message, confirm: 'Move to Trash', isDestructive: true }
    : { title: 'Archive item?', message, confirm: 'Archive' };
}

/**
 * Asks once for a whole selection: each record is listed by name, but links and cleared selections
 * are told only as totals.
 */
export function bulkReview(
  { action, items }: BulkLifecyclePlan,
  stays: readonly string[],
  warnings: readonly string[] = [],
): Question {
  const count = items.length;
  let linked = 0;
  let cleared = 0;
  for (const { lifecyclePlan } of items) {
    // Adds up references, not distinct records: a record linked to two of the selected items
    // counts twice, which is why the message speaks of references.
    linked += lifecyclePlan.dependencies.length;
    cleared += lifecyclePlan.activeSelectionChanges.length;
  }
  // Begins with a space because it is appended directly to the sentence before it, and is empty
  // where nothing gets cleared.
  const selections = cleared > 0 ? ` ${cleared} active selection field(s) will be cleared.` : '';
  const message = paragraphs(
    listed(items.map(({ label }) => label)),
    action === 'trash' && roundsText(warnings),
    `Exact selection: ${count}. ${linked} linked record reference(s) remain intact; nothing cascades.${selections}`,
    ...stays,
  );
  return action === 'trash'
    ? {
        title: `Move ${count} selected record(s) to Trash?`,
        message,
        confirm: 'MOVE SELECTED TO TRASH',
        isDestructive: true,
      }
    : { title: `Restore ${count} selected record(s)?`, message, confirm: 'RESTORE SELECTED' };
}

/** A name alone doesn't tell that there is something new to be read. */
const unseenText = (changed: readonly string[]): string | false =>
  changed.length > 0 &&
  `Another phone changed this while it was moved to Trash, so read it first: ${changed.join(', ')}.`;

/** What is known of records that are to be deleted for good, beside their names. */
export interface KnownOfDeleted {
  /** Names of those that another phone has changed unseen. */
  changed: readonly string[];
  /**
   * Put into the middle of a sentence, after "no charge is compared with", so they need wording
   * that fits there.
   */
  maxima: readonly string[];
  /** Batches whose rounds may still be fired. */
  boxes: readonly string[];
  /**
   * Whole paragraphs, shown as they are, unlike the other lists, whose entries are set into a
   * sentence.
   */
  stays: readonly string[];
}
/**
 * The default for callers that know nothing more of the records: with four empty lists, no
 * paragraph is added.
 */
const NOTHING_KNOWN: KnownOfDeleted = { changed: [], maxima: [], boxes: [], stays: [] };

const maximaText = (maxima: readonly string[]): string | false =>
  maxima.length > 0 &&
  `From then on, no charge is compared with ${listedInLine(maxima)}. If that still holds, note it elsewhere first.`;

/**
 * Differs from `roundsText` in that it names the batches within the sentence and says that a later
 * maximum won't bring a warning either.
 */
const boxesText = (boxes: readonly string[]): string | false =>
  boxes.length > 0 &&
  `Are all rounds of ${listedInLine(boxes)} fired or taken apart? Nobody is warned of them from then on, whatever their maximum turns out to be.`;

/**
 * Unseen changes come first, since they ask to be read before anything is deleted. Entries may be
 * false, so the result has to go through `paragraphs`.
 */
const knownTexts = ({ changed, maxima, boxes, stays }: KnownOfDeleted) => [
  unseenText(changed),
  boxesText(boxes),
  maximaText(maxima),
  ...stays,
];

/**
 * Both questions list the same labels, so the user confirms the scope that was reviewed; with
 * three records the last button reads "EMPTY TRASH (3)". What is known of them stands only in the
 * first, and only the second is marked destructive.
 */
export function emptyTrashReviews(plan: EmptyTrashPlan, known = NOTHING_KNOWN): Question[] {
  const labels = emptyTrashLabels(plan);
  return [
    {
      title: `Review Empty Trash (${labels.length})`,
      message: paragraphs(
        listed(labels),
        ...knownTexts(known),
        'Only these cabinet records are in scope. Active and archived records are excluded. Linked history remains and no dependent record is cascaded.',
      ),
      confirm: 'CONTINUE',
    },
    {
      title: `EMPTY TRASH PERMANENTLY (${labels.length})?`,
      message: paragraphs(
        listed(labels),
        'This exact scope cannot be restored. Minimal deletion tombstones and retained historical evidence remain. Eligible private attachment files are considered only after the complete record snapshot is saved.',
      ),
      confirm: `EMPTY TRASH (${labels.length})`,
      isDestructive: true,
    },
  ];
}

/**
 * The second question doesn't name the record, so it makes sense only right after the first, which
 * does.
 */
export function deletionReviews(plan: PermanentDeletionPlan, known = NOTHING_KNOWN): Question[] {
  const { targetLabel, dependencies, preservedAuditReferences, attachments } = plan;
  // Each fact has a sentence for none as well, so the user reads that nothing was found instead of
  // missing a line. Later they are joined by single line breaks and so stay one paragraph.
  const facts = [
    dependencies.length > 0
      ? `${dependencies.length} linked record(s) remain intact.`
      : 'No linked live records were found.',
    preservedAuditReferences.length > 0
      ? `${preservedAuditReferences.length} immutable calibration/audit reference(s) remain readable.`
      : 'No immutable calibration/audit reference needs a tombstone snapshot.',
    attachments.length > 0
      ? `${attachments.length} attachment path(s) were reviewed. Eligible app-private regular files will be deleted only after the tombstone/live-item removal is persisted; shared, linked, outside-root or unsafe paths remain untouched.`
      : 'No attachment cleanup is required.',
  ];
  return [
    {
      title: 'Review permanent deletion',
      message: paragraphs(
        targetLabel,
        ...knownTexts(known),
        facts.join('\n'),
        'The live item will be removed and cannot be restored.',
      ),
      confirm: 'CONTINUE',
    },
    {
      title: 'DELETE PERMANENTLY?',
      message:
        'This removes the live item from My Workspace. Historical evidence and the minimal deletion tombstone remain.',
      confirm: 'DELETE PERMANENTLY',
      isDestructive: true,
    },
  ];
}
