import { isSaidAlike } from '../../../document/items/fields';
import { COLLECTION_OF_KIND } from '../../../document/items/kinds';
import { lifecycleOf } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { activeLoad, activeRifle } from '../../../records/active-pair';
import { answerAbout, isOneCartridge } from '../../../records/cartridges/same-cartridge';
import type { CartridgeAnswer, RifleProfile } from '../../../records/record-types';
import { listOf, membersOf, type Stored, textOf } from '../../../shared/stored-values';

/** The fields that the person fills in, and the member of the record in which each text is found again. */
export const MEMBERS = {
  rifle: {
    name: 'name',
    make: 'make',
    caliber: 'caliber',
    barrel: 'barrelLengthMm',
    zero: 'zeroDistanceM',
    scope: 'scope',
    notes: 'notes',
  },
  load: {
    name: 'name',
    bullet: 'bullet',
    weight: 'bulletWeightGrains',
    velocity: 'muzzleVelocityFps',
    powder: 'powder',
    charge: 'powderChargeGrains',
    primer: 'primer',
    brass: 'brass',
    notes: 'notes',
  },
  component: {
    name: 'name',
    manufacturer: 'manufacturer',
    model: 'model',
    partNumber: 'partNumber',
    notes: 'notes',
  },
  equipment: { name: 'name', makeModel: 'makeModel', serialNumber: 'serialNumber', notes: 'notes' },
  equipmentSetting: { title: 'title', value: 'value', unit: 'unit', notes: 'notes' },
  reloadBatch: {
    name: 'lot',
    date: 'loadedAt',
    rounds: 'intendedRoundCount',
    coal: 'coalMm',
    caseLength: 'caseLengthMm',
    notes: 'notes',
    bullet: 'bullet',
    weight: 'bulletWeightGrains',
    powder: 'powder',
    charge: 'powderChargeGrains',
    primer: 'primer',
    brass: 'brass',
  },
} as const satisfies Record<string, Record<string, string>>;

export type FormKind = keyof typeof MEMBERS;
export const FORM_KINDS = Object.keys(MEMBERS) as FormKind[];

export type Texts = Record<string, string>;

export interface Entry {
  kind: FormKind;
  id: string;
  texts: Texts;
  state: 'active' | 'archived' | 'trashed';
  /** The record that this one belongs to: a load's rifle, a setting's tool, a batch's load. */
  owner: string;
  /** What a load was made for, whatever barrel its rifle has by now. */
  cartridge: string;
  /** All else that the record says: nobody changes that by saving another one. */
  rest: Stored;
}

/** What the app notes at a record by itself, also because of another one. */
const NOTED = [
  ...['id', 'lifecycle', 'archivedAt', 'trashedAt', 'createdAt', 'updatedAt', 'logged', 'fieldTimes'],
  ...['cartridge', 'names', 'partNames', 'namesTakenBack', 'recipeSince', 'formerRecipes', 'notedLines'],
];

export const nameOf = ({ texts }: Pick<Entry, 'texts'>): string => texts.name ?? texts.title ?? '';

const OWNERS: Partial<Record<FormKind, string>> = {
  load: 'rifleId',
  equipmentSetting: 'equipmentId',
  reloadBatch: 'loadId',
};

/** What a load says of its rounds, and each batch of its own. */
const IN_ROUNDS = ['bullet', 'weight', 'powder', 'charge', 'primer', 'brass'] as const;
const A_CHARGE_IS_FOR = ['bullet', 'weight', 'powder'];
/** What neither a batch nor its load said when it was logged, nobody knows: what the load says since is no word on it. */
const MAY_STAY_OPEN = ['primer', 'brass'];

export const inRounds = ({ texts }: Entry): Texts =>
  Object.fromEntries(IN_ROUNDS.map((key) => [key, plain(texts[key])]));

/** An empty measure counts as 0 until it is taken. */
const plain = (text: unknown) => (textOf(text) === '0' ? '' : textOf(text).trim());

