import { RADIANS_PER_MOA, wholeClicks } from '../../ballistics/angles';
import { turretText } from '../../ballistics/dial-text';
import type { RifleProfile } from '../../records/record-types';
import { clickTextOf } from '../../records/rifle/scope-click';
import { remembered } from '../../shared/remembered';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { EditField } from './fields';

const DIRECTIONS: Readonly<Record<string, readonly [positive: string, negative: string]>> = {
  elevationMoa: ['UP', 'DOWN'],
  windMoa: ['RIGHT', 'LEFT'],
};

/** The fields that tell an angle also as it is dialled on this rifle. Each stays the same object, as `withUnit` has it. */
export const toldInClicks = remembered((rifle: RifleProfile) =>
  remembered((field: EditField): EditField => {
    const directions = DIRECTIONS[field.key];
    if (!directions) return field;
    const inClicks = (typed: string) => {
      const clicks = wholeClicks((readTypedNumber(typed) ?? Number.NaN) * RADIANS_PER_MOA, rifle);
      // An old hit may have been dialled in others.
      return Number.isFinite(clicks)
        ? `Clicks of ${clickTextOf(rifle)}: ${turretText(clicks, ...directions)}`
        : [];
    };
    return { ...field, note: (typed) => [inClicks(typed), field.note?.(typed) ?? []].flat().join(' · ') };
  }),
);
