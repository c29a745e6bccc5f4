import type { Collection, RecordIn } from '../model/records/snapshot';
import type { NeededMembers } from './needed-members';

/** A member of a record, or of a record inside it: "rifle.id". */
export type MemberPath<Item> = {
  [Member in keyof Item & string]: Item[Member] extends string | number | boolean | readonly unknown[] | null
    ? Member
    : Member | `${Member}.${keyof NonNullable<Item[Member]> & string}`;
}[keyof Item & string];

type CommandWord<Item> = string | ((record: Item) => string);

/** Every record says which form it has: a restore takes no other. */
interface AnyRecord {
  schemaVersion: 1;
}

/** All that the house knows of one kind of record. Null where the kind has no such thing. */
export interface RecordKind<Item extends AnyRecord> {
  table: `ld_${string}`;
  /** What a refusal calls the record. */
  label: string;
  /** Which member each column repeats, the key first. Null: the time of the save. */
  columns: Readonly<Record<string, MemberPath<Item> | null>>;
  /** Each for the rows of one account. */
  indexes: Readonly<Record<`ld_${string}_idx`, string>>;
  /** The other records that it names, by the member that names them. */
  refersTo: Readonly<{ [Path in MemberPath<Item>]?: Reference }>;
  /** The record that it must share its place with, down to the test point, and what is said when it doesn't. */
  scope: readonly [member: MemberPath<Item>, refusal: string] | null;
  /** Null: the record is stored once and never changes. */
  versions: Versions<Item> | null;
  /** Fails when the record doesn't say what its own fingerprints vouch for. */
  proof: ((record: Item) => void) | null;
  file: RecordFile<Item> | null;
  /** What the server is asked for the record's first save, and for a change of it. */
  command: { entityType: string; create: CommandWord<Item>; change: CommandWord<Item> | null };
  /** The server's own word for the kind, by which it sends such records. */
  pulledAs: string | null;

  // What few kinds have.

  /** Says that the record is another account's, where the label doesn't make that sentence. */
  foreign?: string;
  /** The fingerprint by which a record vouches for all else that it says: it is made anew for an owner with another id. */
  seal?: keyof Item & string;
  nullable?: readonly string[];
  unique?: readonly (readonly string[])[];
  /** Without these no page can show the record: it stays where it came from. */
  needs?: NeededMembers<Item>;
  /** What references can't say: whether the record fits those that an archive holds beside it. */
  fits?: (record: Item, find: Find) => boolean;
  /** Completes a record that an older form of the app stored. */
  repair?: (stored: Item) => Item;
  /** Belongs to no workspace: each shows those of the whole account. */
  isShared?: true;
  /** Snapshots begin with the record that was changed last. */
  newestFirst?: true;
  /** Tells the kind from another one that the server calls by the same word. */
  isPulled?: (value: object) => boolean;
  /** Nobody writes in it: all that it says is worked out, or copied from other records. */
  isWorkedOut?: true;
  /** The server hears of every save, even of one that changed nothing. */
  isAlwaysSent?: true;
}

/** Looks for another record of the same archive. */
export type Find = <Name extends Collection>(name: Name, id: string | null) => RecordIn<Name> | undefined;

export interface Versions<Item> {
  /** The columns that a later version may change. */
  columns: readonly string[];
  /** Where the record belongs. No later version moves it. */
  fixed: readonly MemberPath<Item>[];
  moved: string;
  /** Fails when the next version lost something that is only ever added. */
  assertFollows: ((stored: Item, next: Item) => void) | null;
  /** The record without what each phone has in its own way. */
  portable: ((record: Item) => unknown) | null;
  /** How the server's version and this phone's become one; or the owner chooses. */
  meeting: { join: (pulled: Item, stored: Item) => Item } | { ownerChooses: Choice<Item> };
}

/** Two versions of which the owner keeps one. Neither may have moved. */
export interface Choice<Item> {
  moved: string;
  /** All that two versions can differ in, field by field: the time of a save is no difference by itself. */
  said: (record: Item) => object;
  /** Fields that mean something only together. Of all others, each phone may have changed one without touching the rest. */
  together: readonly (keyof Item)[];
  /** The version with these values of fields, unless each is a member of its own. */
  withFields?: (version: Item, values: Readonly<Record<string, unknown>>) => Item;
  /** Whether people write on in the field: nobody chooses between what two of them have added. */
  isNote: (field: string) => boolean;
  /** Whether the larger value holds where both phones have changed the field: that is nothing to choose about. */
  isCount?: (field: string) => boolean;
  /** The chosen version with what stays of the other one all the same; itself when it lacks nothing. */
  complete: (chosen: Item, other: Item) => Item;
  /** The same, but only with what is never changed once it was added; all of that, unless this is given. */
  withAdded?: (chosen: Item, other: Item) => Item;
  /**
   * Whether the two tell by themselves that neither knew what the other one says of the same thing; but for what the first one
   * still has as it was in the version that both began with, if that is known.
   */
  areApart?: (version: Item, other: Item, origin: Item | null) => boolean;
}

/** A file that belongs to the record, and the members that tell of it. */
export interface RecordFile<Item> {
  recordType: 'evidence' | 'artifact';
  /** SHA-256. */
  hash: MemberPath<Item>;
  mimeType: string;
  fileName: MemberPath<Item> | null;
  /** Where it lies on this phone: the first place that is named. */
  places: readonly string[];
  /** Stands in their stead when two phones' records are compared. */
  anyPlace: string;
  /** Set when only the server has the file. */
  isElsewhere: string | null;
}

/** Another record that must be there. */
export interface Reference {
  to: Collection;
  /** What both records must say alike. */
  common: readonly string[];
  /** Whether the record may say that there is none. */
  isOptional: boolean;
  /** Who asks for it: the row, which can't be stored before it; a whole account; or only an archive, which has all of a plan. */
  askedBy: 'row' | 'account' | 'archive';
}

const reference =
  (askedBy: Reference['askedBy']) =>
  (to: Collection, ...common: string[]): Reference => ({ to, common, isOptional: false, askedBy });

/** Must be stored before the record. */
export const parent = reference('row');
/** No save looks for it, but a whole account that is restored must hold it. */
export const inAccount = reference('account');
/** Only an archive must hold it. */
export const inArchive = reference('archive');
export const orNone = (other: Reference): Reference => ({ ...other, isOptional: true });

// What most kinds repeat in their columns, and refer to.

export const WORKSPACE = { account_id: 'accountId', profile_id: 'rifleProjectileProfileId' } as const;
export const REVISION = { ...WORKSPACE, plan_id: 'planId', revision_id: 'revisionId' } as const;
export const RUN = { ...REVISION, run_id: 'runId' } as const;
export const CREATED = { created_at: 'createdAt' } as const;
export const CHANGED = { ...CREATED, updated_at: 'updatedAt' } as const;

export const IN_WORKSPACE = { rifleProjectileProfileId: parent('profiles') } as const;
export const IN_REVISION = { planId: inArchive('plans'), revisionId: inArchive('revisions') } as const;
