import type { FieldsByMember } from '../../document/items/fields';
import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import type {
  ComponentRecord,
  EquipmentRecord,
  EquipmentSettingRecord,
  LoadProfile,
  RifleProfile,
} from '../record-types';

/** Every member of a record says where it belongs. */
type FieldsOf<Item> = {
  readonly [Member in Exclude<keyof Item, keyof PersonalRecord>]-?: FieldsByMember[string];
};

/** A twist says nothing of another caliber's barrel. */
export const BARREL = 'barrel caliber';
/**
 * A charge is a danger, and a velocity wrong, with another bullet or powder. Primer and brass are changed without a look at
 * the charge: `settleLoad` says which one they may meet.
 */
export const RECIPE = 'recipe bullet';
/**
 * A bullet that is measured anew keeps its charge; `settleLoad` gives its size to no other one. By this name, older
 * releases know it for a part of the recipe.
 */
export const BULLET_SIZE = 'cartridge';

const SCOPE_PARTS = { scope: 'scope', reticle: 'scope', turret: 'scope' };
export const RIFLE_PARTS = { ...SCOPE_PARTS, rifle: 'model', cartridge: BARREL, barrel: BARREL };
const LOAD_PARTS = {
  cartridge: RECIPE,
  projectile: RECIPE,
  powder: RECIPE,
};

/**
 * What means something only together is one field: a click says nothing without its scope, and a new make with the former
 * model is a rifle that nobody has.
 */
const rifle: FieldsOf<RifleProfile> = {
  name: 'name',
  formerNames: 'formerNames',
  cameFrom: 'cameFrom',
  make: 'model',
  model: 'model',
  caliber: BARREL,
  barrelLengthMm: BARREL,
  twistInches: BARREL,
  twistDirection: BARREL,
  sightHeightMm: 'sightHeight',
  zeroDistanceM: 'zero',
  scope: 'scope',
  scopeNominalClickUnit: 'scope',
  scopeNominalClickValue: 'scope',
  manualClickUnit: 'scope',
  manualClickValue: 'scope',
  scopeAdjustmentSource: 'scope',
  clickUnit: 'scope',
  clickValue: 'scope',
  notes: 'notes',
  catalogReferences: RIFLE_PARTS,
  replaced: RIFLE_PARTS,
  componentAttachments: RIFLE_PARTS,
  cartridgeAnswers: 'cartridgeAnswers',
  partNames: 'partNames',
  remountedAt: 'remountedAt',
  formerMounted: 'formerMounted',
  formerBarrels: 'formerBarrels',
  isRebarrelled: 'isRebarrelled',
  unnamedBarrel: 'unnamedBarrel',
  correctedLength: 'correctedLength',
  correctedSight: 'correctedSight',
  correctedZeros: 'zero',
  clickScope: 'clickScope',
  formerScopes: 'formerScopes',
  ownScope: 'ownScope',
};

const load: FieldsOf<LoadProfile> = {
  rifleId: 'rifle',
  name: 'name',
  formerNames: 'formerNames',
  cameFrom: 'cameFrom',
  cartridge: RECIPE,
  bullet: RECIPE,
  bulletWeightGrains: RECIPE,
  bulletLengthInches: BULLET_SIZE,
  bulletDiameterInches: BULLET_SIZE,
  dragModel: RECIPE,
  bcG7: RECIPE,
  takenOverG7: RECIPE,
  publishedBcG7: RECIPE,
  publishedG7FactKey: RECIPE,
  muzzleVelocityFps: RECIPE,
  muzzleVelocityTemperatureC: RECIPE,
  temperatureOfFps: 'temperatureOfFps',
  velocityOfShots: 'velocityOfShots',
  velocityAt: 'velocityAt',
  formerRecipes: 'formerRecipes',
  recipeSince: 'recipeSince',
  recipeCorrectedAt: 'recipeCorrectedAt',
  wrongRecipes: 'wrongRecipes',
  powder: RECIPE,
  powderChargeGrains: RECIPE,
  primer: 'primer',
  brass: 'brass',
  acceptedLoadProvenance: RECIPE,
  publishedCharge: 'publishedCharge',
  comparedWith: 'comparedWith',
  wordsComparedWith: 'wordsComparedWith',
  partNames: 'partNames',
  namesTakenBack: 'namesTakenBack',
  verified: 'verified',
  verifiedAt: 'verified',
  notes: 'notes',
  notedLines: 'notedLines',
  catalogReferences: LOAD_PARTS,
  replaced: LOAD_PARTS,
  componentAttachments: LOAD_PARTS,
};

