import { powderKinship } from '../../../records/charges/names/powder-names';
import { isAmong, isCalled } from '../../../records/parts/part-names';
import { bareName } from '../../../shared/words';
import type { FixedRecipe } from '../records/plan-types';

export type Powder = Pick<FixedRecipe, 'powderManufacturer' | 'powderName'>;

/** Some makers stand in the names of their powders already. */
export function powderText({ powderManufacturer, powderName }: Powder): string {
  const [maker, name] = [powderManufacturer.trim(), powderName.trim()];
  return name.toLowerCase().startsWith(`${maker.toLowerCase()} `) ? name : `${maker} ${name}`.trim();
}

/** A maker has many powders, each with a maximum of its own. */
export const isNamed = ({ powderName }: Powder): boolean => powderName.trim() !== '';

/** Spaces and hyphens make no other powder, and neither does a maker that only one of the two names. */
export function isSamePowder(one: Powder, other: Powder): boolean {
  const isMakerOpen = [one, other].some(({ powderManufacturer }) => bareName(powderManufacturer) === '');
  return (
    bareName(powderText(one)) === bareName(powderText(other)) ||
    (isMakerOpen && bareName(one.powderName) === bareName(other.powderName))
  );
}

/** All names of each powder that was renamed, today's first: plans keep the one that they were made with. */
export type PowderNames = readonly (readonly string[])[];

/** A powder as the cabinet calls it by now, where it was renamed since; its maker may stand in front, here or there. */
export function powderByNow(powder: Powder, powders: PowderNames = []): Powder {
  const name = powderText(powder);
  const found =
    powders.find((names) => name && isAmong(names, name)) ??
    powders.find((names) => name && names.some((each) => isCalled(each, name)));
  const byNow = found?.[0];
  return byNow === undefined || byNow === name ? powder : { powderManufacturer: '', powderName: byNow };
}

/** Whether two names surely mean one powder, also where it got one of them since. */
export const isOnePowder = (one: Powder, other: Powder, powders?: PowderNames): boolean =>
  [
    [one, other],
    [powderByNow(one, powders), powderByNow(other, powders)],
  ].some(([a, b]) => powderKinship(powderText(a!), powderText(b!)) === 'same');

/** Whether a powder may go down in a record by this name: its own, one with its maker, or one that it got since or had before. */
export const isNameOf = (written: string, powder: string, powders?: PowderNames): boolean => {
  const byNow = (powderName: string) =>
    powderText(powderByNow({ powderManufacturer: '', powderName }, powders));
  return isCalled(powder, written) || isCalled(byNow(powder), byNow(written));
};

/** A recipe with its powder as that is called by now. */
export function withPowderByNow<Plan extends { fixedRecipe: FixedRecipe }>(
  plan: Plan,
  powders?: PowderNames,
): Plan {
  const powder = powderByNow(plan.fixedRecipe, powders);
  return powder === plan.fixedRecipe ? plan : { ...plan, fixedRecipe: { ...plan.fixedRecipe, ...powder } };
}
