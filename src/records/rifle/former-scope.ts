import type { RifleProfile } from '../record-types';
import { scopeAdjustmentSource } from './scope-click';

// A click belongs to the scope that it was entered for, also once that is off.

type Clicked = Pick<RifleProfile, 'scope' | 'clickUnit' | 'clickValue'>;

export type Scoped = Clicked &
  Partial<
    Pick<RifleProfile, 'manualClickUnit' | 'manualClickValue' | 'clickScope' | 'scopeAdjustmentSource'>
  >;

/** What an edited rifle keeps of whose click its own is. Beside a scope that is named, its owner was asked. */
export function clickScopeOf(before: RifleProfile, now: RifleProfile): string | undefined {
  const isOwn = (rifle: RifleProfile) => scopeAdjustmentSource(rifle) === 'manual';
  const isEntered =
    before.manualClickValue !== now.manualClickValue || before.manualClickUnit !== now.manualClickUnit;
  if (isEntered || (isOwn(now) && now.scope.trim())) return undefined;
  return before.clickScope || (isOwn(before) && before.scope.trim()) || undefined;
}

/** The scope of which a rifle has this click, on it or off; empty where somebody has entered another one. */
export function formerScopeOf(
  { clickUnit, clickValue }: Pick<Clicked, 'clickUnit' | 'clickValue'>,
  stored: Scoped | undefined,
): string {
  if (!stored || clickValue <= 0) return '';
  const { scope, clickScope = '', manualClickUnit, manualClickValue } = stored;
  const isOfScope = clickValue === stored.clickValue && clickUnit === stored.clickUnit;
  if (isOfScope && scope.trim()) return scope;
  return clickValue === manualClickValue && clickUnit === manualClickUnit ? clickScope : '';
}
