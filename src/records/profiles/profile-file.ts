import { changedFields } from '../../document/items/fields';
import type { PersonalRecord } from '../../document/items/kinds';
import { inUseAgain, isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import {
  isRecord,
  listOf,
  membersOf,
  numberOr,
  numberOrNull,
  type Stored,
  textOf,
} from '../../shared/stored-values';
import { nowIso, paperTime } from '../../shared/times';
import { bcText } from '../../shared/units';
import { activeLoad, activeRifle } from '../active-pair';
import { chargeCaution } from '../charges/charge-doubts';
import { knownCharge, knownInAccount } from '../charges/known-charge';
import { broughtByLoads, toldHere } from '../charges/published/published-charges';
import { RECORD_FIELDS } from '../join/record-fields';
import { withoutImportMark } from '../names/import-mark';
import type {
  ComponentAttachment,
  ComponentRecord,
  EquipmentRecord,
  EquipmentSettingRecord,
  LoadProfile,
  RifleProfile,
} from '../record-types';
import { recordNotice } from '../record-words';
import { normalizeLoads } from '../repair/load';
import { scopePartOf, scopeSince } from '../rifle/mounted';

const PROFILE_FORMAT = 'QUENLARK_PERSONAL_PROFILE_V2';

/** One rifle and load with all that belongs to them, as it travels to another phone or account. */
export interface PersonalProfileExport {
  format: typeof PROFILE_FORMAT;
  exportedAt: string;
  rifle: RifleProfile;
  load: LoadProfile;
  dope: StoredRecord[];
  components: ComponentRecord[];
  equipment: EquipmentRecord[];
  equipmentSettings: EquipmentSettingRecord[];
  /** The sender's names of the other rifles and loads that settings were made for, by their ids. */
  otherOwners?: Record<string, string>;
  /** What the sender's solutions use in place of the load's own coefficient, to be told: the calibration stays there. */
  calibratedBcG7?: number;
  /** Why that may not be right. */
  calibrationDoubt?: string;
  /** What the sender knows of the load at the zero. */
  zero?: ZeroOfFile;
  /** How it misses there, for older releases: they tell it once. */
  missAtZero?: string;
}

/** Whether the scope was turned since, whoever gets the file is asked. */
export type ZeroOfFile = Omit<SentZero, 'loadId'> & Pick<Zeroing, 'round'>;
type Zeroing = LocalData['zeroings'][number];
type SentZero = NonNullable<Zeroing['sent']>;

/** What other subjects know of the sender's active rifle and load, and the copy's solutions would else lack. */
export interface ToldOfProfile {
  /** The coefficient that solutions use in place of the load's own; null while they use its own. */
  calibratedBcG7(document: LocalData, load: LoadProfile): number | null;
  /** Why the calibration that has found it may not stand any more; empty while it does. */
  calibrationDoubt(document: LocalData, load: LoadProfile): string;
  /** How warm it was when its velocity was measured. */
  velocityAtC(document: LocalData, load: LoadProfile): number | null | undefined;
  /** What is known of the load where the rifle is zeroed. */
  zeroToSend(document: LocalData, rifle: RifleProfile, load: LoadProfile): ZeroOfFile | undefined;
  /** The DOPE records whose results count: whoever gets the others would take them for confirmed. */
  countingDope(document: LocalData): readonly StoredRecord[];
}

const NOTHING_TOLD: ToldOfProfile = {
  calibratedBcG7: () => null,
  calibrationDoubt: () => '',
  velocityAtC: () => null,
  zeroToSend: () => undefined,
  countingDope: ({ dopeRecords }) => dopeRecords.filter(isPersonalItemVisible),
};

/** With how warm it was when its velocity was measured: the stored one may be that of a former velocity, or stand with the session. */
function withMeasuredAtC(document: LocalData, load: LoadProfile, told: Partial<ToldOfProfile>): LoadProfile {
  const { velocityAtC } = { ...NOTHING_TOLD, ...told };
  const measuredAtC = velocityAtC(document, load) ?? null;
  return measuredAtC === null
    ? load
    : { ...load, muzzleVelocityTemperatureC: measuredAtC, temperatureOfFps: undefined };
}

/** A load as a copy of it says it, which has no session or calibration beside it. */
export function asCopied(document: LocalData, load: LoadProfile, told: Partial<ToldOfProfile>): LoadProfile {
  const { calibratedBcG7 } = { ...NOTHING_TOLD, ...told };
  return withCalibrated({
    load: withMeasuredAtC(document, load, told),
    calibratedBcG7: calibratedBcG7(document, load),
  }) as unknown as LoadProfile;
}

/** When its owner changed each field is nobody else's business. */
const withoutFieldTimes = <Item extends PersonalRecord>(item: Item): Item => ({
  ...item,
  fieldTimes: undefined,
});

/** The active pair as a file holds it, with its tools: their settings for other rifles and loads are nobody else’s business. */
export function personalProfileExport(
  document: LocalData,
  told: Partial<ToldOfProfile> = {},
): PersonalProfileExport {
  const { calibratedBcG7, calibrationDoubt, zeroToSend, countingDope } = { ...NOTHING_TOLD, ...told };
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  if (!rifle || !load) {
    throw new Error('Select or create a rifle and load profile before exporting a rifle-and-load profile.');
  }
  const attachments = [...rifle.componentAttachments, ...load.componentAttachments];
  const componentIds = new Set(attachments.map(({ componentId }) => componentId));
  const { equipmentSettings } = document;
  const { published } = knownCharge(load, document.publishedCharges);
  const ownSettings = equipmentSettings.filter(
    (setting) => setting.rifleId === rifle.id || setting.loadId === load.id,
  );
  const usedToolIds = new Set(ownSettings.map(({ equipmentId }) => equipmentId));
  const equipment = document.reloadingEquipment.filter(({ id }) => usedToolIds.has(id));
  const pair = { rifleId: rifle.id, loadId: load.id };
  const zero = zeroToSend(document, rifle, load);
  const settings = equipmentSettings.filter(
    (setting) => usedToolIds.has(setting.equipmentId) && !otherOwnerOf(setting, pair),
  );
  return {
    format: PROFILE_FORMAT,
    exportedAt: nowIso(),
    rifle: {
      ...withoutFieldTimes(rifle),
      formerNames: undefined,
      // Neither what was shot with them nor their parts are in the file.
      remountedAt: undefined,
      formerMounted: undefined,
      formerBarrels: undefined,
      isRebarrelled: undefined,
      unnamedBarrel: undefined,
      correctedLength: undefined,
      correctedSight: undefined,
      formerScopes: undefined,
      ownScope: undefined,
      // What else its owner had entered before, a published part gives back to them alone.
      replaced: undefined,
    },
    load: {
      ...withoutFieldTimes(withMeasuredAtC(document, load, told)),
      // What this rifle has shown says little of another one.
      publishedCharge: published && { ...published, remarks: undefined, saidOfNames: undefined },
      formerNames: undefined,
      replaced: undefined,
      // Whoever gets it compares for themselves.
      comparedWith: undefined,
      wordsComparedWith: undefined,
      // The other load isn't in the file, nor what becomes of its calibration.
      takenOverG7: undefined,
      velocityOfShots: undefined,
      formerRecipes: undefined,
      recipeSince: undefined,
      recipeCorrectedAt: undefined,
      wrongRecipes: undefined,
      verifiedAt: undefined,
    },
    dope: countingDope(document)
      .filter(({ rifleId, loadId }) => rifleId === rifle.id && loadId === load.id)
      .map(withoutFieldTimes),
    components: document.components.filter(({ id }) => componentIds.has(id)).map(withoutFieldTimes),
    equipment: equipment.map(withoutFieldTimes),
    equipmentSettings: settings.map(withoutFieldTimes),
    calibratedBcG7: calibratedBcG7(document, load) ?? undefined,
    calibrationDoubt: calibrationDoubt(document, load) || undefined,
    zero,
    missAtZero: zero?.missingRad && zero.text,
  };
}

/** For which other load or rifle a setting was made; undefined for one of this pair, and for a general one. */
function otherOwnerOf(
  { rifleId, loadId }: { rifleId?: unknown; loadId?: unknown },
  pair: { rifleId: unknown; loadId: unknown },
): { kind: string; id: string } | undefined {
  return [
    { kind: 'load', id: loadId === pair.loadId ? '' : textOf(loadId) },
    { kind: 'rifle', id: rifleId === pair.rifleId ? '' : textOf(rifleId) },
  ].find(({ id }) => id !== '');
}

type Carried = Pick<
  LocalData,
  'rifles' | 'loads' | 'components' | 'reloadingEquipment' | 'equipmentSettings'
>;

/** What charges are held to on the phone that gets a profile. */
type KnownHere = Partial<Pick<LocalData, 'publishedCharges'>>;

/**
 * What in a profile gives more powder than is published, by the load's own maximum or, where its plan is known here, by what that says
 * by now: somebody else will load by it.
 */
export function chargeNotices(
  carried: Carried,
  { publishedCharges: knownHere = [] }: KnownHere = {},
): string[] {
  // What an earlier copy of a load has brought may have been lowered by its plan since.
  const publishedCharges = [...knownHere, ...broughtByLoads(carried.loads, toldHere(knownHere))];
  const held = { ...carried, publishedCharges, confirmedChanges: [] };
  const loads = normalizeLoads(carried.loads, carried.rifles);
  const written = [
    ...carried.rifles.map((item) => [item.name, 'rifle', item] as const),
    ...carried.components.map((item) => [item.name, 'component', item] as const),
    ...carried.reloadingEquipment.map((item) => [item.name, 'equipment', item] as const),
    ...carried.equipmentSettings.map((item) => [item.title, 'equipmentSetting', item] as const),
  ];
  return [
    ...loads.map(
      (load) =>
        recordNotice('load', load, held) ||
        // Nobody has looked at it here.
        chargeCaution(load.powderChargeGrains, { ...knownInAccount(load, held), ofLoad: 0 }),
    ),
    ...written.map(([name, kind, item]) => {
      const notice = recordNotice(kind, item, held);
      return notice && `${textOf(name)}: ${notice}`;
    }),
  ].filter(Boolean);
}

interface CalibratedFile {
  load?: unknown;
  calibratedBcG7?: unknown;
  calibrationDoubt?: unknown;
}

/** Says which coefficient the copy of a calibrated load has; empty for any other. */
export function calibrationNote(
  whose: string,
  { load, calibratedBcG7, calibrationDoubt }: CalibratedFile,
): string {
  const calibrated = numberOrNull(calibratedBcG7);
  if (calibrated === null) return '';
  const { bcG7, publishedBcG7 } = membersOf(load);
  const [used, sent] = [calibrated, numberOr(bcG7, 0) || numberOr(publishedBcG7, 0)].map(bcText);
  return [
    `${whose} solutions use the calibrated G7 ${used} in place of ${sent}. The copy has it as its own.`,
    textOf(calibrationDoubt),
  ]
    .filter(Boolean)
    .join(' ');
}

/** A calibration stays with its shots; what it has found goes along. */
const withCalibrated = ({ load, calibratedBcG7 }: CalibratedFile): FileRecord => {
  const calibrated = numberOrNull(calibratedBcG7) ?? 0;
  return { ...membersOf(load), ...(calibrated > 0 && { bcG7: calibrated }) };
};

export function profileFileName({ name }: RifleProfile): string {
  return `TallowVane-${name.replace(/[^A-Za-z0-9]+/g, '-')}.json`;
}

/** An independent copy of a profile file's records, ready to be added. */
export interface PersonalProfileCopy {
  /** What it holds, for the user to confirm. */
  summary: string;
  rifleId: string;
  loadId: string;
  addTo(document: LocalData): LocalData;
}

const importedName = (name: unknown, unnamed: string): string =>
  `${withoutImportMark(textOf(name)) || unnamed} (imported)`;

/** When a copy came, which tells it from the others of its name; empty for what its owner has made or named. */
export function importedWhen(item: Stored | RifleProfile | LoadProfile): string {
  const name = textOf(item.name);
  return name === withoutImportMark(name) ? '' : `imported ${paperTime(textOf(item.createdAt))}`;
}

/** A record as the file holds it: the document repairs what it adds, so nothing more is asked of it. */
type FileRecord = Record<string, unknown>;

/** Reads a profile file. Every record gets a new id, so that nothing links the copy to the sender's records. */
export function personalProfileCopy(fileText: string, knownHere: KnownHere = {}): PersonalProfileCopy {
  const file = parsed(fileText);
  if (!isRecord(file) || file.format !== PROFILE_FORMAT || !isRecord(file.rifle) || !isRecord(file.load)) {
    throw new Error('This is not a compatible TallowVane personal-profile export.');
  }
  requireNumbers(file.load);
  const rifleId = makeId('rifle');
  const loadId = makeId('load');
  const components = copiesOf(file.components, 'component');
  const tools = copiesOf(file.equipment, 'equipment');
  const dope = copiesOf(file.dope, 'dope', () => ({ rifleId, loadId }));
  const sent = { rifleId: file.rifle.id, loadId: file.load.id };
  /** All settings of a tool come along, and under the copy's name another load's would pass for that of this one. */
  const titleOf = (setting: FileRecord) => {
    const other = otherOwnerOf(setting, sent);
    const name = other && textOf(membersOf(file.otherOwners)[other.id]);
    return other && { title: `${textOf(setting.title)} (of another ${other.kind}${name && `: ${name}`})` };
  };
  const settings = copiesOf(file.equipmentSettings, 'equipment-setting', (setting) => ({
    ...titleOf(setting),
    equipmentId: tools.newIds.get(setting.equipmentId),
    rifleId: setting.rifleId ? rifleId : null,
    loadId: setting.loadId ? loadId : null,
  }));
  const times = copyTimes();
  const zeroDistanceM = numberOr(file.rifle.zeroDistanceM, 0);
  const rifle = {
    ...file.rifle,
    id: rifleId,
    name: importedName(file.rifle.name, 'Imported rifle'),
    componentAttachments: remapAttachments(file.rifle.componentAttachments, components.newIds),
    ...times,
  };
  const load = {
    ...withCalibrated(file),
    id: loadId,
    rifleId,
    name: importedName(file.load.name, 'Imported load'),
    comparedWith: undefined,
    wordsComparedWith: undefined,
    componentAttachments: remapAttachments(file.load.componentAttachments, components.newIds),
    ...times,
  };
  const counts = [
    `Rifle: ${textOf(file.rifle.name) || 'Unnamed rifle'}`,
    `Load: ${textOf(file.load.name) || 'Unnamed load'}`,
    `Components: ${components.copies.length}`,
    `Equipment: ${tools.copies.length}`,
    `DOPE records: ${dope.copies.length}`,
  ];
  const added = {
    rifles: [rifle],
    loads: [load],
    components: components.copies,
    reloadingEquipment: tools.copies,
    equipmentSettings: settings.copies.filter(({ equipmentId }) => equipmentId),
    dopeRecords: dope.copies,
  } as unknown as LocalData;
  const miss = textOf(file.missAtZero);
  const knownOfZero = sentZero(file, loadId);
  const notes = [
    miss &&
      `The sender’s load misses at the zero. ${miss} The copy’s clicks say so until you have zeroed the scope.`,
    calibrationNote('The sender’s', file),
    ...chargeNotices(added, knownHere),
  ];
  return {
    summary: [...counts, ...notes.filter(Boolean).flatMap((note) => ['', note])].join('\n'),
    rifleId,
    loadId,
    addTo(document) {
      const { rifles, loads, components } = withKnownParts(added, document, times.createdAt);
      return {
        ...document,
        activeRifleId: rifleId,
        activeLoadId: loadId,
        rifles: [...document.rifles, ...withFreeNames(rifles, document.rifles)],
        loads: [...document.loads, ...withFreeNames(loads, document.loads)],
        components,
        reloadingEquipment: [...document.reloadingEquipment, ...added.reloadingEquipment],
        equipmentSettings: [...document.equipmentSettings, ...added.equipmentSettings],
        dopeRecords: [...added.dopeRecords, ...document.dopeRecords],
        // Whether the scope is still zeroed as its sender knew it, nobody here knows.
        zeroings: [
          ...document.zeroings,
          { rifleId, loadId: '', zeroDistanceM, at: times.createdAt, isNew: true, ...knownOfZero },
        ],
      };
    },
  };
}

/** What the sender knew of the zero. Older files only tell how the load misses there. */
function sentZero(file: FileRecord, loadId: string): Pick<Zeroing, 'sent' | 'round'> {
  const { text, missingRad, round } = membersOf(file.zero);
  const told = textOf(text) || textOf(file.missAtZero);
  if (!told) return {};
  const { elevation, wind } = membersOf(missingRad);
  const [up, right] = [elevation, wind].map(numberOrNull);
  const isMissKnown = typeof up === 'number' && typeof right === 'number';
  return {
    sent: { loadId, text: told, ...(isMissKnown && { missingRad: { elevation: up, wind: right } }) },
    ...(isRecord(round) && { round: round as Zeroing['round'] }),
  };
}

type Equipped = Pick<LocalData, 'rifles' | 'loads' | 'components'>;

/**
 * What comes along uses the parts that are here already, also out of the archive or Trash: each import would else add the same powder
 * again. Tools stay copies, because a setting is true of one die only, and so does a scope: another rifle’s is none of this one.
 */
function withKnownParts(
  { rifles, loads, components }: Equipped,
  { components: known, rifles: ownRifles }: Equipped,
  at: string,
): Equipped {
  const scopes = new Map(rifles.map((rifle) => [scopePartOf(rifle), scopeSince(rifle)]));
  /** The same rifle may have come before: then its scope was put on at the very same time. */
  const isOnAnother = (part: ComponentRecord, { id }: ComponentRecord) =>
    scopes.has(part.id) &&
    ownRifles.some((rifle) => scopePartOf(rifle) === id && scopeSince(rifle) !== scopes.get(part.id));
  const inUseFirst = [...known].sort(
    (a, b) => Number(!isPersonalItemVisible(a)) - Number(!isPersonalItemVisible(b)),
  );
  const twins = new Map(
    components.flatMap((part) => {
      const twin = inUseFirst.find((other) => isSamePart(other, part) && !isOnAnother(part, other));
      return twin ? [[part.id, twin.id] as const] : [];
    }),
  );
  const used = new Set(twins.values());
  const equipped = <Item extends RifleProfile | LoadProfile>(item: Item): Item => ({
    ...item,
    componentAttachments: item.componentAttachments.map((attachment) => ({
      ...attachment,
      componentId: twins.get(attachment.componentId) ?? attachment.componentId,
    })),
  });
  return {
    rifles: rifles.map(equipped),
    loads: loads.map(equipped),
    components: [
      ...known.map((part) => (used.has(part.id) ? inUseAgain(part, at) : part)),
      ...components.filter(({ id }) => !twins.has(id)),
    ],
  };
}

/** The owner may have noted more of it. */
function isSamePart(known: ComponentRecord, part: ComponentRecord): boolean {
  const told = Object.entries(part).filter(([, said]) => (Array.isArray(said) ? said.length > 0 : said));
  return changedFields(RECORD_FIELDS.component, known, { ...known, ...Object.fromEntries(told) }).size === 0;
}

/** Whoever gets a profile again must be able to tell the new copy from the old one. */
const withFreeNames = <Item extends { name: string }>(
  items: readonly Item[],
  known: readonly { name: string }[],
): Item[] =>
  items.map((item) => {
    const copies = known.filter(({ name }) => name.replace(/ \d+\)$/, ')') === item.name).length;
    return copies > 0 ? { ...item, name: item.name.replace(/\)$/, ` ${copies + 1})`) } : item;
  });

