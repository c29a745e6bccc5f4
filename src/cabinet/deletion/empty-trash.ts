/*
 * Deletes everything in Trash as one reviewed batch, built from the same plan and removal steps as
 * a single deletion. One internal function does the planning and the removal together: the planner
 * returns only its plan, while applying runs it again, checks that the plan is unchanged and
 * returns the resulting document. Two tokens are needed, one for the reviewed scope and one for
 * the final confirmation. The attachment list can then be passed through a helper that marks every
 * deletable file as kept.
 */
import { listedItems, requireItem } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  type PersonalItemRef,
  personalItemLabel,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { personalItemAccountScopeHash } from '../../document/items/tombstones';
import type { LocalData } from '../../document/local-data';
import { requireIso } from '../../shared/record-integrity';
import { sha256Text } from '../../shared/sha256';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { documentOfAccount } from '../account-document';
import { confirmAgain, sealed } from '../confirmed-plan';
import { selectionInOrder } from '../selection';
import type { AttachmentCleanupEntry } from './attachments';
import {
  type DeletionAccount,
  deletionPlan,
  type PermanentDeletionPlan,
  withoutItem,
  withTombstones,
} from './deletion';

export interface EmptyTrashPlan {
  schemaVersion: 1;
  accountScopeHash: string;
  deletedAt: string;
  /** The first record's; the others count on from it. */
  startingRevision: number;
  /**
   * In order of deletion. Each plan describes the document as the earlier ones left it, so they
   * can't be reordered or applied singly out of turn.
   */
  items: PermanentDeletionPlan[];
  labels: string[];
  cascades: false;
  token: string;
  /**
   * Derived from the review token, so it changes whenever the reviewed scope does.
   */
  finalConfirmationToken: string;
}

export interface EmptyTrashOptions extends DeletionAccount {
  startingRevision: number;
  deletedAt?: string;
}

export function planEmptyCabinetTrash(document: LocalData, options: EmptyTrashOptions): EmptyTrashPlan {
  return workedOut(document, options).plan;
}

export function applyEmptyCabinetTrash(
  document: LocalData,
  plan: EmptyTrashPlan,
  {
    confirmedReviewToken,
    confirmedFinalToken,
    ...account
  }: DeletionAccount & { confirmedReviewToken: string; confirmedFinalToken: string },
): { data: LocalData; plan: EmptyTrashPlan; attachmentCleanup: AttachmentCleanupEntry[] } {
  // Reused so that the second calculation gives the same revisions and time as the reviewed one;
  // only the document may make a difference.
  const { startingRevision, deletedAt } = plan;
  const { data } = confirmAgain(
    plan,
    confirmedReviewToken,
    () => {
      // Stands ahead of the recalculation, so a wrong final token ends the attempt before any
      // record is worked on.
      if (confirmedFinalToken !== plan.finalConfirmationToken) {
        throw new Error('Empty Trash requires the exact final irreversible confirmation.');
      }
      return workedOut(document, { ...account, startingRevision, deletedAt });
    },
    {
      unconfirmed: 'Empty Trash requires the exact reviewed scope confirmation.',
      changed: 'Trash contents or linked-record scope changed after review. Review Empty Trash again.',
    },
  );
  return { data, plan, attachmentCleanup: plan.items.flatMap(({ attachments }) => attachments) };
}

/** Deletes one record after the other, each from the document that the one before left: the plan and its result. */
function workedOut(
  document: LocalData,
  options: EmptyTrashOptions,
): { plan: EmptyTrashPlan; data: LocalData } {
  const { startingRevision } = options;
  // Zero, fractions and NaN are refused here, with a message about the batch and not about a
  // single record.
  if (!Number.isSafeInteger(startingRevision) || startingRevision < 1) {
    throw new Error('Empty Trash requires a positive starting deletion revision.');
  }
  // Reassigned by every step of the loop below, which is how one deletion sees the result of the
  // one before.
  let data = documentOfAccount(document, options, 'record management');
  // Settled once for the whole batch; reading the clock for each record could give them different
  // times.
  const deletedAt = requireIso(options.deletedAt || nowIso(), 'Empty Trash time');
  // The list is fixed before the first removal, in an order that does not depend on the steps that
  // follow.
  const targets = selectionInOrder(trashedItems(data));
  if (targets.length === 0) throw new Error('Trash contains no supported cabinet records.');

  const labels: string[] = [];
  const items = targets.map((target, i) => {
    // Has to come before the removal, since the record can't be found afterwards.
    labels.push(personalItemLabel(target.kind, membersOf(requireItem(data, target)), data));
    // Starting at 5, three records get the revisions 5, 6 and 7.
    const plan = deletionPlan(data, target, { ...options, deletedAt, revision: startingRevision + i });
    // Only the first half of a deletion. The tombstones follow together at the end, which saves
    // normalizing the document for every record.
    data = withoutItem(data, plan);
    return plan;
  });
  const reviewed = sealed(
    {
      schemaVersion: 1 as const,
      accountScopeHash: personalItemAccountScopeHash(options.accountId),
      deletedAt,
      startingRevision,
      items,
      labels,
      cascades: false as const,
      token: '',
    },
    (text) => `empty-trash-${sha256Text(text)}`,
  );
  // Made from the sealed token and added afterwards, so it is not part of the text that the review
  // token digests.
  const finalConfirmationToken = `empty-trash-final-${sha256Text(reviewed.token)}`;
  // Checks once, for all items together, that they are gone and that the calibration history is
  // unchanged.
  return { plan: { ...reviewed, finalConfirmationToken }, data: withTombstones(data, items, options) };
}

/**
 * Goes kind by kind through the cabinet kinds only; trashed records of other kinds are passed
 * over, and archived ones do not count.
 */
function trashedItems(document: LocalData): PersonalItemRef[] {
  return CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) =>
    listedItems(document, kind)
      .filter((item) => lifecycleOf(item).state === 'trashed')
      .map(({ id }) => ({ kind, id })),
  );
}

/**
 * A copy, so that a caller who sorts or shortens the list does not alter the plan.
 */
export function emptyTrashLabels({ labels }: EmptyTrashPlan): string[] {
  return [...labels];
}

/** Emptying the Trash keeps every file: the records could change while the files are deleted one by one. */
export function retainEmptyTrashAttachmentFiles(
  entries: readonly AttachmentCleanupEntry[],
): AttachmentCleanupEntry[] {
  // Entries with any other status are passed on as the same objects, with their own reason.
  return entries.map((entry) =>
    entry.status === 'eligible_after_filesystem_revalidation'
      ? {
          ...entry,
          status: 'blocked_still_referenced',
          reason:
            'Empty Trash retains attachment bytes because cabinet references can change while batch cleanup awaits native deletion.',
        }
      : entry,
  );
}