const component: FieldsOf<ComponentRecord> = {
  categoryCode: 'category',
  name: 'name',
  names: 'names',
  namesTakenBack: 'names',
  manufacturer: 'model',
  model: 'model',
  partNumber: 'model',
  catalogReference: 'model',
  values: 'values',
  notes: 'notes',
};

const equipment: FieldsOf<EquipmentRecord> = {
  category: 'category',
  name: 'name',
  makeModel: 'model',
  serialNumber: 'serialNumber',
  notes: 'notes',
};

const equipmentSetting: FieldsOf<EquipmentSettingRecord> = {
  equipmentId: 'equipment',
  rifleId: 'use',
  loadId: 'use',
  title: 'value',
  value: 'value',
  unit: 'value',
  recordedAt: 'value',
  notes: 'notes',
};

/** A correction says nothing at another distance or in another wind. */
const RESULT = 'result';
const dopeRecord: FieldsByMember = {
  distanceM: RESULT,
  elevationMoa: RESULT,
  windMoa: RESULT,
  windSpeedKmh: RESULT,
  windFromClock: RESULT,
  impactVerticalCm: RESULT,
  impactHorizontalCm: RESULT,
};

const LOG = '';
const FIGURE = '';
const chronographSession: FieldsByMember = {
  calibrationEvents: LOG,
  evidenceLinkEvents: LOG,
  contradictedEvents: LOG,
  evidenceScope: LOG,
  evidenceScopeIntegrityError: LOG,
  meanFps: FIGURE,
  standardDeviationFps: FIGURE,
  extremeSpreadFps: FIGURE,
  bcDifferencePct: FIGURE,
};

export const RECORD_FIELDS = {
  rifle,
  load,
  component,
  equipment,
  equipmentSetting,
  dopeRecord,
  chronographSession,
} satisfies Record<Exclude<PersonalItemKind, 'reloadBatch' | 'reloadPhotoDraft'>, FieldsByMember>;

const RIFLE_ROLES = { ...SCOPE_PARTS, rifle: 'model', cartridge: 'caliber', barrel: 'barrelLengthMm' };

/**
 * What a form takes for one entry, where that is less than a field: whoever types a velocity says nothing of the charge
 * beside it, and that goes on to follow the record.
 */
export const ENTERED_AS_ONE = {
  rifle: {
    make: 'model',
    scopeNominalClickUnit: 'publishedClick',
    scopeNominalClickValue: 'publishedClick',
    scopeAdjustmentSource: 'click',
    manualClickUnit: 'click',
    manualClickValue: 'click',
    clickUnit: 'click',
    clickValue: 'click',
    catalogReferences: RIFLE_ROLES,
    componentAttachments: RIFLE_ROLES,
  },
  load: {
    takenOverG7: 'bcG7',
    publishedG7FactKey: 'publishedBcG7',
    muzzleVelocityTemperatureC: 'muzzleVelocityFps',
    catalogReferences: { projectile: 'bullet' },
  },
  component: { categoryCode: 'category', manufacturer: 'model', partNumber: 'model' },
  equipmentSetting: { unit: 'value', recordedAt: 'value', rifleId: 'use', loadId: 'use' },
} satisfies Partial<Record<PersonalItemKind, FieldsByMember>>;

/**
 * What was found out of the thing that another entry names: nobody puts one phone's bullet together with the other's
 * weight unasked.
 */
export const BELONGS_TO: Partial<Record<PersonalItemKind, Readonly<Record<string, string>>>> = {
  rifle: {
    click: 'scope',
    publishedClick: 'scope',
    sightHeightMm: 'scope',
    twistInches: 'barrelLengthMm',
    twistDirection: 'barrelLengthMm',
  },
  load: {
    bulletWeightGrains: 'bullet',
    bulletLengthInches: 'bullet',
    bulletDiameterInches: 'bullet',
    bcG7: 'bullet',
    publishedBcG7: 'bullet',
  },
};

/** None for batches and their photos, of which nothing is told by its field. */
export const fieldsOfKind = (kind: PersonalItemKind): FieldsByMember | undefined =>
  (RECORD_FIELDS as Partial<Record<PersonalItemKind, FieldsByMember>>)[kind];

export const enteredAsOne = (kind: PersonalItemKind): FieldsByMember | undefined =>
  (ENTERED_AS_ONE as Partial<Record<PersonalItemKind, FieldsByMember>>)[kind];
