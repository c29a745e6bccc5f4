import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { remembered, rememberedBeside } from '../shared/remembered';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { partKind } from './catalog/categories';
import type { Maxima } from './charges/known-charge';
import { loadsByName } from './charges/named-loads';
import { withUnit } from './charges/numbers/written-values';
import { type Subject, writtenNotice } from './charges/written-charges';
import { loadCautions } from './load-cautions';
import { bulletsAmong } from './parts/part-values';
import type { ComponentRecord, LoadProfile } from './record-types';
import { recipeWhenFired, withFormerRecipe } from './rounds/former-recipes';

// What is written in records that have no charge of their own, and what it is about.

type Held = Pick<LocalData, 'rifles' | 'loads'> &
  Maxima &
  Partial<Pick<LocalData, 'components' | 'reloadBatches' | 'reloadingEquipment'>>;

/** They throw powder, or weigh it. */
const OF_POWDER: readonly string[] = ['Powder measure', 'Scale'];

const subjectOf = ({ name }: Stored): Subject => ({ title: textOf(name) });

const loadsOf = (rifle: unknown, loads: readonly LoadProfile[]): LoadProfile[] =>
  loads.filter((load) => load.rifleId === rifle && isPersonalItemVisible(load));

export const ABOUT = {
  rifle: ({ id, name, caliber }: Stored, { loads }: Pick<Held, 'loads'>): Subject => ({
    title: textOf(name),
    rifle: { id: textOf(id), caliber: textOf(caliber) },
    loads: loadsOf(id, loads),
  }),
  component: (part: Stored): Subject => {
    const about = subjectOf(part);
    const kind = partKind(textOf(part.categoryCode));
    return {
      ...about,
      powder: kind === 'powder' ? about.title : undefined,
      bullet: kind === 'projectile' ? bulletsAmong([part as unknown as ComponentRecord])[0] : undefined,
    };
  },
  equipment: subjectOf,
  equipmentSetting: (
    { title, equipmentId, rifleId, loadId }: Stored,
    { rifles, loads, reloadingEquipment = [] }: Pick<Held, 'rifles' | 'loads' | 'reloadingEquipment'>,
  ): Subject => {
    const load = loads.find(({ id }) => id === loadId);
    const tool = reloadingEquipment.find(({ id }) => id === equipmentId);
    return {
      title: textOf(title),
      load,
      rifle: rifles.find(({ id }) => id === rifleId),
      loads: loadsOf(rifleId, loads),
      isSetting: true,
      thrownGrains: tool && OF_POWDER.includes(tool.category) ? (load?.powderChargeGrains ?? 0) : undefined,
    };
  },
  /** What was in its rounds then: the load may have another powder by now. */
  chronographSession: (session: Stored, { loads }: Pick<Held, 'loads'>): Subject => {
    const load = loads.find(({ id }) => id === session.loadId);
    const then = load && recipeWhenFired(load, session);
    return { ...subjectOf(session), load: then ? withFormerRecipe(load, then) : load };
  },
};

type WrittenKind = keyof typeof ABOUT;

/** All that may tell of a charge, whichever member has it. Ids and times are longer, and have no gap. */
const textsOf = (item: Stored): string[] =>
  Object.values(item)
    .filter((value) => typeof value === 'string')
    .filter((text) => /\d|gr/i.test(text) && (text.length < 16 || /\s/.test(text)));

const WORDS: Readonly<Record<WrittenKind, (item: Stored, about: Subject) => unknown[]>> = {
  rifle: textsOf,
  component: (part) => [...textsOf(part), ...listOf(part.values).map(specificationText)],
  equipment: textsOf,
  equipmentSetting: (setting, { thrownGrains }) => [
    setting.title,
    withUnit(textOf(setting.value), setting, thrownGrains),
    setting.notes,
  ],
  chronographSession: ({ fileName }) => [fileName],
};

function specificationText(stored: unknown): string {
  const { label, value, unit } = membersOf(stored);
  return `${textOf(label)} ${withUnit(textOf(value), { unit, title: label })}`;
}

type NoticedKind = WrittenKind | 'load';

export const hasNotice = (kind: string): kind is NoticedKind => kind === 'load' || kind in ABOUT;

function noticeOf(kind: WrittenKind, item: object, document: Held): string {
  const stored = membersOf(item);
  const about = ABOUT[kind](stored, document);
  return writtenNotice(WORDS[kind](stored, about).map(textOf), about, document);
}

const noticesOf = (kind: WrittenKind, others: readonly (keyof Held)[] = []) =>
  rememberedBeside<Held, object, string>(
    ['publishedCharges', 'confirmedChanges', 'loads', ...others],
    (document, item) => noticeOf(kind, item, document),
  );

/** Only what is set or was fired for a load is judged beside its charge: a saved load mustn't have years of parts read again. */
const BESIDE_LOADS: readonly WrittenKind[] = ['equipmentSetting', 'chronographSession'];
const withLoadsByName = remembered((document: Held) => ({ ...document, loads: loadsByName(document.loads) }));

const NOTICES: Readonly<Record<WrittenKind, ReturnType<typeof noticesOf>>> = {
  rifle: noticesOf('rifle'),
  component: noticesOf('component'),
  equipment: noticesOf('equipment'),
  equipmentSetting: noticesOf('equipmentSetting', ['rifles', 'reloadingEquipment']),
  chronographSession: noticesOf('chronographSession'),
};

/**
 * What stands at a record for as long as it has, or tells of, more powder than is published, or a bullet that doesn't fit;
 * empty otherwise. Lists ask it of all their records, with every change.
 */
export const recordNotice = (kind: NoticedKind, item: object, document: Held): string =>
  kind === 'load'
    ? loadCautions(item as LoadProfile, document)
        .map(({ message }) => message)
        .join(' ')
    : NOTICES[kind](BESIDE_LOADS.includes(kind) ? document : withLoadsByName(document), item);
