/*
 * Deletes one item for good in two steps: a plan that describes the whole effect and carries a
 * token, then the deletion, which works the plan out again from the current document and goes on
 * only if token and content still agree. The deletion itself has two halves, taking the item out
 * of its list and writing a tombstone that keeps older copies from bringing it back. Both halves
 * are exported, so that several items can be removed in turn and their tombstones written
 * together. Documents go in and new ones come out; files are only listed for a later cleanup.
 */
import { ledgerFingerprint } from '../../calibration/ledger/ledger';
import { findItem, itemsOf, requireItem, withItems } from '../../document/items/items';
import { type PersonalItemRef, personalItemLabel } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { personalItemAccountScopeHash, personalItemIdHashForScope } from '../../document/items/tombstones';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { withFormer } from '../../records/names/former-records';
import { withRoundsAsLoaded } from '../../records/rounds/rounds-as-loaded';
import { recordFingerprint, requireIso } from '../../shared/record-integrity';
import { isSameContent } from '../../shared/same-content';
import { sha256Text } from '../../shared/sha256';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { type AccountOptions, documentOfAccount, isOwnedBy } from '../account-document';
import { auditReferences } from '../audit-references';
import { confirmAgain, sealed } from '../confirmed-plan';
import { dependenciesFor, type PersonalItemDependency } from '../dependencies';
import { type AttachmentCleanupEntry, planAppPrivateAttachmentCleanup } from './attachments';

/** Everything that deleting an item for good would do, and what it leaves alone. */
export interface PermanentDeletionPlan {
  schemaVersion: 1;
  /**
   * Digest of the plan's own text, so a plan with any other content gets another token.
   */
  token: string;
  target: PersonalItemRef;
  targetLabel: string;
  accountScopeHash: string;
  /**
   * Together with the scope hash and the kind, this is how a tombstone recognizes the item; the
   * plain id is not written there.
   */
  idHash: string;
  deletedAt: string;
  revision: number;
  /**
   * Changes with the item itself, for example when its notes are edited after the review.
   */
  targetFingerprint: string;
  dependencies: PersonalItemDependency[];
  /**
   * Covers the whole calibration history, so a new DOPE record makes the plan stale even if it has
   * nothing to do with the item.
   */
  preservedAuditFingerprint: string;
  preservedAuditReferences: string[];
  attachments: AttachmentCleanupEntry[];
  requiresSecondConfirmation: true;
  /**
   * Linked records are listed under dependencies but stay in the document.
   */
  cascades: false;
}

export interface DeletionAccount extends AccountOptions {
  /**
   * Has to be the same for planning and deleting, because the attachment list is worked out anew
   * and has to match.
   */
  appPrivateRoots?: readonly string[];
}

export interface DeletionOptions extends DeletionAccount {
  /** Above every revision that the server or an earlier deletion had. */
  revision: number;
  /**
   * Left out or empty, it becomes the current time.
   */
  deletedAt?: string;
}

export function planPermanentPersonalItemDeletion(
  document: LocalData,
  target: PersonalItemRef,
  options: DeletionOptions,
): PermanentDeletionPlan {
  return plannedDeletion(document, target, options).plan;
}

/**
 * Hands back the document along with the plan, so that the deletion starts from exactly the one
 * that the plan was worked out from.
 */
function plannedDeletion(document: LocalData, target: PersonalItemRef, options: DeletionOptions) {
  // Turns away fractions, NaN, zero, negative numbers and integers too large to be counted on
  // exactly.
  if (!Number.isSafeInteger(options.revision) || options.revision < 1) {
    throw new Error('Permanent deletion requires a positive monotonic revision.');
  }
  const owned = documentOfAccount(document, options, 'permanent deletion');
  return { plan: deletionPlan(owned, target, options), owned };
}

