import type { PersonalRecord } from '../document/items/kinds';
import type { PublishedCharge } from './charges/published/published-charges';
import type { BarrelName, CorrectedLength, FormerBarrel, OnUntil } from './rifle/barrel';
import type { CorrectedZero } from './rifle/corrected-zero';
import type { CorrectedSight, Sight } from './rifle/sight';
import type { FormerRecipe } from './rounds/former-recipes';
import type { NotedLine } from './rounds/noted-lines';

export type ClickUnit = 'moa' | 'mil';

/** One published value of a catalogue item, with where it was published. */
export interface PublishedFact {
  factKey: string | null;
  fieldKey: string;
  value: unknown;
  unit: unknown;
  valueKind: string;
  verificationStatus: string;
  contextKey: string;
  velocityBandKey: string;
  velocityMinMps: number | null;
  velocityMaxMps: number | null;
  selectionRole: string | null;
  source?: PublishedFactSource;
}

export interface PublishedFactSource {
  researchKey: string;
  publisher: string;
  title: string;
  url: string | null;
  documentRevision: string | null;
  publishedOn: string | null;
  licenseStatus: string | null;
}

/** The copy of a catalogue item that a record keeps: later catalogue changes don't reach it. */
export interface CatalogReference {
  researchKey: string;
  categoryCode: string;
  catalogRevision: string;
  catalogSourceHash: string;
  canonicalName: string;
  manufacturer: string;
  model: string;
  variant: string;
  partNumber: string;
  sku: string;
  lifecycleStatus: string;
  selectedAt: string;
  publishedFacts: PublishedFact[];
}

export type CatalogReferences = Record<string, CatalogReference>;

/** What its owner had entered in a record where a published part has put its own values. */
export interface ReplacedEntries {
  /** The part's `researchKey`. */
  by: string;
  own: object;
  chosen: object;
}

export interface ComponentAttachment {
  componentId: string;
  role: string;
  attachedAt: string;
  notes?: string;
}

export interface FormerScope extends ComponentAttachment {
  /** What its click was last known to be. Older releases don't say. */
  click?: Pick<RifleProfile, 'clickUnit' | 'clickValue'>;
}

/** What a rifle's zero rested on, until when. */
export interface FormerMounted
  extends Sight,
    OnUntil,
    Pick<RifleProfile, 'scope' | 'componentAttachments' | 'remountedAt' | 'correctedSight'> {}

export interface RifleProfile extends PersonalRecord {
  name: string;
  /** See `withFormerNames`. */
  formerNames?: string[];
  /** Which record somebody’s file had it from, whatever each of them calls it by now: see `originOf`. */
  cameFrom?: string;
  make: string;
  model: string;
  caliber: string;
  barrelLengthMm: number;
  twistInches: number;
  twistDirection: 'left' | 'right';
  sightHeightMm: number;
  zeroDistanceM: number;
  scope: string;
  scopeNominalClickUnit?: ClickUnit;
  scopeNominalClickValue?: number;
  manualClickUnit: ClickUnit;
  manualClickValue: number;
  scopeAdjustmentSource: 'manual' | 'catalog';
  /** The setting in force, which the solver uses: the catalogue's or the manual one. */
  clickUnit: ClickUnit;
  clickValue: number;
  notes: string;
  catalogReferences?: CatalogReferences;
  /** By the role of the part that did so. */
  replaced?: Record<string, ReplacedEntries>;
  componentAttachments: ComponentAttachment[];
  /** The latest answer comes first. */
  cartridgeAnswers?: CartridgeAnswer[];
  /** What its scope was called, if that was renamed since: see `LoadProfile`. */
  partNames?: string[][];
  /** When scope, barrel or mount was last taken off: see `Mounted`. */
  remountedAt?: string;
  /** One for each time that it was. The latest last. */
  formerMounted?: FormerMounted[];
  /** The latest last. */
  formerBarrels?: FormerBarrel[];
  /** The barrel that it had before any was named is off. */
  isRebarrelled?: boolean;
  /** What the barrel that is on was called, once its name was taken away. */
  unnamedBarrel?: BarrelName;
  correctedLength?: CorrectedLength;
  correctedSight?: CorrectedSight;
  /** The latest last. */
  correctedZeros?: CorrectedZero[];
  /** The scope that its own click was entered for, once that is off: see `formerScopeOf`. */
  clickScope?: string;
  /** The saved scopes that were on it, one for each time: another rifle may have them. */
  formerScopes?: FormerScope[];
  /** The saved scope that other rifles have, too, where each has one of that name: it was only named here, or the owner has said so. */
  ownScope?: string;
  createdAt: string;
  updatedAt: string;
}

/** What a rifle's owner has said of two names that it had: one cartridge, or those of two barrels. It stays true of the names. */
export interface CartridgeAnswer {
  /** The former one first. */
  names: [string, string];
  isSame: boolean;
  /** The former name was a slip: that says nothing of the two cartridges in other rifles. */
  isCorrection?: boolean;
  /** Neither was a slip: what is published for one holds for the other, in every rifle. */
  areTwoNames?: boolean;
  /** The loads that got the new name by this answer, and their own back with it. */
  renamed?: string[];
}

