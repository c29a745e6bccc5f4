import { readNumber, roundTo } from '../../shared/numbers';
import { METRES_PER_YARD, MIL_PER_MOA } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { inDecimals } from '../../ui/form/typed-number';
import type { ClickUnit } from '../record-types';
import {
  clickText,
  isCommonClick,
  MANUAL_SCOPE_CLICK_CHOICES,
  markedClick,
  readClickUnit,
} from '../rifle/scope-click';
import { doubtOf } from './plausible';

/** At 100 m. */
const MIL_PER_CM = 0.1;

/** Why no turret could have this click, whoever says so. */
export const turretDoubt = (clickValue: number, unit: ClickUnit): Doubt | undefined =>
  doubtOf(unit === 'mil' ? 'clickMil' : 'clickMoa', clickValue);

/** Only red dots and old hunting scopes click so coarsely in MOA. */
const COARSE_MOA = 0.5;

/** A click is also doubtful where turrets have it in the other unit only: 0.1 MOA is hardly a third of 0.1 MRAD. */
export function clickDoubt(clickValue: number, unit: ClickUnit): Doubt | undefined {
  const doubt = turretDoubt(clickValue, unit);
  if (!doubt && unit === 'moa' && clickValue >= COARSE_MOA) return centimetreDoubt(clickValue);
  const other = unit === 'moa' ? 'mil' : 'moa';
  if (isCommonClick(unit, clickValue)) return doubt;
  if (!isCommonClick(other, clickValue))
    return doubt ?? printedDoubt(clickValue, unit) ?? yardDoubt(clickValue, unit);
  const meant = clickText(other, clickValue);
  const answer = { label: `CHANGE TO ${meant}`, enters: `${clickValue} ${other}` };
  // 1 where MRAD is chosen may be 1 cm at 100 m as well as 1 MOA.
  if (doubt?.instead) return { ...doubt, message: `${doubt.message} Or ${meant}?`, answer };
  return {
    message: `Few scopes click ${clickText(unit, clickValue)}, many ${meant}. Did you mean ${meant}?`,
    answer,
  };
}

/** Makers print 7 mm for 7.27, and 14 or 15 for 14.5. */
const PRINTED_RATIO = 0.04;

/** Turrets in MOA also say how far a click moves the hits at 100 m, in whole millimetres: read as it stands, that is some clicks off. */
function printedDoubt(clickValue: number, unit: ClickUnit): Doubt | undefined {
  if (unit !== 'mil') return undefined;
  const meant = MANUAL_SCOPE_CLICK_CHOICES.moa
    .map(({ value }) => Number(value))
    .find((moa) => Math.abs(clickValue / (moa * MIL_PER_MOA) - 1) < PRINTED_RATIO);
  if (!meant) return undefined;
  const click = clickText('moa', meant);
  const printedMm = roundTo((clickValue / MIL_PER_CM) * 10, 1);
  return {
    message: `Turrets that say “${printedMm} mm at 100 m” click in MOA, and that is rounded. Is it ${click}?`,
    answer: { label: `CHANGE TO ${click}`, enters: `${meant} moa` },
  };
}

/** A measured click is rounded. */
const SAME_RATIO = 0.02;

/** Whoever measures a turret at 100 yards, and reckons with 100 m, finds a good one 9 % short. */
function yardDoubt(clickValue: number, unit: ClickUnit): Doubt | undefined {
  const marked = markedClick({ clickUnit: unit, clickValue });
  const isOffBy = (ratio: number) => Math.abs(clickValue / marked / ratio - 1) < SAME_RATIO;
  const taken = isOffBy(METRES_PER_YARD)
    ? 'at 100 yards is taken for one at 100 m'
    : isOffBy(1 / METRES_PER_YARD)
      ? 'at 100 m is taken for one at 100 yards'
      : '';
  if (!taken) return undefined;
  const meant = clickText(unit, marked);
  return {
    message: `Hardly any turret of ${meant} is so far off, but a good one looks so where a target ${taken}. Is it ${meant}?`,
    instead: String(marked),
  };
}

/** "1 click = 1 cm / 100 m" stands on many a turret: in MOA, that 1 would give a third of the clicks. */
function centimetreDoubt(clickValue: number): Doubt {
  const mil = roundTo(clickValue * MIL_PER_CM, 6);
  const meant = clickText('mil', mil);
  return {
    message: `Few scopes click ${clickText('moa', clickValue)}. Does the turret say “${clickValue} cm at 100 m”, which is ${meant}?`,
    answer: { label: `CHANGE TO ${meant}`, enters: `${mil} mil` },
  };
}

/** By dots in mils many a reticle is called whose turrets click in MOA. */
const UNIT_IN_NAME: Readonly<Record<ClickUnit, RegExp>> = {
  mil: /\b(?:mrad|mils?)\b(?!\W*dot)/i,
  moa: /\bmoa\b/i,
};

/** Why a click looks wrong beside the name of its scope. */
export function scopeUnitDoubt(scope: string, clickValue: number, unit: ClickUnit): Doubt | undefined {
  const click = clickText(unit, clickValue);
  const [other] = UNIT_IN_NAME[unit === 'moa' ? 'mil' : 'moa'].exec(scope) ?? [];
  return click && other && !UNIT_IN_NAME[unit].test(scope)
    ? { message: `This scope is called “${other}”, and one click counts as ${click}. Is that right?` }
    : undefined;
}

/** "1 click = 1 cm / 100 m", "1/4 MOA per click" */
const OF_ONE_CLICK = /^\s*(?:1|one)\s+click\s*[=:]|(?:\bper|\ba|\/)\s*click\s*$/gi;

/** What "0.1 mil" or "1/4 moa" says in a field for the value alone, or "1 cm at 100 m", as leaflets put it. */
export function clickWithUnit(typed: string): { unit: ClickUnit; value: string } | undefined {
  const told = inDecimals(typed.replace(OF_ONE_CLICK, ''));
  const [, value = '', word = ''] = /^\s*([\d.,]+)\s*([a-z]+)\s*$/i.exec(told) ?? [];
  const unit = readClickUnit(word);
  return unit ? { unit, value } : clickAt100M(told);
}

/** What is left of "7 mm/100m" and "0.07 mils" where the unit was understood while somebody still typed it. */
const REST_OF_UNIT = /^\s*([\d.,]+)\s*(?:s|et(?:er|re)s?|\W*(?:[a-z]+\s+)?100\s*m)?\s*$/i;

/** The same, key by key: beside a unit that was understood before, the rest of it says nothing new. */
export function typedClick(typed: string): { unit?: ClickUnit; value: string } | undefined {
  const told = clickWithUnit(typed);
  const value = REST_OF_UNIT.exec(typed.replace(OF_ONE_CLICK, ''))?.[1];
  return told ?? (value && value !== typed.trim() ? { value } : undefined);
}

function clickAt100M(typed: string): ReturnType<typeof clickWithUnit> {
  const [, length = '', unit] =
    /^\s*([\d.,]+)\s*([cm])m(?:\W*(?:[a-z]+\s+)?100\s*m(?:et(?:er|re)s?)?)?\s*$/i.exec(typed) ?? [];
  const moved = readNumber(length);
  if (!moved) return undefined;
  return {
    unit: 'mil',
    value: String(roundTo(moved * MIL_PER_CM * (unit?.toLowerCase() === 'c' ? 1 : 0.1), 6)),
  };
}