/** The plan for an item of a document that is the account's and in its normal form. */
export function deletionPlan(
  document: LocalData,
  { kind, id }: PersonalItemRef,
  options: DeletionOptions,
): PermanentDeletionPlan {
  const target = { kind, id };
  // Throws if the item is not there, so the checks below can rely on a record.
  const item = requireItem(document, target);
  if (lifecycleOf(item).state !== 'trashed') {
    throw new Error('DELETE PERMANENTLY is available only for an item already in Trash.');
  }
  const members = membersOf(item);
  // A photo review names its own owner, which can differ from the owner of the document checked
  // earlier.
  if (kind === 'reloadPhotoDraft' && !isOwnedBy(members.ownerUserId, options)) {
    throw new Error('The photo-review record belongs to another account.');
  }
  const accountScopeHash = personalItemAccountScopeHash(options.accountId);
  const plan: PermanentDeletionPlan = {
    schemaVersion: 1,
    token: '',
    target,
    targetLabel: personalItemLabel(kind, members, document),
    accountScopeHash,
    idHash: personalItemIdHashForScope(accountScopeHash, kind, id),
    deletedAt: requireIso(options.deletedAt || nowIso(), 'Permanent deletion time'),
    revision: options.revision,
    targetFingerprint: recordFingerprint(item),
    dependencies: dependenciesFor(document, target),
    preservedAuditFingerprint: ledgerFingerprint(document.calibration),
    preservedAuditReferences: auditReferences(document.calibration, target),
    attachments: planAppPrivateAttachmentCleanup(document, target, options.appPrivateRoots),
    requiresSecondConfirmation: true,
    cascades: false,
  };
  // Sealed last, when every field has its final value; the token is still empty in the text that
  // gets digested.
  return sealed(plan, (text) => `permanent-delete-${sha256Text(text)}`);
}

export interface DeletionResult {
  /** To be saved before any file is touched. */
  data: LocalData;
  plan: PermanentDeletionPlan;
  attachmentCleanup: AttachmentCleanupEntry[];
}

/**
 * Throws before anything is changed if the token is wrong or the plan no longer fits, and leaves
 * the given document as it was.
 */
export function permanentlyDeletePersonalItem(
  document: LocalData,
  plan: PermanentDeletionPlan,
  { confirmedPlanToken, ...account }: DeletionAccount & { confirmedPlanToken: string },
): DeletionResult {
  // Taken from the plan and not from the clock: a fresh time would make the recalculated plan
  // differ from the reviewed one each time.
  const { revision, deletedAt } = plan;
  const { owned } = confirmAgain(
    plan,
    confirmedPlanToken,
    () => plannedDeletion(document, plan.target, { ...account, revision, deletedAt }),
    {
      unconfirmed: 'Permanent deletion requires the exact second-confirmation plan token.',
      changed:
        'The item, dependencies or attachment plan changed after review. Review permanent deletion again.',
    },
  );
  const data = withTombstones(withoutItem(owned, plan), [plan], account);
  // Nothing has been deleted from storage at this point. The caller saves the data first and then
  // works through this list.
  return { data, plan, attachmentCleanup: plan.attachments };
}

/** The first half of a deletion: the item is gone, but an older copy could still bring it back. */
export function withoutItem(document: LocalData, { target, deletedAt }: PermanentDeletionPlan): LocalData {
  // Only the list of the target's kind is filtered, which is why linked records stay.
  const remaining = itemsOf(document, target.kind).filter(({ id }) => id !== target.id);
  // The former name is recorded from the document that still holds the item, before the shortened
  // list is put in place.
  const known = withItems(withFormer(document, target, deletedAt), target.kind, remaining);
  // Looked up in the original document, since the load is already missing from the one built
  // above. For other kinds there is no load to pass on.
  const load = target.kind === 'load' ? document.loads.find(({ id }) => id === target.id) : undefined;
  // Its rounds lie on the shelf, and what is published for their powder and bullet goes on to hold.
  return { ...withRoundsAsLoaded(known, load), updatedAt: deletedAt, pendingSync: true };
}

/** The second half: the deletions last, and are seen to have taken the items and nothing of the calibration history. */
export function withTombstones(
  document: LocalData,
  plans: readonly PermanentDeletionPlan[],
  { accountId }: AccountOptions,
): LocalData {
  const tombstones = plans.map(({ target: { kind }, accountScopeHash, idHash, deletedAt, revision }) => ({
    schemaVersion: 1,
    kind,
    accountScopeHash,
    idHash,
    deletedAt,
    revision,
  }));
  // New tombstones go behind those already there; a document without such a list starts with an
  // empty one.
  const personalItemTombstones = [...(document.personalItemTombstones ?? []), ...tombstones];
  // Normalizing is what applies the tombstones, so the checks below look at the document as it
  // will be after any later load.
  const data = normalizePersonalItemData({ ...document, personalItemTombstones }, { accountId });
  // Catches a tombstone that does not match its item, for instance because of a hash made for
  // another account.
  if (plans.some(({ target }) => findItem(data, target))) {
    throw new Error('Permanent-delete tombstone failed to suppress the live payload.');
  }
  // As the plans' fingerprints would tell, without digesting the whole history once more.
  if (!isSameContent(data.calibration, document.calibration)) {
    throw new Error('Permanent deletion would alter immutable calibration/audit evidence.');
  }
  return data;
}
