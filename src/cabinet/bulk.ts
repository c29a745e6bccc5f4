/*
 * Moves several records through one lifecycle action as a single confirmed change. Planning and
 * applying both run the same private function, which checks the selection, takes the records in
 * turn and returns a sealed plan together with the resulting document. Planning hands out only the
 * plan; applying works everything out again on the present document and hands out the data once
 * the tokens agree. An error at one record ends the whole run, and the caller gets no partly
 * changed document.
 */
import { getPersonalItem, type PersonalItemRef } from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import { personalItemAccountScopeHash } from '../document/items/tombstones';
import type { LocalData } from '../document/local-data';
import { recordFingerprint, requireIso } from '../shared/record-integrity';
import { sha256Text } from '../shared/sha256';
import { nowIso } from '../shared/times';
import { type AccountOptions, documentOfAccount } from './account-document';
import { confirmAgain, sealed } from './confirmed-plan';
import { afterPlan, type LifecycleAction, type LifecyclePlan, planLifecycleAction } from './lifecycle-plans';
import { selectionInOrder } from './selection';

export interface BulkLifecyclePlan {
  schemaVersion: 1;
  accountScopeHash: string;
  action: LifecycleAction;
  /**
   * Part of what the token stands for, so applying has to use this time again and not the clock.
   */
  changedAt: string;
  items: {
    target: PersonalItemRef;
    label: string;
    /**
     * Taken of the record as it stood before its own step, but after the steps of the records
     * ahead of it.
     */
    targetFingerprint: string;
    lifecyclePlan: LifecyclePlan;
  }[];
  cascades: false;
  token: string;
}

export interface BulkOptions extends AccountOptions {
  /** One time for all. */
  changedAt?: string;
}

export function planBulkLifecycleAction(
  document: LocalData,
  refs: readonly PersonalItemRef[],
  action: LifecycleAction,
  options: BulkOptions,
): BulkLifecyclePlan {
  // The resulting document is dropped here: a plan by itself changes nothing for the caller.
  return workedOut(document, refs, action, options).plan;
}

export function applyBulkLifecycleAction(
  document: LocalData,
  plan: BulkLifecyclePlan,
  { confirmedPlanToken, ...account }: AccountOptions & { confirmedPlanToken: string },
): { data: LocalData; plan: BulkLifecyclePlan } {
  // Only the targets, the action and the time are taken from the reviewed plan. The stored
  // lifecycle plans are not carried out; they count through the token, which must come out the
  // same.
  const { items, action, changedAt } = plan;
  const targets = items.map(({ target }) => target);
  const { data } = confirmAgain(
    plan,
    confirmedPlanToken,
    () => workedOut(document, targets, action, { ...account, changedAt }),
    {
      unconfirmed: 'The exact reviewed selection must be confirmed.',
      changed: 'A selected record or its linked-record scope changed. Review the selection again.',
    },
  );
  // The reviewed plan can be returned as it is, because the one just worked out has the same
  // token.
  return { data, plan };
}

/** Takes the records one after the other, each on the document that the one before left: the plan and its result. */
function workedOut(
  document: LocalData,
  refs: readonly PersonalItemRef[],
  action: LifecycleAction,
  options: BulkOptions,
): { plan: BulkLifecyclePlan; data: LocalData } {
  let data = documentOfAccount(document, options, 'record management');
  const targets = selectionInOrder(refs);
  if (targets.length === 0) throw new Error('Select at least one visible record.');
  // An empty time counts as none. A plan made at 10:00 and confirmed at 10:05 still says 10:00,
  // since applying passes the plan's own time; with a new time the token would differ and the
  // confirmation would fail.
  const changedAt = requireIso(options.changedAt || nowIso(), 'Record lifecycle time');
  const items = targets.map((target) => {
    // Read from the running document and not from the one passed in, so that a record shows what
    // earlier steps did to it.
    const item = getPersonalItem(data, target);
    const name = `${target.kind}:${target.id}`;
    if (!item) throw new Error(`Selected record is no longer available: ${name}.`);
    const isTrashed = lifecycleOf(item).state === 'trashed';
    if (action === 'trash' && isTrashed) throw new Error(`Selected record is already in Trash: ${name}.`);
    if (action === 'restore' && !isTrashed) {
      throw new Error(`Only records currently in Trash can be restored in this selection: ${name}.`);
    }
    const lifecyclePlan = planLifecycleAction(data, target, action);
    // The next record is planned on this result. The callback depends on map going through the
    // targets in order, so it can't be made parallel.
    data = afterPlan(data, lifecyclePlan, changedAt);
    return {
      target,
      label: lifecyclePlan.targetLabel,
      targetFingerprint: recordFingerprint(item),
      lifecyclePlan,
    };
  });
  const plan: BulkLifecyclePlan = {
    schemaVersion: 1,
    accountScopeHash: personalItemAccountScopeHash(options.accountId),
    action,
    changedAt,
    items,
    cascades: false,
    token: '',
  };
  // The token is made last, over the finished plan. The empty one above doesn't count, because
  // sealing leaves the token out of the digested text.
  return { plan: sealed(plan, (text) => `bulk-lifecycle-${sha256Text(text)}`), data };
}
