import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { rememberedBeside } from '../shared/remembered';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { partKind } from './catalog/categories';
import type { Maxima } from './charges/known-charge';
import { withUnit } from './charges/numbers/written-values';
import { asNotes, type Subject, writtenNotice } from './charges/written-charges';
import { loadCautions } from './load-cautions';
import type { LoadProfile } from './record-types';
import { recipeWhenFired, withFormerRecipe } from './rounds/former-recipes';

// What is written in records that have no charge of their own, and what it is about.

type Held = Pick<LocalData, 'rifles' | 'loads'> &
  Maxima &
  Partial<Pick<LocalData, 'reloadingEquipment' | 'components' | 'reloadBatches'>>;

/** Of these, no setting says how much powder there is. */
const WITHOUT_POWDER = ['Press', 'Die', 'Chronograph', 'Measuring tool'];
/** What throws or weighs it. */
const OF_POWDER = ['Powder measure', 'Scale'];

const subjectOf = ({ id, name }: Stored): Subject => ({ id: textOf(id), title: textOf(name) });

const ofCategory = (category = ''): Pick<Subject, 'isOfPowder' | 'isWithoutPowder'> => ({
  isOfPowder: OF_POWDER.includes(category),
  isWithoutPowder: WITHOUT_POWDER.includes(category),
});

const wordsIn = (text: string): string => ` ${(text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []).join(' ')} `;

/** The load that a title names, such as "Drop for Winter match". The steps of a ladder share a name: the greatest charge may stand. */
const loadNamedIn = (title: string, loads: readonly LoadProfile[]): LoadProfile | undefined =>
  loads
    .filter(
      (load) =>
        isPersonalItemVisible(load) && load.name.trim() && wordsIn(title).includes(wordsIn(load.name)),
    )
    .sort((a, b) => b.name.length - a.name.length || b.powderChargeGrains - a.powderChargeGrains)[0];

export const ABOUT = {
  rifle: ({ id, name, caliber }: Stored, { rifles }: Pick<Held, 'rifles'>): Subject => ({
    ...subjectOf({ id, name }),
    rifle: { id: textOf(id), caliber: textOf(caliber) },
    rifles,
  }),
  component: (part: Stored): Subject => ({
    ...subjectOf(part),
    isBullet: partKind(textOf(part.categoryCode)) === 'projectile',
    isPowder: partKind(textOf(part.categoryCode)) === 'powder',
  }),
  equipment: (tool: Stored, { rifles }: Pick<Held, 'rifles'>): Subject => ({
    ...subjectOf(tool),
    rifles,
    ...ofCategory(textOf(tool.category)),
  }),
  equipmentSetting: (
    { id, title, rifleId, loadId, equipmentId }: Stored,
    { rifles, loads, reloadingEquipment = [] }: Pick<Held, 'rifles' | 'loads' | 'reloadingEquipment'>,
  ): Subject => ({
    ...subjectOf({ id, name: title }),
    load: loads.find(({ id }) => id === loadId) ?? loadNamedIn(textOf(title), loads),
    rifle: rifles.find(({ id }) => id === rifleId),
    rifles,
    isSetting: true,
    ...ofCategory(reloadingEquipment.find(({ id }) => id === equipmentId)?.category),
  }),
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

const WORDS: Readonly<Record<WrittenKind, (item: Stored) => unknown[]>> = {
  rifle: textsOf,
  component: (part) => [...textsOf(part), ...listOf(part.values).map(specificationText)],
  equipment: textsOf,
  equipmentSetting: (setting) => [setting.title, withUnit(textOf(setting.value), setting), setting.notes],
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
  return (
    writtenNotice(WORDS[kind](stored).map(textOf), about, document) ||
    writtenNotice([textOf(stored.notes)], asNotes(about), document)
  );
}

/** Only what is set for a load or rifle is judged beside those: a saved load mustn't have years of parts read again. */
const noticesOf = (kind: WrittenKind, others: readonly (keyof Held)[] = []) =>
  rememberedBeside<Held, object, string>(
    ['publishedCharges', 'notedMaxima', 'confirmedChanges', ...others],
    (document, item) => noticeOf(kind, item, document),
  );

const NOTICES: Readonly<Record<WrittenKind, ReturnType<typeof noticesOf>>> = {
  rifle: noticesOf('rifle', ['rifles']),
  component: noticesOf('component'),
  equipment: noticesOf('equipment', ['rifles']),
  equipmentSetting: noticesOf('equipmentSetting', ['rifles', 'loads', 'reloadingEquipment']),
  chronographSession: noticesOf('chronographSession', ['loads']),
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
    : NOTICES[kind](document, item);
