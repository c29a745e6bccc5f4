import { beyondMagazineText, excessOf, intoRiflingText } from '../../../records/rounds/length-doubts';
import { type AllUnits, onTargetText } from '../../../shared/units';
import { listed } from '../../../shared/words';
import { ofGroupsText } from '../../model/analysis/group-shots';
import { powderText } from '../../model/plans/powder';
import { isAsInRecipe } from '../../model/plans/round-lengths';
import type { DevelopmentRevision } from '../../model/records/plan-types';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { type DevelopmentQuantity, quantityText } from '../../model/values/quantity';

export type GridCell = readonly [label: string, value: string];

/** In its shortest form; "-" for what was not measured. */
export const twoDecimalText = (value: number | null | undefined): string =>
  Number.isFinite(value) ? String(Number(value!.toFixed(2))) : '-';

/** As it was entered, or the plain number of an older record. */
export function exactShown(
  quantity: DevelopmentQuantity | null | undefined,
  number: number | null | undefined,
  unit: string,
): string {
  return quantity ? quantityText(quantity) : `${twoDecimalText(number)} ${unit}`;
}

const NOT_ENTERED = 'Not entered';
const entered = (text: string): string => text || NOT_ENTERED;
/** "- mm" is none, and "-10 thou" a bullet that is seated into the rifling. */
export const isEntered = (text: string): boolean => text !== NOT_ENTERED && !text.startsWith('- ');
const withLot = (component: string, lot: string): string => (lot ? `${component} / ${lot}` : component);

/** How large the group of a test point counts by now, whatever was written down of it before; empty where nobody knows. */
export function groupText(result: DevelopmentPointResult, units: AllUnits): string {
  const { groupSizeMm, groupSizeMoa } = result;
  if (groupSizeMm !== null) return `group ${onTargetText(groupSizeMm, units)}${ofGroupsText(result)}`;
  return groupSizeMoa === null ? '' : `group ${twoDecimalText(groupSizeMoa)} MOA${ofGroupsText(result)}`;
}

/** What was the same for every test point, or in which steps it wasn't. */
export function recipeCells(revision: DevelopmentRevision): GridCell[] {
  const { fixedRecipe, steps } = revision;
  const { powderLot, primer, primerLot, brass, brassLot } = fixedRecipe;
  const { coal, cbto, jump, magazineMaxCoal, projectileLot } = fixedRecipe;
  const seated = steps.flatMap((step, i) => (isAsInRecipe(revision, step) ? [] : `step ${i + 1}`));
  const excess = excessOf(fixedRecipe);
  const jammed = intoRiflingText(excess);
  const inRounds = (text: string, tooLong = '') =>
    [text, tooLong, seated.length > 0 && isEntered(text) && `except in ${listed(seated)}`]
      .filter(Boolean)
      .join(', ');
  return [
    ['Powder / lot', withLot(entered(powderText(fixedRecipe)), powderLot)],
    ['Primer / lot', withLot(entered(primer), primerLot)],
    ['Brass / lot', withLot(entered(brass), brassLot)],
    ['Projectile lot', entered(projectileLot)],
    ['COAL', inRounds(exactShown(coal, fixedRecipe.coalMm, 'mm'), beyondMagazineText(excess))],
    ['CBTO', inRounds(exactShown(cbto, fixedRecipe.cbtoMm, 'mm'), cbto ? jammed : '')],
    ['Jump', inRounds(exactShown(jump, fixedRecipe.jumpThousandthsIn, 'thou'), cbto ? '' : jammed)],
    ['Magazine max COAL', exactShown(magazineMaxCoal, fixedRecipe.magazineMaxCoalMm, 'mm')],
  ];
}
