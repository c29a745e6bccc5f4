import { type FormKind, MEMBERS } from './ledger';

interface FormWords {
  page: string;
  save: RegExp;
  another: string;
  /** Says that the form holds a stored record. */
  editing: string;
}

/** How each form is found on the screen. */
export const WORDS: Readonly<Record<FormKind, FormWords>> = {
  rifle: {
    page: 'rifles',
    save: /^(ADD RIFLE|SAVE CHANGES)$/,
    another: 'CREATE ANOTHER RIFLE',
    editing: 'EDIT RIFLE',
  },
  load: {
    page: 'loads',
    save: /^(ADD LOAD|SAVE CHANGES)$/,
    another: 'CREATE ANOTHER LOAD',
    editing: 'EDIT LOAD',
  },
  component: {
    page: 'components',
    save: /^(ADD CUSTOM COMPONENT|SAVE COMPONENT)$/,
    another: 'CREATE ANOTHER PART',
    editing: 'EDIT CUSTOM PART',
  },
  equipment: {
    page: 'equipment',
    save: /^(ADD|SAVE) EQUIPMENT$/,
    another: 'REGISTER ANOTHER TOOL',
    editing: 'Update a tool',
  },
  equipmentSetting: {
    page: 'equipment',
    save: /^SAVE STANDARD SETTING$/,
    another: 'RECORD ANOTHER SETTING',
    editing: 'Update an equipment setting',
  },
  reloadBatch: {
    page: 'reloading',
    save: /^SAVE (QUICK BASIC BATCH|BATCH OFFLINE|REVIEW OFFLINE|AS A NEW BATCH)$/,
    another: 'CLOSE SAVED BATCH',
    editing: 'DIRECT ENTRY',
  },
};

/** Where the same is asked on several forms: the quick one of a batch, a sheet for all of it and one for single rounds. */
const FIELDS: Readonly<Partial<Record<FormKind, Readonly<Record<string, RegExp>>>>> = {
  reloadBatch: {
    name: /^reload-(quick-batch-)?lot$/,
    date: /^reload-(quick-batch-date|loadedAt)$/,
    rounds: /^reload-(quick-batch-rounds|intendedRoundCount)$/,
    charge: /^reload-(quick-batch-charge|powderChargeGrains)$/,
    coal: /^reload-(quick-batch-|batch |1\.0 )coal$/,
    caseLength: /^reload-(quick-batch-caseLength|(batch|1\.0) case_length)$/,
    notes: /^reload-(quick-batch-)?notes$/,
  },
};

/** What of a record is typed into its form. */
export const typedKeys = (kind: FormKind): string[] => Object.keys(FIELDS[kind] ?? MEMBERS[kind]);
export const fieldOf = (kind: FormKind, key: string): string | RegExp =>
  FIELDS[kind]?.[key] ?? `${kind}-${key}`;

/** What the catalogue has for a form, and the words that find it. */
export const PUBLISHED: Readonly<Partial<Record<FormKind, { choose: RegExp; words: string; item: RegExp }>>> =
  {
    rifle: {
      choose: /^(CHOOSE A|CHANGE) PUBLISHED RIFLE$/,
      words: 'tarnwick creedmoor',
      item: /^Tarnwick T20 Match 6.5 Creedmoor/,
    },
    load: { choose: /^SELECT PROJECTILE$/, words: '6.5 140', item: /^Corvane Longshore 6.5 mm 140 gr/ },
  };

/** Fills in a new load with what another one is made of. */
export const SAME = /^SAME BULLET AND POWDER AS /;
/** Says that a load is made for what its rifle has by now. */
export const FOR_THIS_BARREL = /^IT IS MADE FOR /;
/** Puts a corrected record into use in place of another one. */
export const AND_USE = /^SAVE AND USE THIS /;
/** Makes a new record out of the stored one whose form it is. */
export const AS_NEW = /^SAVE AS A NEW (RECORD|BATCH)$/;
/** What a value that looks like a slip is answered with. */
export const DOUBT =
  /^(Keep .* as |KEEP .*\d|YES, [\d.]+\sGR( OF .+)?$|IT TELLS OF NO CHARGE$|YES, A SECOND ONE$|YES, THE CHARGE IS RIGHT$)/;
/** What is asked of fields that the other phone has changed, once something else was typed there. */
export const OVERTAKEN = /^This was changed to (.+) meanwhile, and here stands (.+)\. Which one is right\?$/;
/** What is entered as one: whoever keeps some of it keeps all, also what is empty. */
export const AS_ONE: Readonly<Partial<Record<FormKind, readonly string[]>>> = {
  component: ['manufacturer', 'model', 'partNumber'],
};
/** Tells what has become of the record whose form it is. */
export const DELETED_MEANWHILE = / was deleted for good while /;
/** Opens the fields of a rifle. */
export const BY_HAND = /^(CREATE THIS RIFLE|CONTINUE EDITING) MANUALLY$/;
/** The field that names the record. */
export const NAME: Readonly<Record<FormKind, string>> = {
  rifle: 'name',
  load: 'name',
  component: 'name',
  equipment: 'name',
  equipmentSetting: 'title',
  reloadBatch: 'name',
};
/** What kind of thing it is, which no form knows by itself. */
export const TYPE: Readonly<Partial<Record<FormKind, string>>> = {
  component: 'Part type: Projectile',
  equipment: 'Equipment type: Press',
};
/** Without these nobody would save such a record. */
export const NEEDED: Readonly<Record<FormKind, readonly string[]>> = {
  rifle: ['name', 'caliber'],
  load: ['name', 'bullet', 'charge'],
  component: ['name'],
  equipment: ['name'],
  equipmentSetting: ['title', 'value'],
  reloadBatch: ['name', 'rounds'],
};

/** Text with a name in it, whose points are no more than that: "rifle 1." isn't "rifle 12.". */
export const saying = (before: string, name: string, after = ''): RegExp =>
  new RegExp(`^${before}${name.replaceAll('.', '\\.')}${after}`);
