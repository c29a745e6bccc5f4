/*
 * Turns stored rifles, whose members may be missing, misnamed or of the wrong type, into
 * RifleProfile records. Most members are read with a fallback of their own, so one unusable value
 * doesn't cost the rifle its others. The click setting is worked out twice, from the catalog and
 * from what was entered by hand, and the catalog's counts only where the rifle asks for it and it
 * can be found. Lists of former barrels, scopes and answers go through the guards further down,
 * which judge entries one by one.
 */
import { personalListNormalizer } from '../../document/repair/item-list';
import { idOf, recordTimes } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { soundEntries } from '../../shared/prefer-stored';
import { listOf, membersOf, numberOr, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import type {
  CartridgeAnswer,
  ClickUnit,
  ComponentAttachment,
  FormerMounted,
  RifleProfile,
} from '../record-types';
import type { FormerBarrel } from '../rifle/barrel';
import { catalogScopeAdjustment } from '../rifle/scope-click';
import { twistIn } from '../rifle/twist';
import { normalParts } from './catalog-references';

/** What a rifle says that was stored without one. */
const UNKNOWN_CALIBER = 'Unknown caliber';

/** Null until somebody enters it. */
export const knownCaliber = ({ caliber }: Pick<RifleProfile, 'caliber'>): string | null =>
  caliber === UNKNOWN_CALIBER ? null : caliber || null;

/** 25.4 as a fraction: 24 inches are 609.6 mm, not 609.5999999999999. */
const mmOfInches = (inches: number): number => (inches * 254) / 10;
const DEFAULT_TWIST_INCHES = 8;
const DEFAULT_CLICK_VALUE: Readonly<Record<ClickUnit, number>> = { moa: 0.25, mil: 0.1 };

/**
 * An unreadable unit becomes undefined and not a default, so that manualClickSetting can go on to
 * the next source and scopeNominalClickUnit can stay empty.
 */
const clickUnitOf = (value: unknown): ClickUnit | undefined =>
  value === 'mil' || value === 'moa' ? value : undefined;

const isText = (value: unknown): value is string => typeof value === 'string';

/**
 * A stored 0 isn't blank: as a nominal click value it reaches numberOr, while an empty text leaves
 * the value undefined.
 */
const isBlank = (value: unknown): boolean => value === undefined || value === null || value === '';

export const normalizeRifles = personalListNormalizer((stored, position): RifleProfile => {
  // Older releases' names are read once: kept, they would fill in what its owner empties.
  const { scopeName, turretDescription, ...kept } = stored;
  const parts = normalParts(stored);
  // Stays undefined where the source isn't 'catalog' or the references lead to no setting. The
  // rifle is then written back as 'manual', so that its source and its clicks agree.
  const catalogSetting =
    stored.scopeAdjustmentSource === 'catalog' ? catalogScopeAdjustment(parts.catalogReferences) : undefined;
  const manual = manualClickSetting(stored);
  // The order of the spreads counts: kept comes first so that the members below override it, while
  // parts and the record times come last and win over both.
  return {
    ...kept,
    id: idOf(stored, 'rifle'),
    name: firstText(stored.name, `Rifle ${position + 1}`),
    make: firstText(stored.make),
    model: firstText(stored.model),
    caliber: firstText(stored.caliber, stored.calibre, UNKNOWN_CALIBER),
    barrelLengthMm: numberOrNull(stored.barrelLengthMm) ?? mmOfInches(numberOr(stored.barrelLengthInches, 0)),
    twistInches: twistInches(stored.twistInches ?? stored.twistRate),
    twistDirection: stored.twistDirection === 'left' ? 'left' : 'right',
    sightHeightMm: numberOr(stored.sightHeightMm, 50),
    zeroDistanceM: numberOr(stored.zeroDistanceM ?? stored.zeroM, 100),
    scope: firstText(stored.scope, scopeName, turretDescription),
    scopeNominalClickUnit: clickUnitOf(stored.scopeNominalClickUnit),
    scopeNominalClickValue: isBlank(stored.scopeNominalClickValue)
      ? undefined
      : numberOr(stored.scopeNominalClickValue, 0),
    manualClickUnit: manual.clickUnit,
    manualClickValue: manual.clickValue,
    scopeAdjustmentSource: catalogSetting ? 'catalog' : 'manual',
    clickUnit: (catalogSetting ?? manual).clickUnit,
    clickValue: (catalogSetting ?? manual).clickValue,
    notes: firstText(stored.notes, turretDescription),
    ...('cartridgeAnswers' in stored && {
      cartridgeAnswers: soundEntries(stored.cartridgeAnswers, isCartridgeAnswer),
    }),
    ...('formerBarrels' in stored && {
      formerBarrels: soundEntries(stored.formerBarrels, isFormerBarrel),
    }),
    ...('formerMounted' in stored && {
      formerMounted: soundEntries(stored.formerMounted, isFormerMounted),
    }),
    ...('formerScopes' in stored && { formerScopes: soundEntries(stored.formerScopes, isAttachment) }),
    ...parts,
    ...recordTimes(stored),
  };
});

function isAttachment(stored: unknown): stored is ComponentAttachment {
  const { componentId, role, attachedAt } = membersOf(stored);
  return [componentId, role, attachedAt].every(isText);
}

function isFormerMounted(stored: unknown): stored is FormerMounted {
  const { scope, until, componentAttachments } = membersOf(stored);
  // An empty list of attachments passes, since every holds for it. One bad attachment makes the
  // whole entry fail.
  return [scope, until].every(isText) && listOf(componentAttachments).every(isAttachment);
}

function isFormerBarrel(stored: unknown): stored is FormerBarrel {
  const { part, published, until } = membersOf(stored);
  return [part, published, until].every(isText);
}

function isCartridgeAnswer(stored: unknown): stored is CartridgeAnswer {
  const { names, isSame } = membersOf(stored);
  // The length is checked on its own because every would accept an empty list; an answer is about
  // exactly two names.
  return typeof isSame === 'boolean' && listOf(names).length === 2 && listOf(names).every(isText);
}

/** Older releases knew one click setting, which was the manual one. */
function manualClickSetting(stored: Stored): { clickUnit: ClickUnit; clickValue: number } {
  // Also picks the default value below: a former 'mil' without any number gives 0.1, and a rifle
  // with no setting at all gives 0.25 moa.
  const formerUnit = clickUnitOf(stored.clickUnit) ?? 'moa';
  return {
    clickUnit: clickUnitOf(stored.manualClickUnit) ?? formerUnit,
    clickValue:
      numberOrNull(stored.manualClickValue) ??
      numberOr(stored.clickValue ?? stored.clickMoa, DEFAULT_CLICK_VALUE[formerUnit]),
  };
}

/** Stored as a number, or as people write it: "1:10". */
function twistInches(stored: unknown): number {
  // Zero is returned as it is. A negative number or NaN fails the comparison and is tried as text,
  // with 8 as the last resort.
  if (typeof stored === 'number' && stored >= 0) return stored;
  return twistIn(textOf(stored)) ?? DEFAULT_TWIST_INCHES;
}
