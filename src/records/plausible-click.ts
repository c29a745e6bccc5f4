import type { Doubt } from '../ui/form/fields';
import { doubtOf } from './plausible';
import type { ClickUnit } from './record-types';
import { clickText, isCommonClick, readClickUnit } from './scope-click';

/** A click is also doubtful where turrets have it in the other unit only: 0.1 MOA is hardly a third of 0.1 MRAD. */
export function clickDoubt(clickValue: number, unit: ClickUnit): Doubt | undefined {
  const doubt = doubtOf('clickValue', clickValue);
  const other = unit === 'moa' ? 'mil' : 'moa';
  if (doubt || isCommonClick(unit, clickValue) || !isCommonClick(other, clickValue)) return doubt;
  const meant = clickText(other, clickValue);
  return {
    message: `Few scopes click ${clickText(unit, clickValue)}, many ${meant}. Did you mean ${meant}?`,
    answer: { label: `CHANGE TO ${meant}`, enters: `${clickValue} ${other}` },
  };
}

/** What "0.1 mil" says in a field for the value alone. */
export function clickWithUnit(typed: string): { unit: ClickUnit; value: string } | undefined {
  const [, value = '', word = ''] = /^\s*([\d.,]+)\s*([a-z]+)\s*$/i.exec(typed) ?? [];
  const unit = readClickUnit(word);
  return unit && { unit, value };
}
