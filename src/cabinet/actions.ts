/*
 * Archives, trashes, restores and deletes records: it plans against the latest document, asks
 * where needed, checks that the answer still fits, commits, and only then informs editors, deletes
 * files and reports. Changes to one item go through `review` and need no account. Selections,
 * Empty Trash and permanent deletions go through `reviewed`, which stops without a verified
 * account or when that account changes. The document is read anew after the questions, since
 * another phone may have changed it while they were open. A plan's token ties what was agreed to
 * with what is applied.
 */
import { isConfirmed, type Notice, type Question } from '../core/asking';
import { findItem } from '../document/items/items';
import { type PersonalItemRef, personalItemLabel } from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { ownerNames } from '../document/owner-addresses';
import { accountLocalDataKey } from '../document/storage/stored-keys';
import type { Dialogs } from '../platform/dialogs';
import { withRoundsSpent } from '../reloading/batch/spent-rounds';
import { errorText } from '../shared/error-text';
import { applyBulkLifecycleAction, planBulkLifecycleAction } from './bulk';
import { boxesAmong, maximaGoneWith, notToFireAmong } from './charge-limits';
import {
  type AttachmentCleanupEntry,
  type DeletePrivateFile,
  executePrivateAttachmentCleanup,
} from './deletion/attachments';
import {
  type DeletionAccount,
  permanentlyDeletePersonalItem,
  planPermanentPersonalItemDeletion,
} from './deletion/deletion';
import {
  applyEmptyCabinetTrash,
  planEmptyCabinetTrash,
  retainEmptyTrashAttachmentFiles,
} from './deletion/empty-trash';
import {
  applyLifecycleAction,
  type LifecycleAction,
  type LifecyclePlan,
  planLifecycleAction,
} from './lifecycle-plans';
import {
  askedAgain,
  bulkReview,
  deletionReviews,
  emptyTrashReviews,
  type KnownOfDeleted,
  lifecycleReview,
  newsOf,
} from './reviews';
import { whatReturns } from './what-returns';
import { whatStays } from './what-stays';

/**
 * The document and the account behind these functions may change while a question is open, so both
 * are looked up again after the answer.
 */
export interface CabinetPorts {
  documents: {
    latest(): LocalData;
    /** True only when the phone's storage holds the change; it tells the user when not. */
    commit(change: (current: LocalData) => LocalData): boolean;
    /**
     * Names the record that is open; it has to be the verified account's own before a reviewed
     * change is applied.
     */
    recordKey(): string | null;
  };
  /**
   * Null without a verified account; `reviewed` then shows a notice and plans nothing.
   */
  verifiedAccountId(): string | null;
  /** The e-mail address as it was typed to sign in. */
  signInEmail(): string;
  /** The revision of the server's record as it last came; 0 before it has. */
  serverRevision(): number;
  dialogs: Dialogs;
  /** The app's own folders: the only ones whose files may be deleted. */
  appPrivateRoots: readonly string[];
  /**
   * Called only after the save without the record has gone through.
   */
  deletePrivateFile: DeletePrivateFile;
  /** Tells where these records are now. */
  report(statusLine: string, refs: readonly PersonalItemRef[]): void;
  /** These were put away, restored or deleted: an editor that shows one of them closes. */
  itemsChanged(refs: readonly PersonalItemRef[]): void;
}

/** A change that needs the account's consent: how it is planned, reviewed and applied, and what is said when not. */
interface ReviewedChange<Plan> {
  signInRequired: string;
  /**
   * Shown when `plan` throws; its message is handed on as the fallback for the error's own text.
   */
  unavailable: Notice;
  accountChanged: Notice;
  /**
   * May throw, which means that there is nothing to review.
   */
  plan(document: LocalData, account: DeletionAccount): Plan;
  /**
   * At least one question, asked in this order; each must be agreed to.
   */
  reviews(plan: Plan): Question[];
  /**
   * Must throw where the document no longer fits the plan: that is what makes `reviewed` ask
   * again.
   */
  apply(document: LocalData, plan: Plan, account: DeletionAccount): LocalData;
}

/** Where one item is after its action. */
const NOW: Record<LifecycleAction, string> = {
  archive: 'is archived now.',
  trash: 'is in Trash now. It can be restored.',
  restore: 'is restored.',
};

/**
 * Marks the rounds of these batches as spent. With no ids the document comes back as the same
 * object.
 */
