import { bareName } from '../../../shared/words';
import type { FixedRecipe } from '../records/plan-types';

export type Powder = Pick<FixedRecipe, 'powderManufacturer' | 'powderName'>;

export const powderText = ({ powderManufacturer, powderName }: Powder): string =>
  `${powderManufacturer.trim()} ${powderName.trim()}`.trim();

/** Spaces and hyphens make no other powder, and neither does a maker that only one of the two names. */
export function isSamePowder(one: Powder, other: Powder): boolean {
  const isMakerOpen = [one, other].some(({ powderManufacturer }) => bareName(powderManufacturer) === '');
  return (
    bareName(powderText(one)) === bareName(powderText(other)) ||
    (isMakerOpen && bareName(one.powderName) === bareName(other.powderName))
  );
}
