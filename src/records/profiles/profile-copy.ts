import { changedFields } from '../../document/items/fields';
import { inUseAgain, isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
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
import { RECORD_FIELDS } from '../join/record-fields';
import { withoutImportMark } from '../names/import-mark';
import type { ComponentAttachment, ComponentRecord, LoadProfile, RifleProfile } from '../record-types';
import { scopePartOf, scopeSince } from '../rifle/mounted';
import { otherOwnerOf, PROFILE_FORMAT } from './profile-export';
import {
  calibrationNote,
  chargeNotices,
  type FileRecord,
  type KnownHere,
  withCalibrated,
} from './profile-notices';
import type { Zeroing } from './told-of-profile';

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

/** The record that all copies of a rifle or load go back to, also of one that is sent back; empty in a file that names none. */
export const originOf = ({ id, cameFrom }: { id?: unknown; cameFrom?: unknown }): string =>
  textOf(cameFrom) || textOf(id);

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
    cameFrom: originOf(file.rifle),
    name: importedName(file.rifle.name, 'Imported rifle'),
    componentAttachments: remapAttachments(file.rifle.componentAttachments, components.newIds),
    ...times,
  };
  const load = {
    ...withCalibrated(file),
    id: loadId,
    cameFrom: originOf(file.load),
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
  if (!told && !isRecord(round)) return {};
  const { elevation, wind } = membersOf(missingRad);
  const [up, right] = [elevation, wind].map(numberOrNull);
  const isMissKnown = typeof up === 'number' && typeof right === 'number';
  return {
    sent: { loadId, text: told, ...(isMissKnown && { missingRad: { elevation: up, wind: right } }) },
    ...(isRecord(round) && { round: round as unknown as Zeroing['round'] }),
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
  /** Two records of one rifle: what is tried out with its copy turns no scope of the other. */
  const withOwnScope = (rifle: RifleProfile): RifleProfile => {
    const scope = scopePartOf(rifle);
    return scope && used.has(scope) ? { ...rifle, ownScope: scope } : rifle;
  };
  return {
    rifles: rifles.map(equipped).map(withOwnScope),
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
