import { CLOCK_FACE } from '../../ballistics/condition-fields';
import { loadOfResult, whyNotCounting } from '../../calibration/shots/dope-record-texts';
import { HORIZONTAL_SIDES, VERTICAL_SIDES } from '../../calibration/shots/result-entries';
import { shotOfRecord } from '../../calibration/shots/save-result';
import { asCorrected, asMeasured } from '../../chronograph/left-out';
import { reportByNow } from '../../chronograph/report-lines';
import { findItem } from '../../document/items/items';
import type { PersonalItemKind } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { partKind } from '../../records/catalog/categories';
import { besideLoadDoubt, enteredChargeDoubt } from '../../records/charges/charge-doubts';
import { oneKeyOffDoubt } from '../../records/charges/one-key-off';
import {
  loadNotesDoubt,
  moreWrittenDoubt,
  nameDoubt,
  numberDoubt,
  partDoubt,
  powderDoubt,
  roundsNoteDoubt,
} from '../../records/charges/words-doubts';
import { asNotes } from '../../records/charges/written-charges';
import { linkedName } from '../../records/former-records';
import {
  formerDiameterDoubt,
  formerG7Doubt,
  formerLengthDoubt,
  formerReferenceDoubt,
  formerVelocityDoubt,
} from '../../records/former-values';
import { cartridgeDoubt } from '../../records/load-fit';
import { loadOfSession } from '../../records/load-then';
import { keptByUsers } from '../../records/part-users';
import { formerFirst } from '../../records/plausible/left-over';
import { namedLengthDoubt } from '../../records/plausible/named-length';
import { SIGHT_HEIGHT_HINT, sightHeightDoubt } from '../../records/plausible/plausible';
import { scopeUnitDoubt } from '../../records/plausible/plausible-click';
import {
  bulletDoubt,
  bulletElsewhereDoubt,
  diameterDoubt,
  G7_HINT,
  g7Doubt,
  publishedG7Doubt,
  valuesOfLoad,
  velocityDoubt,
  weightDoubt,
} from '../../records/plausible/plausible-load';
import { readAsMetres, stringDoubt } from '../../records/plausible/plausible-string';
import { besideMeasuredDoubt } from '../../records/plausible/plausible-velocity';
import type { ComponentRecord, LoadProfile } from '../../records/record-types';
import { ABOUT } from '../../records/record-words';
import { formerNameDoubt, otherNameDoubt, secondRecordDoubt } from '../../records/renamed-part';
import { shotOn } from '../../records/session-words';
import { parseTwist, twistNote } from '../../records/twist';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { numberOnPaper } from '../../reloading/batch/batch-words';
import { loadedChargeText } from '../../reloading/batch/charge';
import { normalizeReloadRecordBatch } from '../../reloading/batch/repair-batch';
import { roundsOf, roundsText } from '../../reloading/batch/round-count';
import { findBatchRow } from '../../reloading/batch/stored-batches';
import { bareLoadOfBatch } from '../../reloading/book/load-names';
import { loweredDoubt, otherPowderDoubt } from '../../reloading/editor/value-doubts';
import { firstText } from '../../shared/first-text';
import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { listOf, numberOr, type Stored, textOf } from '../../shared/stored-values';
import type { FormOption } from '../../ui/form/fields';
import { knownOfBatch, knownOfItsLoad, knownOfLoad } from '../charge-limits';
import {
  choice,
  type DoubtAmong,
  date,
  type EditField,
  impact,
  measure,
  NOTES,
  number,
  optionalNumber,
  text,
  velocities,
  yesOrNo,
} from './fields';
import {
  besideBullets,
  besideCharge,
  besideFormerLoad,
  besideFormerScope,
  besideKnownBullets,
  besidePublished,
  besideTwist,
  besideVelocities,
  clickElsewhere,
  clickOf,
  notTaken,
  ofLoad,
  ofLoadOrFormer,
  ofRounds,
  partBeside,
} from './judged-fields';
import { withBullet, withScope } from './other-part';
import { readSettingLinks, SETTING_LINKS, settingLinkProblem } from './setting-links';
import { readSpecifications, specificationFields, specificationProblem } from './specifications';