/** A part's values without those that its loads fill in. */
const ownValues = ({ values }: Stored): unknown[] =>
  listOf(values).filter((value) => !/^(projectile|bc|published)_/.test(textOf(membersOf(value).fieldKey)));

export function recordsIn(document: LocalData): Entry[] {
  return FORM_KINDS.flatMap((kind) =>
    document[COLLECTION_OF_KIND[kind]].map((item) => {
      // What a worksheet says stands in a record of its own.
      const record = { ...membersOf(item), ...membersOf(membersOf(item).recordV2) };
      const texts = Object.entries(MEMBERS[kind]).map(([key, member]) => [key, plain(record[member])]);
      const known = new Set<string>([...NOTED, ...Object.values(MEMBERS[kind]), OWNERS[kind] ?? '']);
      const rest = Object.entries(record).filter(([member]) => !known.has(member));
      return {
        kind,
        id: item.id,
        texts: Object.fromEntries(texts),
        state: lifecycleOf(item).state,
        owner: textOf(record[OWNERS[kind] ?? '']),
        cartridge: kind === 'load' ? textOf(record.cartridge) : '',
        // A batch follows its load in many ways.
        rest: kind === 'reloadBatch' ? {} : { ...Object.fromEntries(rest), values: ownValues(record) },
      };
    }),
  );
}

const pairIn = (document: LocalData) => ({
  rifle: activeRifle(document)?.id ?? '',
  load: activeLoad(document)?.id ?? '',
});

