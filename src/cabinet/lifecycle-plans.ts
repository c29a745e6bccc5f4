import { withResultAfterAll } from '../calibration/shots/entry/after-all';
import { itemsOf, requireItem, withItems } from '../document/items/items';
import {
  type LifecycleState,
  type PersonalItemLifecycle,
  type PersonalItemRef,
  personalItemLabel,
} from '../document/items/kinds';
import { lifecycleOf, putAway } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { withRifle } from '../records/active-pair';
import { membersOf } from '../shared/stored-values';
import { nowIso } from '../shared/times';
import { sealed } from './confirmed-plan';
import { dependenciesFor, type PersonalItemDependency } from './dependencies';

export type LifecycleAction = 'archive' | 'trash' | 'restore';

/** What an action would do to one item. Its linked records always stay as they are. */
export interface LifecyclePlan {
  target: PersonalItemRef;
  targetLabel: string;
  action: LifecycleAction;
  currentState: LifecycleState;
  nextState: LifecycleState;
  dependencies: PersonalItemDependency[];
  activeSelectionChanges: ('activeRifleId' | 'activeLoadId')[];
  requiresConfirmation: boolean;
  preservesLinkedHistory: true;
  cascades: false;
  token: string;
}

export class LifecycleConfirmationRequiredError extends Error {
  override readonly name = 'LifecycleConfirmationRequiredError';

  constructor(readonly plan: LifecyclePlan) {
    super('This change needs confirmation against the current dependency plan.');
  }
}

export function planLifecycleAction(
  data: LocalData,
  { kind, id }: PersonalItemRef,
  action: LifecycleAction,
): LifecyclePlan {
  const target = { kind, id };
  const item = requireItem(data, target);
  const lifecycle = lifecycleOf(item);
  const nextState = stateAfter(action, lifecycle);
  const dependencies = dependenciesFor(data, target);
  const activeSelectionChanges = nextState === 'active' ? [] : selectionsLost(data, target);
  const needsReview = action === 'trash' || dependencies.length > 0 || activeSelectionChanges.length > 0;
  return sealed(
    {
      target,
      targetLabel: personalItemLabel(kind, membersOf(item), data),
      action,
      currentState: lifecycle.state,
      nextState,
      dependencies,
      activeSelectionChanges,
      requiresConfirmation: action !== 'restore' && needsReview,
      preservesLinkedHistory: true,
      cascades: false,
      token: '',
    },
    (text) => `lifecycle-${shortHash(text)}`,
  );
}

function stateAfter(action: LifecycleAction, { state, restoreTo }: PersonalItemLifecycle): LifecycleState {
  if (action === 'trash') return 'trashed';
  if (action === 'restore') return state === 'trashed' ? restoreTo : 'active';
  if (state === 'trashed') throw new Error('Restore this item from Trash before archiving it.');
  return 'archived';
}

/** The selections that can't stay once the item is put away; a rifle takes its load along. */
function selectionsLost(
  { activeRifleId, activeLoadId }: LocalData,
  { kind, id }: PersonalItemRef,
): LifecyclePlan['activeSelectionChanges'] {
  if (kind === 'rifle' && id === activeRifleId) {
    return activeLoadId ? ['activeRifleId', 'activeLoadId'] : ['activeRifleId'];
  }
  return kind === 'load' && id === activeLoadId ? ['activeLoadId'] : [];
}

/** FNV-1a over 32 bits: short, and only ever compared within one review. */
function shortHash(text: string): string {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i += 1) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  return (hash >>> 0).toString(36);
}

export interface LifecycleOptions {
  /** The token of the plan that the user confirmed. */
  confirmedPlanToken?: string;
  /** The time to stamp; now, unless several items share it. */
  at?: string;
}

export function applyLifecycleAction(
  data: LocalData,
  target: PersonalItemRef,
  action: LifecycleAction,
  { confirmedPlanToken, at = nowIso() }: LifecycleOptions = {},
): { data: LocalData; plan: LifecyclePlan } {
  const plan = planLifecycleAction(data, target, action);
  if (plan.requiresConfirmation && plan.token !== confirmedPlanToken) {
    throw new LifecycleConfirmationRequiredError(plan);
  }
  return { data: afterPlan(data, plan, at), plan };
}

/** The document once the plan is carried out. */
export function afterPlan(data: LocalData, plan: LifecyclePlan, at: string): LocalData {
  if (plan.nextState === plan.currentState) return data;
  const { kind, id } = plan.target;
  const items = itemsOf(data, kind).map((item) => (item.id === id ? putAway(item, plan, at) : item));
  const changed = { ...withItems(data, kind, items), updatedAt: at, pendingSync: true };
  if (kind === 'dopeRecord' && plan.nextState === 'active') return withResultAfterAll(changed, id, at);
  for (const selection of plan.activeSelectionChanges) changed[selection] = '';
  const { activeRifleId, activeLoadId, loads } = changed;
  const isMissing = plan.nextState === 'active' && kind === 'load' && activeLoadId === '';
  // Its rifle may be in use without a load since that was put away.
  return isMissing && loads.some((load) => load.id === id && load.rifleId === activeRifleId)
    ? withRifle(changed, activeRifleId)
    : changed;
}

const withAction =
  (action: LifecycleAction) => (data: LocalData, target: PersonalItemRef, options?: LifecycleOptions) =>
    applyLifecycleAction(data, target, action, options);

export const archivePersonalItem = withAction('archive');
export const trashPersonalItem = withAction('trash');
export const restorePersonalItem = withAction('restore');