type EditLine = string | EditField | readonly EditField[];

/** One kind of record in the editor: what of it can be changed, and the rules that no single field has. */
export interface EditKind {
  title: string;
  /** The record that it belongs to, which editing never changes. */
  context?: {
    label: string;
    value(item: Stored, document: LocalData): string;
    /** What it belonged to was deleted for good, and its own form can give it to another one. */
    isGone?(item: Stored, document: LocalData): boolean;
  };
  /** The members that hold that link. */
  links?: readonly string[];
  lines: readonly EditLine[] | ((item: Stored) => readonly EditLine[]);
  /** Others load by what stands there: how every text is judged whose field doesn't do so itself. */
  wordsDoubt: DoubtAmong;
  /** Where several entries can't be read, these are told before what stands higher in the form. */
  readFirst?: readonly string[];
  /** The same for values that were read and can't stand. */
  checkFirst?: readonly string[];
  note?(item: Stored, document: LocalData): string | undefined;
  /** Why the record can only be looked at. */
  readOnlyReason?(item: Stored, document: LocalData): string | undefined;
  /** The button that leads to where it can be changed, or more of it than here. */
  changedBy?(item: Stored, document: LocalData): string | undefined;
  /** Makes the record's members of what the fields gave. */
  complete?(read: Stored, item: Stored): Stored;
  problem?(values: Stored, document: LocalData): string | undefined;
}

const nameOf = (document: LocalData, kind: PersonalItemKind, id: unknown): string =>
  linkedName(document, kind, id) || `Unknown ${kind}`;

const UNKNOWN_LOAD = 'Unknown load';

const CLICK_UNITS: [FormOption, FormOption] = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MIL' },
];

/** What a load can't be without is told before how much of it there is. */
const LOAD_ORDER = [
  'name',
  'cartridge',
  'bullet',
  'powder',
  'primer',
  'brass',
  'bulletWeightGrains',
  'bulletLengthInches',
  'bulletDiameterInches',
  'bcG7',
];

const POSITIVE = { min: 0.000001 };
const G7_BC = { ...POSITIVE, max: 2 };
const NOT_NEGATIVE = { min: 0 };

/** A batch begins with its load's charge, and keeps it whatever its rounds were measured to have. */
function measuredChargeHint({ powderChargeGrains, recordV2 }: Stored): string | undefined {
  const batch = normalizeReloadRecordBatch(recordV2);
  const measured = batch && loadedChargeText({ ...batch, powderChargeGrains: null });
  // A load that was weighed in grams has more digits than its rounds.
  const begun = String(roundTo(numberOr(powderChargeGrains, 0), 3));
  return measured && measured !== begun ? `Measured: ${measured} gr.` : undefined;
}

export const PHOTO_REVIEW_REFUSAL = 'Photo-review records are edited in the reloading photo-review workflow.';

/** Of these, a bare number may be a charge. */
const notesOf = (aboutOf: typeof ABOUT.rifle): EditField => ({
  ...NOTES,
  doubtAmong: besidePublished((item, document) => asNotes(aboutOf(item, document))),
});

/** What is told of a load's rounds. */
const besideItsLoad = besidePublished(({ loadId }, { loads }) => ({
  load: loads.find(({ id }) => id === loadId),
  title: '',
}));

/** Of a load's other texts, nobody expects a charge. */
const besideLoad = besideCharge(
  (words, known) => moreWrittenDoubt(words, { ...known, onlyWithUnit: true }),
  knownOfLoad,
);

const chargeAmong: DoubtAmong = (value, load, document) =>
  enteredChargeDoubt(numberOr(value, 0), valuesOfLoad(load), knownOfLoad(load, document));

/** A part's name, which may be the former one of another. */
const besideParts =
  (kind: Parameters<typeof formerNameDoubt>[1], judge: typeof numberDoubt): DoubtAmong =>
  (name, load, document) =>
    partBeside(judge, knownOfLoad)(name, load, document) ??
    formerNameDoubt(document.components, kind, textOf(name)) ??
    besideLoad(name, load, document);