export interface LoadProfile extends PersonalRecord {
  rifleId: string;
  name: string;
  /** See `withFormerNames`. */
  formerNames?: string[];
  /** As in a rifle. */
  cameFrom?: string;
  cartridge: string;
  bullet: string;
  bulletWeightGrains: number;
  bulletLengthInches?: number;
  bulletDiameterInches?: number;
  dragModel: 'G7';
  bcG7: number;
  /** Where the G7 was taken over from another load's calibration. */
  takenOverG7?: TakenOverG7;
  publishedBcG7: number;
  publishedG7FactKey?: string;
  muzzleVelocityFps: number;
  muzzleVelocityTemperatureC?: number;
  /** The velocity that was measured at that temperature, where the load has got another one since. */
  temperatureOfFps?: number;
  /** From which shots the load's velocity was taken over. */
  velocityOfShots?: VelocityOfShots;
  /** When its velocity was last changed; one that never was is as old as the load. */
  velocityAt?: string;
  /** The latest last. */
  formerRecipes?: FormerRecipe[];
  /** Since when these tell all. A load that was never edited is what it was when it was saved. */
  recipeSince?: string;
  /** When its owner last said that only its record was wrong: its rounds never were what that had said. */
  recipeCorrectedAt?: string;
  /** What that record had said: a session may have kept it. */
  wrongRecipes?: FormerRecipe[];
  powder: string;
  powderChargeGrains: number;
  primer: string;
  brass: string;
  notes: string;
  /** What of them was written of other rounds. */
  notedLines?: readonly NotedLine[];
  /** Ends once the load is another one: see `withVerifiedEnded`. */
  verified: boolean;
  /** When its owner called it so for what it became with the same save. */
  verifiedAt?: string;
  catalogReferences?: CatalogReferences;
  /** As in a rifle. */
  replaced?: Record<string, ReplacedEntries>;
  componentAttachments: ComponentAttachment[];
  /** Only on a load that came out of load development. */
  acceptedLoadProvenance?: AcceptedLoadOrigin;
  /** On a load out of another account's file: what a plan there says of its powder. */
  publishedCharge?: PublishedCharge;
  /** What a plan gives for a similar powder, once its owner has compared the charge with it: see `comparisonOf`. */
  comparedWith?: string;
  /** What its name or notes tell above its own maximum, once its owner has stood by them: see `isWrittenKnowingly`. */
  wordsComparedWith?: string;
  /** What parts of it were called that were renamed since: all names of one stand together. */
  partNames?: string[][];
  /** What parts of it were only called for a while, each with the name that it then got back. */
  namesTakenBack?: Record<string, string>;
  createdAt: string;
  updatedAt: string;
}

/** The mean of a test point's shots, or of a chronograph's session. Counts for as long as the load still has this velocity. */
export interface VelocityOfShots {
  fps: number;
  analysisId?: string;
  testPointId?: string;
  sessionId?: string;
  /** How warm it was, where their runs in load development say so. */
  temperatureC?: number;
  /** In a file, what its sender hadn’t settled: "measured with another barrel", or the other velocity that was measured last. */
  unsettled?: string | number;
}

/** Counts for as long as the load still has this coefficient. */
export interface TakenOverG7 {
  bcG7: number;
  /** The load that a Range Day has found it with. */
  loadId: string;
  /** What the load had before. */
  insteadOf: number;
}

/** Written by load development; the records read its recipe and keep the rest as it is. */
export interface AcceptedLoadOrigin {
  recipe?: Partial<Record<'coal' | 'cbto' | 'jump', RecipeLength | null>> & {
    powder?: { label: string };
    fixedRecipeSnapshot?: object;
  };
  planId?: string;
  /** The most of its powder that was published when it was accepted, for phones that don't have the plan. */
  publishedMaxGrains?: number;
  /** Of the bullet that was tested. Loads from before the app kept it lack it. */
  bulletWeightGrains?: number;
  /** What was written of its rounds, and was read when it was accepted. */
  answeredRemarks?: readonly string[];
  [member: string]: unknown;
}

interface RecipeLength {
  enteredText: string;
  unit: string;
}

export const COMPONENT_VALUE_ORIGINS = [
  'published_snapshot',
  'user_entered',
  'measured',
  'calculated',
  'estimated',
] as const;
export type ComponentValueOrigin = (typeof COMPONENT_VALUE_ORIGINS)[number];

export interface ComponentValue {
  fieldKey: string;
  label?: string;
  value: unknown;
  unit?: string | null;
  origin: ComponentValueOrigin;
  updatedAt: string;
}

export interface ComponentRecord extends PersonalRecord {
  categoryCode: string;
  name: string;
  /** All names that it has had, once somebody gave it another one. */
  names?: string[];
  /** Those that it had only for a while. What another phone has made meanwhile may still say them. */
  namesTakenBack?: string[];
  manufacturer: string;
  model: string;
  partNumber: string;
  notes: string;
  catalogReference?: CatalogReference;
  values: ComponentValue[];
  archivedAt: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface EquipmentRecord extends PersonalRecord {
  category: string;
  name: string;
  makeModel: string;
  serialNumber: string;
  notes: string;
  createdAt: string;
  updatedAt: string;
}

export interface EquipmentSettingRecord extends PersonalRecord {
  equipmentId: string;
  rifleId: string | null;
  loadId: string | null;
  title: string;
  value: string;
  unit: string;
  notes: string;
  /** A calendar date, YYYY-MM-DD. */
  recordedAt: string;
  createdAt: string;
  updatedAt: string;
}