const withRoundsGone = (document: LocalData, batchIds: readonly string[]): LocalData =>
  batchIds.length > 0 ? withRoundsSpent(document, batchIds, { areSpent: true, inTrash: true }) : document;

/** What the cabinet and the item editor can do to the records. Nothing happens that the user didn't confirm. */
export function createCabinetActions(ports: CabinetPorts) {
  const { documents, dialogs } = ports;
  // A review that has its own `cancel` keeps it, because it is spread last.
  const agreed = (review: Question) => isConfirmed(dialogs, { cancel: 'Cancel', ...review });

  // Made before planning and handed to both `plan` and `apply`, so a name that changes in the
  // settings during the questions doesn't alter the account between the two.
  function accountOf(accountId: string): DeletionAccount {
    return {
      accountId,
      accountAliases: [ports.signInEmail(), ...ownerNames(documents.latest().settings)],
      appPrivateRoots: ports.appPrivateRoots,
    };
  }

  // Both must hold: the verified account could be the same while the open record is another's, and
  // the change would then land in the wrong record.
  const isStillOpen = (accountId: string): boolean =>
    ports.verifiedAccountId() === accountId && documents.recordKey() === accountLocalDataKey(accountId);

  /**
   * Plans, asks, and applies what was reviewed: the plan, once the phone's storage holds the result. Where another phone has changed
   * something of it meanwhile, the question was about something else, and is asked again.
   */
  async function reviewed<Plan>(change: ReviewedChange<Plan>, isAgain = false): Promise<Plan | null> {
    const accountId = ports.verifiedAccountId();
    if (!accountId) {
      dialogs.show({ title: 'Sign-in required', message: change.signInRequired });
      return null;
    }
    const account = accountOf(accountId);
    let plan: Plan;
    try {
      plan = change.plan(documents.latest(), account);
    } catch (error) {
      const { title, message } = change.unavailable;
      dialogs.show({ title, message: errorText(error, message) });
      return null;
    }
    // The cast rests on each change giving at least one question; an empty list would put
    // undefined in the place of the first.
    const [first, ...others] = change.reviews(plan) as [Question, ...Question[]];
    // Only the first question says that something has changed; the others follow as in the first
    // round.
    for (const review of [isAgain ? askedAgain(first) : first, ...others]) {
      if (!(await agreed(review))) return null;
    }
    // Checked after the last answer, with no wait from here to the commit, so the account can't
    // change in between.
    if (!isStillOpen(accountId)) {
      dialogs.show(change.accountChanged);
      return null;
    }
    let applied: LocalData;
    try {
      applied = change.apply(documents.latest(), plan, account);
    } catch {
      // Starts over with a new account, plan and questions. This ends when the user declines, no
      // plan can be made, the account changes or the plan can be applied.
      return reviewed(change, true);
    }
    // The result was worked out from the latest document in this same turn, so the one that
    // `commit` passes in isn't used. Null after a failed save keeps the callers from deleting
    // files or reporting success.
    return documents.commit(() => applied) ? plan : null;
  }

  /** `goneIds`: batches of which its owner has read, and said by that, that none of their rounds are left. */
  function carryOut(plan: LifecyclePlan, goneIds: readonly string[] = []): void {
    const { target, action, targetLabel } = plan;
    const options = { confirmedPlanToken: plan.token };
    // Works on the document that `commit` hands in. The action comes first, so the rounds are
    // marked on a batch that is already in Trash.
    const change = (current: LocalData) =>
      withRoundsGone(applyLifecycleAction(current, target, action, options).data, goneIds);
    // `commit` has told the user of a failed save, so nothing is added here.
    if (!documents.commit(change)) return;
    ports.itemsChanged([target]);
    ports.report(`${targetLabel} ${NOW[action]}`, [target]);
  }

  /** Carries out what was agreed to, or asks again once that is something else. */
  async function review(plan: LifecyclePlan, before?: LifecyclePlan): Promise<void> {
    const { target, action, targetLabel } = plan;
    const document = documents.latest();
    // Kept until the answer: the ids in it are the batches whose rounds count as gone once the
    // user agrees.
    const asked = action === 'trash' ? notToFireAmong(document, [target]) : [];
    const warnings = asked.map(({ warning }) => warning);
    const stays = action === 'restore' ? whatReturns(document, [plan]) : whatStays(document, [target]);
    const question = lifecycleReview(plan, stays, warnings);
    if (!(await agreed(before ? askedAgain(question, newsOf(before, plan)) : question))) return;
    let now: LifecyclePlan;
    try {
      // Planned anew, because the document may have changed while the question was open.
      now = planLifecycleAction(documents.latest(), target, action);
    } catch (error) {
      const isGone = !findItem(documents.latest(), target);
      const message = isGone ? `“${targetLabel}” isn’t in your record any more.` : errorText(error, '');
      dialogs.show({ title: 'Nothing to do any more', message });
      return;
    }
    // Another phone may have done the same already; then there is nothing left to ask about.
    const isDone = now.nextState === now.currentState;
    // An equal token means that the user has read what holds now. A different one leads to a new
    // question only if the change still needs one: a rifle with 4 linked records when asked and 5
    // by now is asked about again, with the plan that was read as `before`.
    if (now.token === plan.token || isDone || !now.requiresConfirmation) {
      carryOut(
        now,
        asked.map(({ id }) => id),
      );
    } else await review(now, plan);
  }

  /** Deletes the files of records that are gone from the saved document, and says what became of them. */
  async function cleanUp(
    attachments: readonly AttachmentCleanupEntry[],
    { kept, stopped }: { kept: string; stopped: string },
  ): Promise<string> {
    // The records are already gone from the saved document, so a failure here must not look like a
    // failed deletion. It is shown and returned as text, and the caller goes on to report.
    try {
      const counts = await executePrivateAttachmentCleanup(attachments, ports.deletePrivateFile);
      return `${counts.deleted} app-private attachment file(s) deleted; ${counts.alreadyMissing} already absent; ${counts.blockedUntouched} blocked/reference-held file(s) ${kept}.`;
    } catch (error) {
      const message = `${stopped}, but attachment cleanup stopped safely: ${errorText(error, 'Native file validation or deletion failed.')}`;
      dialogs.show({ title: 'Attachment cleanup stopped', message });
      return message;
    }
  }

  /** Above the server's record and every deletion so far, so that the latest deletion always wins. */
  function nextRevision(document: LocalData): number {
    // With the server at 7 and no tombstones the result is 8; with tombstones 8 and 9 it is 10.
    const deletions = document.personalItemTombstones ?? [];
    return (
      1 + deletions.reduce((highest, { revision }) => Math.max(highest, revision), ports.serverRevision())
    );
  }

  /** The names of records that another phone has changed while they were put away here. */
  const changedUnseen = (targets: readonly PersonalItemRef[]): string[] =>
    targets.flatMap((target) => {
      const document = documents.latest();
      const item = findItem(document, target);
      // A record that isn't found or has nothing unseen gives an empty list, which `flatMap`
      // leaves out.
      return item && lifecycleOf(item).unseen ? personalItemLabel(target.kind, { ...item }, document) : [];
    });

  // Reads the latest document, which is still the planned one, as `reviewed` doesn't wait between
  // planning and building the questions.
  const knownOf = (targets: readonly PersonalItemRef[]): KnownOfDeleted => ({
    changed: changedUnseen(targets),
    maxima: maximaGoneWith(documents.latest(), targets),
    boxes: boxesAmong(documents.latest(), targets),
    stays: whatStays(documents.latest(), targets),
  });

  return {
    /** Fails with a sentence when the action can't be planned. Returns before the user has answered. */
    applyLifecycleChange(target: PersonalItemRef, action: LifecycleAction): void {
      const plan = planLifecycleAction(documents.latest(), target, action);
      // Even a change that needs no confirmation is asked about when `whatReturns` finds
      // something. `review` is left running, so the caller doesn't learn the answer.
      if (plan.requiresConfirmation || whatReturns(documents.latest(), [plan]).length > 0) void review(plan);
      else carryOut(plan);
    },

    async confirmBulkLifecycle(
      refs: readonly PersonalItemRef[],
      action: 'trash' | 'restore',
    ): Promise<boolean> {
      // Filled by `reviews` and read by `apply`. Each new round of questions overwrites it, so
      // rounds count as gone only for batches that the last one warned of.
      let asked: ReturnType<typeof notToFireAmong> = [];
      const plan = await reviewed({
        signInRequired: 'Record changes require a verified TallowVane account.',
        unavailable: {
          title: 'Selection unavailable',
          message: 'The selected records could not be reviewed.',
        },
        accountChanged: {
          title: 'Account changed',
          message: 'The reviewed selection was not applied. Review it in the current account.',
        },
        plan: (document, account) => planBulkLifecycleAction(document, refs, action, account),
        reviews(bulkPlan) {
          const document = documents.latest();
          asked = action === 'trash' ? notToFireAmong(document, refs) : [];
          const warnings = asked.map(({ warning }) => warning);
          const stays =
            action === 'restore'
              ? whatReturns(
                  document,
                  bulkPlan.items.map(({ lifecyclePlan }) => lifecyclePlan),
                )
              : whatStays(document, refs);
          return [bulkReview(bulkPlan, stays, warnings)];
        },
        apply: (document, bulkPlan, account) =>
          withRoundsGone(
            applyBulkLifecycleAction(document, bulkPlan, { ...account, confirmedPlanToken: bulkPlan.token })
              .data,
            asked.map(({ id }) => id),
          ),
      });
      if (!plan) return false;
      const targets = plan.items.map(({ target }) => target);
      ports.itemsChanged(targets);
      const count = plan.items.length;
      ports.report(
        action === 'trash'
          ? `${count} record(s) saved in Trash. Linked history remains intact.`
          : `${count} record(s) restored in one confirmed local save.`,
        targets,
      );
      return true;
    },

    async confirmEmptyTrash(): Promise<boolean> {
      const plan = await reviewed({
        signInRequired: 'Empty Trash requires a verified TallowVane account.',
        unavailable: {
          title: 'Empty Trash unavailable',
          message: 'Trash could not be reviewed safely.',
        },
        accountChanged: {
          title: 'Account changed',
          message: 'The reviewed Trash scope was not applied. Review it in the current account.',
        },
        // The first tombstone gets this revision and later ones count up from it, so it has to be
        // above all that exist.
        plan: (document, account) =>
          planEmptyCabinetTrash(document, { ...account, startingRevision: nextRevision(document) }),
        reviews: (trashPlan) =>
          emptyTrashReviews(trashPlan, knownOf(trashPlan.items.map(({ target }) => target))),
        apply: (document, trashPlan, account) =>
          applyEmptyCabinetTrash(document, trashPlan, {
            ...account,
            confirmedReviewToken: trashPlan.token,
            confirmedFinalToken: trashPlan.finalConfirmationToken,
          }).data,
      });
      if (!plan) return false;
      const targets = plan.items.map(({ target }) => target);
      ports.itemsChanged(targets);
      const attachments = plan.items.flatMap((item) => item.attachments);
      // The files stay on the phone and pass through `cleanUp` only to be counted: one batch with
      // a photo gives 0 deleted and 1 blocked.
      const summary = await cleanUp(retainEmptyTrashAttachmentFiles(attachments), {
        kept: 'retained',
        stopped: 'Records were durably removed',
      });
      ports.report(
        `${plan.items.length} Trash record(s) permanently removed in one confirmed local save. ${summary}`,
        targets,
      );
      // True even when the cleanup stopped, as the records are removed by then.
      return true;
    },

    async confirmPermanentDeletion(target: PersonalItemRef): Promise<void> {
      const plan = await reviewed({
        signInRequired: 'Permanent deletion requires a verified TallowVane account.',
        unavailable: {
          title: 'Permanent deletion unavailable',
          message: 'The deletion plan could not be prepared.',
        },
        accountChanged: {
          title: 'Permanent deletion stopped',
          message: 'The signed-in account changed after review. Review deletion again.',
        },
        // When the questions are asked again, the revision is worked out again too, from the
        // document as it is by then.
        plan: (document, account) =>
          planPermanentPersonalItemDeletion(document, target, {
            ...account,
            revision: nextRevision(document),
          }),
        reviews: (deletionPlan) => deletionReviews(deletionPlan, knownOf([deletionPlan.target])),
        apply: (document, deletionPlan, account) =>
          permanentlyDeletePersonalItem(document, deletionPlan, {
            ...account,
            confirmedPlanToken: deletionPlan.token,
          }).data,
      });
      // Without a saved deletion the files must stay, as the record still refers to them.
      if (!plan) return;
      ports.itemsChanged([target]);
      const summary = await cleanUp(plan.attachments, {
        kept: 'left untouched',
        stopped: 'Live item deleted',
      });
      ports.report(`Item permanently deleted. Immutable history remains available. ${summary}`, [target]);
    },
  };
}
