import type { LocalData } from '../../document/local-data';
import type { KnownCharge } from '../../records/charges/known-charge';
import { otherPrimerDoubt } from '../../records/charges/other-primer';
import type { nameDoubt } from '../../records/charges/words';
import {
  countedAbout,
  type Subject,
  writtenDoubt,
  writtenValueDoubt,
} from '../../records/charges/written-charges';
import { otherClickNotice } from '../../records/forms/rifle-saving';
import { takenNameDoubt } from '../../records/names/taken-name';
import { formerFirst } from '../../records/plausible/left-over';
import { clickDoubt, typedClick } from '../../records/plausible/plausible-click';
import { type LoadValues, valuesOfLoad } from '../../records/plausible/plausible-load';
import { bulletLengthDoubt, twistDoubt, twistFor } from '../../records/plausible/plausible-spin';
import { knownWeightDoubt } from '../../records/plausible/plausible-weight';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { clickToChoose, isCommonClick, readClickUnit, USUAL_CLICKS } from '../../records/rifle/scope-click';
import { asMeant, formerBarrelDoubt, formerClickDoubt } from '../../records/rounds/former-values';
import { measuredMean } from '../../reloading/batch/aggregate';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { knownForBatch } from '../../reloading/batch/known-rounds';
import { normalizeReloadRecordBatch } from '../../reloading/batch/repair-batch';
import { besideUsualDoubt, fieldDoubt, roundBeside, valueDoubt } from '../../reloading/editor/value-doubts';
import { builtInField } from '../../reloading/worksheet/fields';
import { isAsWritten } from '../../shared/numbers';
import { numberOr, type Stored, textOf } from '../../shared/stored-values';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { DoubtAmong, Draft, EditField } from './fields';
import type { EditKind } from './kinds/edit-kind';

// Fields whose values are judged beside others of their record, or beside other records.

/** One click of a turret, judged beside its unit, which an answer may change. */
export const clickOf = (field: EditField, unitKey: string): EditField => ({
  ...field,
  doubt: (value, rifle) => clickDoubt(numberOr(value, 0), clickUnitOf(rifle[unitKey])),
  alsoSets(entered): Draft {
    const told = typedClick(entered);
    return told ? { ...(told.unit && { [unitKey]: told.unit }), [field.key]: told.value } : {};
  },
});

/** Its unit asks for the click that goes with it. What was typed or is stored in that unit comes back. */
export const unitOfClick = (field: EditField, valueKey: string): EditField => ({
  ...field,
  alsoSets(entered, _document, { draft, item, earlier }): Draft {
    const typed = readTypedNumber(draft[valueKey] ?? '');
    if (entered === draft[field.key] || isCommonClick(clickUnitOf(entered), typed)) return {};
    const stored = entered === item[field.key] ? textOf(item[valueKey] || '') : '';
    const typedThen = earlier?.[field.key] === entered ? earlier?.[valueKey] : undefined;
    return { [valueKey]: typedThen ?? stored };
  },
});

const clickUnitOf = (value: unknown) => readClickUnit(textOf(value)) ?? 'moa';

/** The click that a rifle is dialled with: once it has one, it isn't saved without. */
export const ownClick = (field: EditField, unitKey: string): EditField => ({
  ...field,
  usual: (textOf) => USUAL_CLICKS[clickUnitOf(textOf(unitKey))],
  problemAmong: (value, typed, stored) =>
    value === null
      ? clickToChoose(clickUnitOf(typed[unitKey]), {
          clickUnit: clickUnitOf(stored[unitKey]),
          clickValue: numberOr(stored[field.key], 0),
        })
      : undefined,
});

/** A value that is judged beside the others of its load. */
export const ofLoad = (
  field: EditField,
  doubt: (value: number, load: LoadValues) => Doubt | undefined,
): EditField => ({
  ...field,
  doubt: (value, load) => doubt(numberOr(value, 0), valuesOfLoad(load)),
});

/** How long a batch's rounds are, beside those that were measured, and the usual ones of its load. */
export function ofRounds(
  stored: Stored,
  fieldKey: 'coal' | 'cbto' | 'case_length',
  field: EditField,
): EditField {
  const measured = builtInField(fieldKey)!;
  const batch = normalizeReloadRecordBatch(stored.recordV2);
  const mean = batch && measuredMean(batch, fieldKey);
  const isOther = (value: unknown) => typeof value === 'number' && mean !== null && !isAsWritten(value, mean);
  const told = `Measured: ${mean} mm. Cards and reports say that`;
  return {
    ...field,
    hint: isOther(stored[field.key]) ? `${told}.` : undefined,
    // Only beside its cartridge and the other lengths it is clear what else may have been meant.
    doubt: undefined,
    doubtAmong(value, item, document) {
      const known = knownForBatch(item as unknown as ReloadBatchRow, document);
      return (
        fieldDoubt(fieldKey, value, { ...item, ...roundBeside(known) }) ??
        (batch ? valueDoubt(measured, value, batch) : undefined) ??
        besideUsualDoubt(measured, value, known) ??
        (isOther(value)
          ? { message: `${told}, not ${value} mm.`, instead: String(mean), isBeside: true }
          : undefined)
      );
    },
  };
}