export const EDIT_KINDS: Readonly<Record<PersonalItemKind, EditKind>> = {
  rifle: {
    title: 'Edit rifle',
    wordsDoubt: besidePublished(ABOUT.rifle),
    lines: [
      text('name', 'Profile name', 'Rifle name is required.', {
        doubtAmong: notTaken('rifle', 'name', besidePublished(ABOUT.rifle)),
      }),
      text('make', 'Manufacturer'),
      text('model', 'Model'),
      text('caliber', 'Caliber / chambering', 'Caliber or chambering is required.'),
      [
        {
          ...measure('barrelLengthMm', 'Barrel length (mm)', 'Barrel length', { min: 1 }),
          doubtAmong: besideVelocities,
        },
        {
          ...measure('twistInches', 'Twist (inches per turn)', 'Twist rate', { min: 0.1 }, (typed) =>
            parseTwist(typed, 'Twist rate'),
          ),
          takesUnits: true,
          note: twistNote,
          doubtAmong: besideBullets,
        },
      ],
      choice('twistDirection', 'Twist direction', [
        { value: 'right', label: 'Right' },
        { value: 'left', label: 'Left' },
      ]),
      [
        {
          ...measure('sightHeightMm', 'Sight height (mm)', 'Sight height', { min: 0, max: 200 }),
          doubt: (value, { scope }) => sightHeightDoubt(numberOr(value, 0), textOf(scope)),
          hint: SIGHT_HEIGHT_HINT,
        },
        measure('zeroDistanceM', 'Zero distance (m)', 'Zero distance', { min: 1, max: 1000 }),
      ],
      text('scope', 'Scope', undefined, {
        namedAnew: withScope,
        doubt: (scope, { clickValue, clickUnit }) =>
          scopeUnitDoubt(textOf(scope), numberOr(clickValue, 0), clickUnit === 'mil' ? 'mil' : 'moa'),
        doubtAmong: (scope, rifle, document) =>
          besideFormerScope(scope, rifle, document) ??
          formerNameDoubt(document.components, 'scope', textOf(scope)) ??
          besidePublished(ABOUT.rifle)(scope, rifle, document),
      }),
      'Published scope click',
      choice('scopeNominalClickUnit', 'Published unit', CLICK_UNITS, {
        load: ({ scopeNominalClickUnit, clickUnit }) => firstText(scopeNominalClickUnit, clickUnit),
      }),
      {
        ...clickOf(
          optionalNumber(
            'scopeNominalClickValue',
            'Published click value',
            'Published click value',
            POSITIVE,
          ),
          'scopeNominalClickUnit',
        ),
        hint: 'Optional manufacturer value.',
      },
      'Your confirmed click',
      choice('clickUnit', 'Confirmed unit', CLICK_UNITS),
      {
        ...clickOf(
          measure('clickValue', 'Confirmed click value', 'Confirmed click value', { ...POSITIVE, max: 10 }),
          'clickUnit',
        ),
        doubtAmong: clickElsewhere,
      },
      notesOf(ABOUT.rifle),
    ],
    checkFirst: [
      'name',
      'caliber',
      'barrelLengthMm',
      'twistInches',
      'sightHeightMm',
      'zeroDistanceM',
      'clickValue',
    ],
    // The unit that is preselected for a rifle without a published click says nothing by itself.
    complete: (read, { scopeNominalClickUnit }) =>
      read.scopeNominalClickValue === undefined && !scopeNominalClickUnit
        ? { ...read, scopeNominalClickUnit: undefined }
        : read,
  },
  load: {
    title: 'Edit load',
    wordsDoubt: besideLoad,
    context: {
      label: 'Rifle',
      value: ({ rifleId }, document) => nameOf(document, 'rifle', rifleId),
      isGone: ({ rifleId }, document) => !findItem(document, { kind: 'rifle', id: textOf(rifleId) }),
    },
    links: ['rifleId'],
    lines: [
      text('name', 'Load name', 'Load name is required.', {
        doubtAmong: notTaken('load', 'name', besideCharge(nameDoubt, knownOfLoad)),
      }),
      text('cartridge', 'Cartridge', 'Cartridge is required.', {
        doubtAmong: (cartridge, { rifleId }, document) =>
          cartridgeDoubt({ rifleId: textOf(rifleId), cartridge: textOf(cartridge) }, document),
      }),
      text('bullet', 'Projectile', undefined, {
        required: true,
        namedAnew: withBullet,
        doubt: (bullet, load) => bulletDoubt(textOf(bullet), valuesOfLoad(load)),
        doubtAmong: (bullet, load, document) =>
          bulletElsewhereDoubt(textOf(bullet), valuesOfLoad(load), document.loads, load.id) ??
          besideParts('projectile', numberDoubt)(bullet, load, document) ??
          otherNameDoubt(document.components, {
            ...(load as unknown as LoadProfile),
            bullet: textOf(bullet),
          }),
      }),
      [
        {
          ...ofLoad(
            measure('bulletWeightGrains', 'Weight (gr)', 'Projectile weight', { min: 0.01 }),
            weightDoubt,
          ),
          doubtAmong: besideKnownBullets,
        },
        {
          ...ofLoad(
            optionalNumber('bulletDiameterInches', 'Diameter (in)', 'Projectile diameter', POSITIVE),
            diameterDoubt,
          ),
          doubtAmong: besideFormerLoad(formerDiameterDoubt),
        },
      ],
      {
        ...optionalNumber('bulletLengthInches', 'Projectile length (in)', 'Projectile length', POSITIVE),
        doubtAmong: (...length) =>
          formerFirst(besideFormerLoad(formerLengthDoubt)(...length), besideTwist(...length)),
      },
      'Ballistic inputs',
      [
        {
          ...measure('publishedBcG7', 'Published G7 BC', 'Published G7 BC', G7_BC),
          ...ofLoadOrFormer(publishedG7Doubt, formerReferenceDoubt),
        },
        {
          ...measure('bcG7', 'Your G7 BC', 'Confirmed G7 BC', G7_BC),
          ...ofLoadOrFormer(g7Doubt, formerG7Doubt),
          hint: G7_HINT,
        },
      ],
      {
        ...measure('muzzleVelocityFps', 'Muzzle velocity (fps)', 'Muzzle velocity', { min: 300, max: 5000 }),
        doubt: undefined,
        doubtAmong: (velocity, load, document) =>
          ofLoadOrFormer(velocityDoubt, formerVelocityDoubt).doubtAmong(velocity, load, document) ??
          besideMeasuredDoubt(numberOr(velocity, 0), load as unknown as LoadProfile, document),
      },
      optionalNumber('muzzleVelocityTemperatureC', 'Velocity temperature (°C)', 'Velocity temperature', {}),
      'Load components',
      text('powder', 'Powder', undefined, {
        required: true,
        doubtAmong: (powder, load, document) =>
          besideParts('powder', powderDoubt)(powder, load, document) ??
          oneKeyOffDoubt(textOf(powder), document),
      }),
      {
        ...measure('powderChargeGrains', 'Powder charge (gr)', 'Powder charge', POSITIVE),
        doubt: undefined,
        doubtAmong: chargeAmong,
      },
      text('primer', 'Primer', undefined, { required: true, doubtAmong: besideParts('primer', partDoubt) }),
      text('brass', 'Brass', undefined, { required: true, doubtAmong: besideParts('brass', partDoubt) }),
      yesOrNo('verified', 'Load verified', 'Yes', 'Not yet'),
      { ...NOTES, doubtAmong: besideCharge(loadNotesDoubt, knownOfLoad) },
    ],
    readFirst: LOAD_ORDER,
    checkFirst: LOAD_ORDER,
    complete: (read) => ({ ...read, dragModel: 'G7' }),
  },
  component: {
    title: 'Edit part or component',
    wordsDoubt: besidePublished(ABOUT.component),
    lines(item) {
      const specifications = specificationFields(item);
      const kind = partKind(textOf(item.categoryCode));
      return [
        text('categoryCode', 'Category', 'Component category is required.', {
          hint: 'Open-ended category, for example primer, powder, brass, projectile or scope.',
          load: () => kind,
          // A part that came with a rifle keeps the catalogue's own code.
          read: (typed) => (typed.trim() === kind ? item.categoryCode : typed.trim()),
        }),
        text('name', 'Item name', 'Component name is required.', {
          doubtAmong: (name, part, document) =>
            besidePublished(ABOUT.component)(name, part, document) ??
            secondRecordDoubt(document, { ...(part as unknown as ComponentRecord), name: textOf(name) }),
        }),
        text('manufacturer', 'Manufacturer'),
        text('model', 'Model'),
        text('partNumber', 'Part number / SKU'),
        ...(specifications.length > 0 ? ['Specifications and measurements', ...specifications] : []),
        NOTES,
      ];
    },
    complete: readSpecifications,
    note: ({ id }, document) => keptByUsers(document, textOf(id)),
    problem: specificationProblem,
  },
  equipment: {
    title: 'Edit reloading equipment',
    wordsDoubt: besidePublished(ABOUT.equipment),
    lines: [
      text('category', 'Equipment category', 'Equipment category is required.'),
      text('name', 'Equipment name', 'Equipment name is required.', {
        doubtAmong: notTaken('equipment', 'name', besidePublished(ABOUT.equipment)),
      }),
      text('makeModel', 'Make and model'),
      text('serialNumber', 'Serial number'),
      notesOf(ABOUT.equipment),
    ],
  },
  equipmentSetting: {
    title: 'Edit equipment setting',
    wordsDoubt: besidePublished(ABOUT.equipmentSetting),
    context: {
      label: 'Equipment',
      value: ({ equipmentId }, document) => nameOf(document, 'equipment', equipmentId),
      isGone: ({ equipmentId }, document) =>
        !findItem(document, { kind: 'equipment', id: textOf(equipmentId) }),
    },
    links: ['equipmentId'],
    lines: [
      text('title', 'Setting title', 'Setting title is required.', {
        doubtAmong: notTaken('equipmentSetting', 'title', besidePublished(ABOUT.equipmentSetting)),
      }),
      [
        text('value', 'Value', 'Setting value is required.', {
          doubt: (typed, { title, unit }) => namedLengthDoubt(textOf(title), typed, textOf(unit)),
          doubtAmong: besidePublished(ABOUT.equipmentSetting, 'unit'),
        }),
        text('unit', 'Unit'),
      ],
      date('recordedAt', 'Recorded date / time', 'Recorded date', {
        hint: 'ISO date-time or a date understood by your phone.',
      }),
      'Use this setting with',
      ...SETTING_LINKS,
      NOTES,
    ],
    complete: readSettingLinks,
    problem: settingLinkProblem,
  },
  reloadBatch: {
    title: 'Edit reload batch',
    wordsDoubt: besideCharge(roundsNoteDoubt, knownOfBatch),
    context: {
      label: 'Load',
      value: (batch, document) => bareLoadOfBatch(document, batch as ReloadBatchRow) || UNKNOWN_LOAD,
    },
    links: ['loadId'],
    changedBy: ({ recordV2 }) => (normalizeReloadRecordBatch(recordV2) ? 'OPEN SHEET AND ROUNDS' : undefined),
    lines: remembered((item: Stored) => [
      date('loadedAt', 'Loaded date / time', 'Loaded date'),
      text('lot', 'Lot / batch name', undefined, {
        hint: numberOnPaper(item) || undefined,
        doubtAmong: besideCharge(nameDoubt, knownOfBatch),
      }),
      [
        {
          ...optionalNumber('rounds', 'Rounds', 'Rounds', { min: 1, whole: true }, null),
          load: (batch) => textOf(roundsOf(batch)),
          hint: roundsOf(item) ? undefined : roundsText(item) || undefined,
        },
        {
          ...measure('powderChargeGrains', 'Powder charge (gr)', 'Powder charge', NOT_NEGATIVE),
          hint: measuredChargeHint(item),
          doubtAmong: (value, batch, document) => {
            const recorded = findBatchRow(document, textOf(batch.id))?.powderChargeGrains;
            const known = knownOfBatch(batch, document);
            const grains = numberOr(value, 0);
            return loweredDoubt(grains, recorded, known) ?? besideLoadDoubt(grains, known);
          },
        },
      ],
      'What is in these rounds, whatever the load says today',
      text('powder', 'Powder', undefined, {
        doubtAmong: (name, batch, document) =>
          partBeside(powderDoubt, knownOfBatch)(name, batch, document) ??
          otherPowderDoubt(
            textOf(name),
            numberOr(batch.powderChargeGrains, 0),
            knownOfItsLoad(batch, document),
          ),
      }),
      text('bullet', 'Bullet', undefined, {
        doubt: (bullet, batch) => bulletDoubt(textOf(bullet), valuesOfLoad(batch)),
        doubtAmong: partBeside(numberDoubt, knownOfBatch),
      }),
      {
        ...ofLoad(
          measure('bulletWeightGrains', 'Bullet weight (gr)', 'Bullet weight', POSITIVE),
          weightDoubt,
        ),
        required: false,
      },
      text('primer', 'Primer', undefined, { doubtAmong: partBeside(partDoubt, knownOfBatch) }),
      text('brass', 'Brass', undefined, { doubtAmong: partBeside(partDoubt, knownOfBatch) }),
      'Cartridge measurements',
      [
        ofRounds(item, 'coal', optionalNumber('coalMm', 'COAL (mm)', 'COAL', NOT_NEGATIVE, null)),
        ofRounds(item, 'cbto', optionalNumber('cbtoMm', 'CBTO (mm)', 'CBTO', NOT_NEGATIVE, null)),
      ],
      [
        optionalNumber('shoulderBumpMm', 'Shoulder bump (mm)', 'Shoulder bump', {}, null),
        optionalNumber('neckTensionMm', 'Neck tension (mm)', 'Neck tension', NOT_NEGATIVE, null),
      ],
      [
        ofRounds(
          item,
          'case_length',
          optionalNumber('caseLengthMm', 'Case length (mm)', 'Case length', NOT_NEGATIVE, null),
        ),
        optionalNumber('annealCycle', 'Anneal cycle', 'Anneal cycle', { min: 0, whole: true }, null),
      ],
      NOTES,
    ]),
    note: ({ photoUri, photoMediaId }) =>
      photoUri || photoMediaId ? 'Linked photo and extraction history will be preserved.' : undefined,
  },
  reloadPhotoDraft: {
    title: 'Reloading photo review',
    wordsDoubt: () => undefined,
    context: {
      label: 'Reloading photo review',
      value: () => 'Open this record from Reloading to review or edit its captured rows.',
    },
    lines: [],
    readOnlyReason: () => PHOTO_REVIEW_REFUSAL,
  },
  dopeRecord: {
    title: 'Edit DOPE record',
    wordsDoubt: besideItsLoad,
    context: {
      label: 'Rifle and load',
      value: (record, document) =>
        `${nameOf(document, 'rifle', record.rifleId)} · ${loadOfResult(document, record) || UNKNOWN_LOAD}`,
    },
    links: ['rifleId', 'loadId'],
    // Changed alone, one of its values would contradict the others and the history.
    readOnlyReason: ({ id }, document) =>
      shotOfRecord(document, textOf(id)) &&
      (whyNotCounting(document, textOf(id)) ??
        'This record follows from the result of a shot. Correct that to change any of it.'),
    changedBy: ({ id }, document) => shotOfRecord(document, textOf(id)) && 'CORRECT RESULT',
    lines: [
      date('observedAt', 'Observed date / time', 'Observed date'),
      number('distanceM', 'Distance (m)', 'Distance', { min: 1 }),
      [
        number('elevationMoa', 'Elevation (MOA)', 'Elevation'),
        number('windMoa', 'Wind (MOA)', 'Wind correction'),
      ],
      'Conditions',
      [
        number('temperatureC', 'Temperature (°C)', 'Temperature'),
        number('pressureHpa', 'Pressure (hPa)', 'Pressure', { min: 1 }),
      ],
      [
        number('humidityPct', 'Humidity (%)', 'Humidity', { min: 0, max: 100 }),
        number('windSpeedKmh', 'Wind speed (km/h)', 'Wind speed', NOT_NEGATIVE),
      ],
      { ...number('windFromClock', 'Wind from clock', 'Wind clock', { min: 0, max: 12 }), hint: CLOCK_FACE },
      'Observed impact',
      [
        impact('impactVerticalCm', 'Vertical (cm)', 'Vertical impact', VERTICAL_SIDES),
        impact('impactHorizontalCm', 'Horizontal (cm)', 'Horizontal impact', HORIZONTAL_SIDES),
      ],
      yesOrNo('confirmed', 'Confirmed DOPE', 'Confirmed', 'Not confirmed'),
      NOTES,
    ],
  },
  chronographSession: {
    title: 'Edit chronograph session',
    wordsDoubt: besideItsLoad,
    context: {
      label: 'Load',
      value: (session, document) => loadOfSession(document, session) || UNKNOWN_LOAD,
    },
    links: ['loadId'],
    lines: [
      text('fileName', 'Session name / file name', 'Session name or file name is required.'),
      date('capturedAt', 'Captured date / time', 'Captured date', {
        required: false,
        placeholder: 'Not known',
        load: shotOn,
      }),
      choice('source', 'Source', [
        { value: 'manual', label: 'Manual' },
        { value: 'garmin', label: 'Garmin' },
        { value: 'labradar', label: 'Labradar' },
        { value: 'csv', label: 'CSV' },
      ]),
      velocities('acceptedVelocitiesFps', 'Accepted velocities (fps)', 'Accepted velocity', {
        required: true,
        hint: 'Separate readings with commas, spaces or new lines. Statistics are recalculated on save.',
        doubt(value) {
          const doubt = stringDoubt(value as number[]);
          return doubt && { ...doubt, instead: readAsMetres(value as number[])?.join(', ') };
        },
      }),
      velocities('rejectedVelocitiesFps', 'Rejected velocities (fps)', 'Rejected velocity'),
      velocities('rawVelocitiesFps', 'Raw velocities (fps)', 'Raw velocity'),
      optionalNumber('estimatedBcG7', 'Estimated G7 BC', 'Estimated G7 BC', POSITIVE, null),
      {
        key: 'report',
        label: 'Session report',
        hint: 'One report line per row.',
        multiline: true,
        load: (session) => reportByNow(session).join('\n'),
        read: (typed) =>
          typed
            .split('\n')
            .map((line) => line.trim())
            .filter(Boolean),
      },
    ],
    readFirst: ['rawVelocitiesFps'],
    checkFirst: ['capturedAt'],
    complete(read, item) {
      const fpsOf = (session: Stored, key: string) => listOf(session[key]) as number[];
      const raw = fpsOf(item, 'rawVelocitiesFps');
      const measured = ['acceptedVelocitiesFps', 'rejectedVelocitiesFps'].map(
        (key) => [key, asMeasured(fpsOf(read, key), fpsOf(item, key), raw)] as const,
      );
      // A chronograph's own readings stand; what was typed may have been mistyped.
      const isTyped = item.source === 'manual' && isSameContent(read.rawVelocitiesFps, raw);
      const before = measured.flatMap(([key]) => fpsOf(item, key));
      const corrected = asCorrected(
        raw,
        before,
        measured.flatMap(([, fps]) => fps),
      );
      // Only its figures follow the rounds: nobody has changed it.
      const isUntouched = isSameContent(read.report, reportByNow(item));
      return {
        ...read,
        ...Object.fromEntries(measured),
        ...(isTyped && { rawVelocitiesFps: corrected }),
        report: isUntouched ? listOf(item.report) : read.report,
      };
    },
  },
};
