import { dayInList, hitsOfBox, loadOfResult, recordFacts } from '../calibration/shots/dope-record-texts';
import { figureTexts } from '../chronograph/report-lines';
import { itemsById } from '../document/items/items';
import type { PersonalItemKind } from '../document/items/kinds';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { partKind } from '../records/catalog/categories';
import { toldOfRecord } from '../records/join/replaced-values';
import { linkedName, purposeOf, rifleOfLoad } from '../records/names/former-records';
import { loadOfSession } from '../records/names/load-then';
import { chargeAndVelocity } from '../records/names/load-words';
import { sessionFigures, sessionTime } from '../records/names/session-words';
import { formerPartNames } from '../records/parts/part-names';
import { bulletWeight } from '../records/parts/part-values';
import { onlyOfCopy } from '../records/profiles/of-copy';
import { importedWhen } from '../records/profiles/profile-copy';
import type { ComponentValue, LoadProfile } from '../records/record-types';
import { nameOfBox } from '../records/rounds/boxes';
import { toldSource } from '../records/velocity/chronograph-session';
import { measuredAtC } from '../records/velocity/measured-warmth';
import type { ReloadBatchRow } from '../reloading/batch/batch-row';
import { batchWords, numberOnPaper } from '../reloading/batch/batch-words';
import { type LoadedWith, partsInRounds, toldParts } from '../reloading/batch/loaded-with';
import { roundsText } from '../reloading/batch/round-count';
import { toldMeasurements } from '../reloading/batch/whole-batch';
import { loadedText } from '../reloading/book/card-texts';
import { timeLoaded } from '../reloading/book/lists';
import { loadOfBatch } from '../reloading/book/load-names';
import { listOf, membersOf, numberOrNull, type Stored, textOf } from '../shared/stored-values';
import { distanceText, velocityText } from '../shared/units';
import { daysOf } from '../ui/form/typed-date';

/** One kind of record as the cabinet shows it. */
export interface CabinetKind {
  kind: PersonalItemKind;
  title: string;
  chip: string;
  /** The kind inside a sentence. */
  emptyName: string;
  createLabel: string;
  /** What a record says about itself in one line; what it doesn't say is left out. */
  facts(item: Stored, data: LocalData): unknown[];
  /** What it says beside that, each with its name. */
  more?(item: Stored, data: LocalData): string[];
  /** What its owner wrote beside its facts; without it, its notes. */
  notes?(item: Stored): string;
  /** What else of it somebody may look for. */
  words?(item: Stored, data: LocalData): unknown[];
  /** By which its records are listed, the latest first; without it, by their last change. */
  time?(item: Stored): string;
  /** Its facts take long to read, and its words say all that is found by them. */
  hasSlowFacts?: boolean;
}

/** A photo review in progress belongs to its own screen. */
type CabinetItemKind = Exclude<PersonalItemKind, 'reloadPhotoDraft'>;

/** What was typed as 400 yd is looked for as that, also by whoever has chosen metres. */
const inEveryUnit = (tell: (units: Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>) => unknown) => [
  tell({ distanceUnit: 'm', velocityUnit: 'fps' }),
  tell({ distanceUnit: 'yd', velocityUnit: 'mps' }),
];

const loadOf = (batch: Stored, { loads }: LocalData) =>
  itemsById(loads).get(textOf(batch.loadId)) as LoadedWith | undefined;

/** How fast the rounds of a batch were: whoever compares boxes asks these. */
const sessionsOfBox = ({ chronographSessions, settings }: LocalData, boxId: string): string[] =>
  chronographSessions
    .filter((session) => isPersonalItemVisible(session) && textOf(membersOf(session.fromBox).id) === boxId)
    .map((session) => {
      const { sd } = figureTexts(session, settings);
      const figures = [...sessionFigures(session, settings), `SD ${sd}`];
      return `Velocity, ${sessionTime(session)}: ${figures.join(', ')}`;
    });

