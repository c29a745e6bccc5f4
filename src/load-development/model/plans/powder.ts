import { bareName } from '../../../shared/words';
import type { FixedRecipe } from '../records/plan-types';

export type Powder = Pick<FixedRecipe, 'powderManufacturer' | 'powderName'>;

/** Some makers stand in the names of their powders already. */
export function powderText({ powderManufacturer, powderName }: Powder): string {
  const [maker, name] = [powderManufacturer.trim(), powderName.trim()];
  return name.toLowerCase().startsWith(`${maker.toLowerCase()} `) ? name : `${maker} ${name}`.trim();
}

/** Spaces and hyphens make no other powder, and neither does a maker that only one of the two names. */
export function isSamePowder(one: Powder, other: Powder): boolean {
  const isMakerOpen = [one, other].some(({ powderManufacturer }) => bareName(powderManufacturer) === '');
  return (
    bareName(powderText(one)) === bareName(powderText(other)) ||
    (isMakerOpen && bareName(one.powderName) === bareName(other.powderName))
  );
}