/** The click of a scope that another rifle has, too, is the same there. */
export const clickElsewhere: DoubtAmong = (_click, rifle, document) => {
  const message = otherClickNotice(rifle as unknown as RifleProfile, document);
  return message ? { message, isBeside: true } : undefined;
};

/** A value that may be left from what the load was until now. */
export const besideFormerLoad =
  (judge: (value: number, load: LoadProfile, stored?: LoadProfile) => Doubt | undefined): DoubtAmong =>
  (value, stored, document) => {
    const load = stored as unknown as LoadProfile;
    return judge(numberOr(value, 0), load, asMeant(formerOf(load, document), load, document));
  };

/** The same beside the other values of its load, where nothing is left from before. */
export const ofLoadOrFormer = (
  ofLoad: (value: number, load: LoadValues) => Doubt | undefined,
  ofFormer: Parameters<typeof besideFormerLoad>[0],
) => ({
  doubt: undefined,
  doubtAmong: ((value, load, document) =>
    formerFirst(
      besideFormerLoad(ofFormer)(value, load, document),
      ofLoad(numberOr(value, 0), valuesOfLoad(load)),
    )) satisfies DoubtAmong,
});

const formerOf = ({ id }: LoadProfile, { loads }: LocalData): LoadProfile | undefined =>
  loads.find((load) => load.id === id);

/** A primer, beside the one with which its load's charge was found. */
export const besideFormerPrimer: DoubtAmong = (primer, stored, document) => {
  const load = stored as unknown as LoadProfile;
  return otherPrimerDoubt(textOf(primer), load, formerOf(load, document));
};

/** A scope, beside the click that was entered for the former one. */
export const besideFormerScope: DoubtAmong = (scope, rifle, { rifles, components }) =>
  formerClickDoubt(
    { ...(rifle as unknown as RifleProfile), scope: textOf(scope) },
    rifles.find(({ id }) => id === rifle.id),
    components,
  );

/** A barrel's length, beside the velocities that were measured with it. */
export const besideVelocities: DoubtAmong = (value, rifle, { rifles, loads }) =>
  formerBarrelDoubt(
    { caliber: textOf(rifle.caliber), barrelLengthMm: numberOr(value, 0) },
    rifles.find(({ id }) => id === rifle.id),
    loads,
  );

/** A twist, beside the bullets that it has to spin. */
export const besideBullets: DoubtAmong = (value, rifle, { loads }) =>
  twistDoubt(numberOr(value, 0), rifle as unknown as RifleProfile, loads);

/** A bullet's weight, beside that of others of its name. */
export const besideKnownBullets: DoubtAmong = (value, stored, document) => {
  const load = { ...(stored as unknown as LoadProfile), bulletWeightGrains: numberOr(value, 0) };
  return knownWeightDoubt(load, document, formerOf(load, document));
};

/** A bullet's length, beside the twist of its rifle. */
export const besideTwist: DoubtAmong = (value, load, { rifles }) =>
  bulletLengthDoubt(numberOr(value, 0), valuesOfLoad(load), twistFor(load as unknown as LoadProfile, rifles));

/** A name that another record has already. */
export const notTaken =
  (kind: Parameters<typeof takenNameDoubt>[0], member: string, judge: DoubtAmong): DoubtAmong =>
  (name, item, document) =>
    judge(name, item, document) ?? takenNameDoubt(kind, { ...item, [member]: name }, document);

/** Names and notes are judged beside the charge that stands there now. */
export const besideCharge =
  (
    judge: typeof nameDoubt,
    knownOf: (item: Stored, document: LocalData) => KnownCharge,
    grainsIn = ({ powderChargeGrains }: Stored): number => numberOr(powderChargeGrains, 0),
  ): DoubtAmong =>
  (words, item, document) =>
    judge(textOf(words), {
      ...knownOf(item, document),
      ofLoad: grainsIn(item),
      isFound: !!item.grainsOfSome,
    });

type AboutOf = (item: Stored, document: LocalData) => Subject | undefined;

/** Such words, beside what is published. A value is read with its unit. */
export const besidePublished =
  (aboutOf: AboutOf, unitKey = '', title?: string): DoubtAmong =>
  (value, item, document) => {
    const about = aboutOf(item, document);
    const told = textOf(value);
    if (!about) return undefined;
    return unitKey
      ? writtenValueDoubt(told, { unit: item[unitKey], title: title ?? item.title }, about, document)
      : writtenDoubt(told, about, document);
  };

/** How a kind is told whose words may be about the rounds of one load. */
export const wordsAbout = (aboutOf: AboutOf): Pick<EditKind, 'wordsDoubt' | 'counted'> => ({
  wordsDoubt: besidePublished(aboutOf),
  counted(item, document, field) {
    const about = aboutOf(item, document);
    return about && countedAbout(about, document, field);
  },
});