/** A charge that can't be read would be one that nobody knows of. */
function requireNumbers(load: FileRecord): void {
  for (const [member, name] of Object.entries(READ_BY_OTHERS)) {
    const value = load[member];
    const isNumber = typeof value === 'number' && value >= 0;
    if (value === undefined || value === null || isNumber) continue;
    throw new Error(
      `The load’s ${name} in this file is “${String(value)}”, which can’t be right. Nothing was imported.`,
    );
  }
}

const READ_BY_OTHERS = {
  powderChargeGrains: 'powder charge',
  bulletWeightGrains: 'bullet weight',
  muzzleVelocityFps: 'muzzle velocity',
  bcG7: 'G7 coefficient',
} as const satisfies Partial<Record<keyof LoadProfile, string>>;

/** A parser's own words would tell the user nothing of what is wrong. */
function parsed(fileText: string): unknown {
  try {
    return JSON.parse(fileText);
  } catch {
    return null;
  }
}

function copyTimes(): { createdAt: string; updatedAt: string } {
  const now = nowIso();
  return { createdAt: now, updatedAt: now };
}

function copiesOf(
  records: unknown,
  idPrefix: string,
  links: (record: FileRecord) => FileRecord = () => ({}),
): { copies: FileRecord[]; newIds: Map<unknown, string> } {
  const newIds = new Map<unknown, string>();
  const copies = listOf(records)
    .filter(isRecord)
    .map((record) => {
      const id = makeId(idPrefix);
      newIds.set(record.id, id);
      return { ...record, ...links(record), id, ...copyTimes() };
    });
  return { copies, newIds };
}

/** The attachments whose component came along, tied to its copy. */
function remapAttachments(attachments: unknown, newIds: ReadonlyMap<unknown, string>): ComponentAttachment[] {
  return (listOf(attachments).filter(isRecord) as unknown as ComponentAttachment[])
    .filter(({ componentId }) => newIds.has(componentId))
    .map((attachment) => ({ ...attachment, componentId: newIds.get(attachment.componentId) ?? '' }));
}