/** In the order of the chips and sections. */
const KINDS: Readonly<Record<CabinetItemKind, Omit<CabinetKind, 'kind'>>> = {
  rifle: {
    title: 'Rifles',
    chip: 'Rifles',
    emptyName: 'rifles',
    createLabel: 'ADD RIFLE',
    facts: (rifle) => [rifle.make, rifle.model, rifle.caliber, importedWhen(rifle)],
    more: (rifle, data) => toldOfRecord(data, 'rifle', rifle, ['make', 'model', 'caliber']),
    words: (rifle) => [rifle.scope, ...formerPartNames(rifle)],
  },
  load: {
    title: 'Loads',
    chip: 'Loads',
    emptyName: 'loads',
    createLabel: 'ADD LOAD',
    facts(load, data) {
      const [charge, velocity] = chargeAndVelocity(load, data.settings);
      // A closed card has two lines, and loads of one name differ in their charge.
      return [
        charge,
        linkedName(data, 'rifle', load.rifleId),
        load.cartridge,
        load.bullet,
        velocity,
        importedWhen(load),
      ];
    },
    more: (load, data) =>
      toldOfRecord(
        data,
        'load',
        { ...load, muzzleVelocityTemperatureC: measuredAtC(load as unknown as LoadProfile, data) },
        [
          ...['powderChargeGrains', 'cartridge', 'bullet', 'muzzleVelocityFps'],
          // It stands behind the charge.
          ...(load.powderChargeGrains ? ['powder'] : []),
        ],
      ),
    hasSlowFacts: true,
    words: (load, data) => [
      chargeAndVelocity(load, data.settings)[0],
      linkedName(data, 'rifle', load.rifleId),
      load.cartridge,
      load.bullet,
      importedWhen(load),
      load.powder,
      load.primer,
      load.brass,
      ...formerPartNames(load),
      ...inEveryUnit((units) => chargeAndVelocity(load, units)[1]),
      // Beside the clicks, it stands without its decimal.
      ...inEveryUnit((units) => velocityText(numberOrNull(load.muzzleVelocityFps) || [], units)),
    ],
  },
  component: {
    title: 'Parts and components',
    chip: 'Parts',
    emptyName: 'parts',
    createLabel: 'ADD PART',
    facts({ id, categoryCode, manufacturer, model, values }, data) {
      const weight = bulletWeight(listOf(values) as ComponentValue[]);
      const facts = [partKind(textOf(categoryCode)), manufacturer, model, weight && `${weight}\u00a0gr`];
      return [...facts, onlyOfCopy(id, data)];
    },
    more: (part, data) => toldOfRecord(data, 'component', part, ['manufacturer', 'model']),
    words: ({ partNumber, names, values }) => [
      partNumber,
      ...listOf(names),
      ...listOf(values).map((value) => membersOf(value).value),
    ],
  },
  equipment: {
    title: 'Reloading equipment',
    chip: 'Equipment',
    emptyName: 'equipment',
    createLabel: 'ADD EQUIPMENT',
    facts: ({ id, category, makeModel }, data) => [category, makeModel, onlyOfCopy(id, data)],
    more: (tool, data) => toldOfRecord(data, 'equipment', tool, ['category', 'makeModel']),
    words: ({ serialNumber }) => [serialNumber],
  },
  equipmentSetting: {
    title: 'Equipment settings',
    chip: 'Settings',
    emptyName: 'settings',
    createLabel: 'ADD SETTING',
    facts: ({ equipmentId, value, unit, ...links }, data) => [
      // Nobody may set a tool by what was meant for another load, and a closed card has two lines.
      purposeOf(data, links),
      linkedName(data, 'equipment', equipmentId),
      value,
      unit,
    ],
    more: (setting, data) => toldOfRecord(data, 'equipmentSetting', setting, ['title', 'value', 'unit']),
    words: ({ recordedAt }) => [recordedAt],
  },
  reloadBatch: {
    title: 'Reload batches',
    chip: 'Batches',
    emptyName: 'batches',
    createLabel: 'ADD BATCH',
    time: (batch) => timeLoaded(batch as ReloadBatchRow),
    // A closed card has two lines, and the right batch is known by its charge and day.
    facts: (batch, data) => [
      numberOnPaper(batch),
      loadedText(batch as ReloadBatchRow),
      batch.loadedAt,
      loadOfBatch(data, batch as ReloadBatchRow),
      roundsText(batch),
    ],
    more: (batch, data) => [
      // Its own powder stands behind the charge.
      ...toldOfRecord(
        data,
        'reloadBatch',
        { ...toldParts(batch, loadOf(batch, data)) },
        batch.powder ? ['powder'] : [],
      ),
      ...toldMeasurements(batch as ReloadBatchRow),
      ...sessionsOfBox(data, textOf(batch.id)),
      ...hitsOfBox(data, textOf(batch.id)),
    ],
    hasSlowFacts: true,
    words(batch, data) {
      const load = loadOf(batch, data);
      const parts = partsInRounds(batch, load);
      return [
        batch.loadedAt,
        roundsText(batch),
        linkedName(data, 'load', batch.loadId),
        rifleOfLoad(data, batch.loadId),
        // A lot that is recalled is looked for by the names of parts.
        ...Object.values(parts),
        ...formerPartNames(parts, [batch, load ?? {}]),
        ...batchWords(batch as ReloadBatchRow),
      ];
    },
  },
  dopeRecord: {
    title: 'DOPE records',
    chip: 'DOPE',
    emptyName: 'DOPE records',
    createLabel: 'ADD DOPE',
    time: ({ observedAt, createdAt }) =>
      `${daysOf(textOf(observedAt))?.[0] ?? textOf(createdAt).slice(0, 10)} ${textOf(createdAt)}`,
    facts: (record, data) => [
      // Of one distance there are many, and a closed card has two lines.
      dayInList(record, data),
      // Its clicks are another rifle's miss, and rifles share their ammunition.
      linkedName(data, 'rifle', record.rifleId),
      ...recordFacts(record, data),
      loadOfResult(data, record),
    ],
    words: ({ distanceM }) => inEveryUnit((units) => distanceText(numberOrNull(distanceM) ?? [], units)),
  },
  chronographSession: {
    title: 'Chronograph sessions',
    chip: 'Chrono',
    emptyName: 'chronograph sessions',
    createLabel: 'ADD CHRONO',
    facts: (session, data) => [
      sessionTime(session),
      ...sessionFigures(session, data.settings),
      loadOfSession(data, session),
      nameOfBox(session),
      toldSource(session),
    ],
    notes: ({ garminShotViewImport }) =>
      textOf(membersOf(membersOf(garminShotViewImport).summary).sessionNote),
    words: (session, { settings }) => [
      ...listOf(session.report),
      ...inEveryUnit((units) => sessionFigures(session, { ...settings, ...units }).join('\n')),
    ],
  },
};

export const CABINET_KINDS: readonly CabinetKind[] = (Object.keys(KINDS) as CabinetItemKind[]).map(
  (kind) => ({
    kind,
    ...KINDS[kind],
  }),
);
