import type { LocalData } from '../../document/local-data';
import { listPublishedG7Options } from '../../records/catalog/g7-options';
import { type KnownCharge, type nameDoubt, partDoubt, powderDoubt } from '../../records/known-charge';
import { clickDoubt, clickWithUnit } from '../../records/plausible-click';
import { type LoadValues, valuesOfLoad } from '../../records/plausible-load';
import type { CatalogReference, LoadProfile, RifleProfile } from '../../records/record-types';
import { catalogAdjustmentFromReference, clickText } from '../../records/scope-click';
import { type Subject, withUnit, writtenDoubt } from '../../records/written-charges';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { normalizeReloadRecordBatch } from '../../reloading/batch/repair-batch';
import { besideUsualDoubt, knownForBatch, valueDoubt } from '../../reloading/editor/value-doubts';
import { builtInField } from '../../reloading/worksheet/fields';
import { numberOr, type Stored, textOf } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import type { DoubtAmong, Draft, EditField } from './fields';

// Fields whose values are judged beside others of their record, or beside other records.

/** One click of a turret, judged beside its unit, which an answer may change. */
export const clickOf = (field: EditField, unitKey: string): EditField => ({
  ...field,
  doubt: (value, rifle) => clickDoubt(numberOr(value, 0), rifle[unitKey] === 'mil' ? 'mil' : 'moa'),
  alsoSets(entered): Draft {
    const told = clickWithUnit(entered);
    return told ? { [unitKey]: told.unit, [field.key]: told.value } : {};
  },
});

export const PART: Partial<EditField> = { doubt: (name) => partDoubt(textOf(name)) };
export const POWDER: Partial<EditField> = { doubt: (name) => powderDoubt(textOf(name)) };

/** A value that is judged beside the others of its load. */
export const ofLoad = (
  field: EditField,
  doubt: (value: number, load: LoadValues) => Doubt | undefined,
): EditField => ({
  ...field,
  doubt: (value, load) => doubt(numberOr(value, 0), valuesOfLoad(load)),
});

/** How long a batch's rounds are, beside those that were measured, and the usual ones of its load. */
export const ofRounds = (fieldKey: 'coal' | 'cbto', field: EditField): EditField => ({
  ...field,
  doubtAmong(value, item, document) {
    const measured = builtInField(fieldKey)!;
    const batch = normalizeReloadRecordBatch(item.recordV2);
    return (
      (batch ? valueDoubt(measured, value, batch) : undefined) ??
      besideUsualDoubt(measured, value, knownForBatch(item as unknown as ReloadBatchRow, document))
    );
  },
});

const ofFormer = (value: string, { canonicalName }: CatalogReference): Doubt => ({
  message: `${value} was published for ${canonicalName}. Is it right for this one, too?`,
});

/** Another scope than the published one, whose click still stands in the form. */
export function scopeDoubt(name: unknown, item: Stored): Doubt | undefined {
  const { catalogReferences, clickUnit, clickValue } = item as Partial<RifleProfile>;
  const scope = catalogReferences?.scope;
  const published = scope && catalogAdjustmentFromReference(scope, 'scope');
  const isItsClick = published?.clickUnit === clickUnit && published?.clickValue === clickValue;
  return published && isItsClick && name !== scope.canonicalName
    ? ofFormer(`${clickText(published.clickUnit, published.clickValue)} per click`, scope)
    : undefined;
}

/** The same of a bullet and its ballistic coefficient. */
export function otherBulletDoubt(name: string, item: Stored): Doubt | undefined {
  const { catalogReferences, bcG7 } = item as Partial<LoadProfile>;
  const projectile = catalogReferences?.projectile;
  if (!projectile || name === projectile.canonicalName) return undefined;
  const isItsG7 = listPublishedG7Options(projectile.publishedFacts).some(({ value }) => value === bcG7);
  return isItsG7 ? ofFormer(`G7 ${bcG7}`, projectile) : undefined;
}

/** Names and notes are judged beside the charge that stands there now. */
export const besideCharge =
  (judge: typeof nameDoubt, knownOf: (item: Stored, document: LocalData) => KnownCharge): DoubtAmong =>
  (words, item, document) =>
    judge(textOf(words), { ...knownOf(item, document), ofLoad: numberOr(item.powderChargeGrains, 0) });

/** Such words, beside what is published. A value is read with its unit. */
export const besidePublished =
  (aboutOf: (item: Stored, document: LocalData) => Subject | undefined, unitKey = ''): DoubtAmong =>
  (value, item, document) => {
    const about = aboutOf(item, document);
    const told = textOf(value);
    const words = unitKey ? withUnit(told, { unit: item[unitKey], title: item.title }) : told;
    return about && writtenDoubt(words, about, document.publishedCharges);
  };