/** What a person typed for which record, and which rifle and load they chose. */
export function createLedger() {
  const entries = new Map<string, Entry>();
  /** By batch, what its load didn't say when it was logged. */
  const unsaid = new Map<string, readonly string[]>();
  /** What the person said of two names for one rifle's cartridge, the last word first. */
  const answers = new Map<string, CartridgeAnswer[]>();
  let chosen = { rifle: '', load: '' };
  /** The load that each rifle was last in use with. */
  let last = new Map<string, string>();
  const nameById = (id: string) => entries.get(id)?.texts.name ?? (id || 'none');

  /** Nobody can fire a load that was made for another barrel. */
  function fits(load: Entry): boolean {
    const cartridgeAnswers = answers.get(load.owner);
    const caliber = entries.get(load.owner)?.texts.caliber ?? '';
    return isOneCartridge({ cartridgeAnswers }, load.cartridge, caliber) === true;
  }

  function pair(): typeof chosen {
    const load = entries.get(chosen.load);
    return load && !fits(load) ? { ...chosen, load: '' } : chosen;
  }

  /** With a rifle comes the load that it had last, or else the only one that fits. */
  function takeRifle(rifle: string): void {
    const own = [...entries.values()].filter(
      (entry) => entry.kind === 'load' && entry.owner === rifle && entry.state === 'active' && fits(entry),
    );
    const load = own.find(({ id }) => id === last.get(rifle)) ?? (own.length === 1 ? own[0] : undefined);
    choose({ rifle, load: load?.id ?? '' });
  }

  function choose(next: Partial<typeof chosen>): void {
    chosen = { ...chosen, ...next };
    if (chosen.load) last.set(chosen.rifle, chosen.load);
  }

  function faultsOf(entry: Entry, found: Entry | undefined, rifle: Partial<RifleProfile> = {}): string[] {
    const name = `${entry.kind} ${nameOf(entry)}`;
    if (!found) return [`${name} is gone.`];
    const faults = Object.entries(entry.texts)
      .filter(([key, text]) => plain(text) !== found.texts[key])
      .map(([key, text]) => `${name}: ${key} is “${found.texts[key]}”, not “${text}”.`);
    for (const member of Object.keys({ ...entry.rest, ...found.rest })) {
      const [was, is] = [entry, found].map(({ rest }) => rest[member]);
      if (!isSaidAlike(was ?? null, is ?? null)) {
        faults.push(`${name}: ${member} was ${JSON.stringify(was)} and is ${JSON.stringify(is)}.`);
      }
    }
    if (found.state !== entry.state) faults.push(`${name} is ${found.state}, not ${entry.state}.`);
    if (found.owner !== entry.owner) faults.push(`${name} belongs to ${nameById(found.owner)}.`);
    // What was begun under a former name of its cartridge may still say that.
    if (entry.cartridge && !isOneCartridge(rifle, found.cartridge, entry.cartridge)) {
      faults.push(`${name} is for ${found.cartridge}, not ${entry.cartridge}.`);
    }
    return faults;
  }

  return {
    entries: () => [...entries.values()],
    get: (id: string) => entries.get(id),
    /** What a rifle is made for by now. */
    barrelOf: (rifle: string) => entries.get(rifle)?.texts.caliber,
    fits,
    pair,
    takeRifle,
    strike: (id: string) => void entries.delete(id),
    write(entry: Entry) {
      const { kind, id, owner } = entry;
      if (kind === 'reloadBatch' && entries.get(id)?.owner !== owner) {
        const load = entries.get(owner);
        unsaid.set(
          id,
          MAY_STAY_OPEN.filter((key) => load && !plain(load.texts[key])),
        );
      }
      entries.set(id, entry);
    },
    /** A load got other values. Were they wrong before, they are so in the batches that were made with it. */
    changeLoad(before: Entry, now: Entry, wasWrong: boolean) {
      for (const batch of entries.values()) {
        if (batch.kind !== 'reloadBatch' || batch.owner !== before.id) continue;
        const { texts } = batch;
        const isOfLoad = (key: string) => !texts[key] || texts[key] === plain(before.texts[key]);
        const followed = IN_ROUNDS.flatMap((key) => {
          const [said, says] = [before, now].map((entry) => plain(entry.texts[key]));
          const isOpen =
            key === 'charge' ? A_CHARGE_IS_FOR.every(isOfLoad) && texts.charge : said && said !== says;
          const staysOpen = !texts[key] && unsaid.get(batch.id)?.includes(key);
          if (!isOpen || !isOfLoad(key) || staysOpen) return [];
          return [[key, wasWrong && says ? says : said]];
        });
        entries.set(batch.id, { ...batch, texts: { ...texts, ...Object.fromEntries(followed) } });
      }
    },
    hear: (rifle: string, answer: CartridgeAnswer) =>
      void answers.set(rifle, [answer, ...(answers.get(rifle) ?? [])]),
    /** What the person has said of two names of a rifle's cartridge. */
    said: (rifle: string, one: string, other: string) =>
      answerAbout({ cartridgeAnswers: answers.get(rifle) }, one, other),
    choose,
    /** A rifle that is restored for a load is in use again where no other one is. */
    bringBack(rifle: string) {
      if (!chosen.rifle) takeRifle(rifle);
    },
    /** What is put away is no longer chosen. */
    putAway(id: string) {
      if (chosen.rifle === id) chosen = { rifle: '', load: '' };
      if (chosen.load === id) chosen = { ...chosen, load: '' };
    },
    /** Goes on with what this phone has in use. */
    takeUp({ activeRifleId, activeLoadId, lastLoads }: LocalData) {
      chosen = { rifle: activeRifleId, load: activeLoadId };
      last = new Map(Object.entries(lastLoads));
    },

    /** What the record says otherwise than the person meant it. */
    faults(document: LocalData): string[] {
      const records = recordsIn(document);
      const byId = new Map(records.map((record) => [record.id, record]));
      // Saving a rifle or load makes parts by itself.
      const unknown = records.filter(({ kind, id }) => kind !== 'component' && !entries.has(id));
      const [now, meant] = [pairIn(document), pair()];
      return [
        ...[...entries.values()].flatMap((entry) => {
          const rifle = document.rifles.find(({ id }) => id === entry.owner);
          return faultsOf(entry, byId.get(entry.id), rifle);
        }),
        ...unknown.map((record) => `Nobody made the ${record.kind} ${nameOf(record)}.`),
        ...(['rifle', 'load'] as const)
          .filter((kind) => now[kind] !== meant[kind])
          .map((kind) => `The active ${kind} is ${nameById(now[kind])}, not ${nameById(meant[kind])}.`),
      ];
    },
  };
}

export type Ledger = ReturnType<typeof createLedger>;
