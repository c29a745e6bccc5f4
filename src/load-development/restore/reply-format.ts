/*
 * Turns an untyped server reply into workspaces, holding it against tables of rules on the way.
 * `ownerWorkspacesIn` settles the version and the owner of the reply first, then gives one cabinet
 * after another to `cabinetOf`, which reads the descriptors as one record and the history entry by
 * entry. One `Reply` goes along through all of it and carries the expected owner, the version that
 * decides which form applies, and the ids met so far. The order of members in a table counts,
 * because later rules read from `checked` and `above` what earlier ones accepted. Both functions
 * are generators: nothing is checked until a caller runs their steps.
 */
import type { Steps } from '../../shared/in-turns';
import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import type { CommandScope, SyncCommand } from '../commands/envelope';
import { iso, isoOrNull, optionalText, record, text, uuid, uuidOrNull } from '../commands/field-checks';
import {
  ID_LENGTH,
  LOAD_NAME_LENGTH,
  NAME_LENGTH,
  NOTES_LENGTH,
  PROJECTILE_KEY_LENGTH,
  TEXT_LENGTH,
} from '../model/values/field-rules';
import type { ArtifactReference } from './derived/artifacts';
import { ForeignDataError, orLeaveOut } from './derived/leave-out';
import {
  type Around,
  cutTo,
  fromOne,
  fromZero,
  hash,
  list,
  oneOf,
  optionalTextUpTo,
  orNull,
  type Rule,
  recordOf,
  textUpTo,
} from './format';
import type { DescribedWorkspace } from './profile';

// All that the server keeps of an owner's load development comes in one reply. One that isn't made like this is refused
// whole: it is another account's, or no such reply. Entries of the history, and what is listed beside it, are left out one
// by one.

/** One workspace with its whole history. */
export interface OwnerWorkspaceCabinet extends DescribedWorkspace {
  /**
   * Holds just the entries that passed `readCommand`, in the order of the reply, so it can be
   * shorter than what was sent.
   */
  commands: readonly SyncCommand[];
  artifactRefs: readonly ArtifactReference[];
  aiAuditRefs: readonly AiAuditReference[];
  acceptedLoads: readonly Stored[];
  /** Why something that was listed was left out. */
  warnings: string[];
}

/** An audit that the server made, or is making. */
export interface AiAuditReference {
  id: string;
  planId: string;
  revisionId: string;
  analysisRunId: string;
  manifestId: string;
  inputHash: string;
  state: string;
  freshness: string;
  /**
   * Set exactly when `state` is 'complete'; `readAudit` refuses the other combinations.
   */
  outputHash: string | null;
  createdAt: string;
  /**
   * Needed once `state` is 'complete', but an audit in another state may have it too.
   */
  completedAt: string | null;
}

/**
 * What the rules need to know of the reply around them. `seen` is one set for the whole reply and
 * is changed while checking, so copies of this object must go on sharing it.
 */
interface Reply {
  ownerUserId: string;
  schemaVersion: number;
  /** The ids that may stand in a reply only once. */
  seen: Set<string>;
}

/**
 * The refusal is part of the key, so ids clash only within one kind: a command and an artifact may
 * have the same id, two commands may not, even when they stand in different cabinets.
 */
const once =
  (refusal: string): Rule<Reply> =>
  (value, label, { seen }) => {
    const id = uuid(value, label);
    const key = refusal + id;
    if (seen.has(key)) throw new Error(refusal);
    seen.add(key);
    return id;
  };

/**
 * Makes a rule for an id that must equal one known already. `expected` is a function because that
 * id is found only while the reply is read, in the owner given or in a record checked before.
 */
const same =
  <Given>(expected: (around: Given & Around) => unknown, refusal: string): Rule<Given> =>
  (value, label, around) => {
    const id = uuid(value, label);
    if (id === expected(around)) return id;
    throw new Error(refusal);
  };

/**
 * Asks for no more than the owner, so it can be used on the snapshot, before there is a full
 * `Reply` with a version and a set of ids.
 */
const ofOwner = (refusal: string) =>
  same<Pick<Reply, 'ownerUserId'>>(({ ownerUserId }) => ownerUserId, refusal);

const COLLECTIONS = 'Canonical owner-workspace collections';

/**
 * The two collections are only checked to be lists here; what is in them is looked at later, when
 * version and owner are known to be right. A missing generation time becomes null, but one that is
 * there must be valid.
 */
const readSnapshot = recordOf<Pick<Reply, 'ownerUserId'>>([
  ['schemaVersion', '', oneOf([1, 2, 3], 'Unsupported canonical owner-workspace schema version.')],
  [
    'ownerUserId',
    'Canonical snapshot owner',
    ofOwner('Canonical owner-workspace response crossed the authenticated account boundary.'),
  ],
  [
    'generatedAt',
    'Canonical snapshot generation time',
    (value, label) => (value === undefined ? null : iso(value, label)),
  ],
  ['cabinets', COLLECTIONS, list],
  ['safetyAcknowledgements', COLLECTIONS, list],
]);

const readReply = recordOf<Pick<Reply, 'ownerUserId'>>([
  ['snapshot', 'Canonical owner-workspace snapshot', readSnapshot],
]);

/**
 * Also the list from which `parseScope` is made: a member added here is demanded of each cabinet
 * and is compared in each command.
 */
const SCOPE: readonly (keyof CommandScope)[] = [
  'ownerUserId',
  'rifleId',
  'projectileDefinitionId',
  'rifleProjectileProfileId',
  'workspaceId',
];

const parseScope = recordOf(SCOPE.map((member) => [member, `.${member}`, uuid]));

/**
 * Stands apart from the other rules because it checks a whole record and claims its profile: one
 * reply may hold a single cabinet for each rifle/projectile profile.
 */
const cabinetScope: Rule<Reply> = (value, label, { ownerUserId, seen }) => {
  const scope = parseScope(value, label, {});
  if (scope.ownerUserId !== ownerUserId) {
    throw new Error('Canonical cabinet crossed the authenticated account boundary.');
  }
  // Goes into `seen` without a prefix. It can't meet a key made by `once`, since those begin with
  // the text of a refusal.
  const id = `${scope.rifleProjectileProfileId}`;
  if (seen.has(id)) throw new Error('Canonical owner snapshot repeated a rifle/projectile profile.');
  seen.add(id);
  return scope;
};

/**
 * `above` is the record that encloses the one being read, here the cabinet. Its scope must have
 * been accepted already, or there would be nothing to compare with.
 */
const inScope = (member: keyof CommandScope, refusal: string) =>
  same(({ above }) => (above.scope as Stored)[member], refusal);

/**
 * For the descriptors of a cabinet. They are read outside `orLeaveOut`, so a single id that
 * differs from the scope fails the whole reply and not just one entry.
 */
const described = (member: keyof CommandScope) =>
  inScope(member, 'Canonical cabinet descriptors crossed their exact rifle/projectile scope.');

/** A measure, in the unit that the server keeps it in. */
const dimension: Rule = (value, label) => {
  // The measure comes as text: "0.308" gives 0.308, "abc" is refused as not finite, and "0" or
  // "-1" as not positive.
  const number = numberOrNull(text(value, label, 80));
  if (number === null) throw new Error(`${label} must be finite.`);
  if (number > 0) return number;
  throw new Error('Canonical projectile dimensions must be positive.');
};

const name = cutTo(NAME_LENGTH, text);
const nameIfAny = cutTo(NAME_LENGTH, optionalText);

const readRifle = recordOf<Reply>([
  ['id', 'Canonical rifle ID', described('rifleId')],
  ['clientKey', 'Canonical rifle client key', orNull(textUpTo(ID_LENGTH))],
  ['name', 'Canonical rifle name', name],
  ['make', 'Canonical rifle make', nameIfAny],
  ['model', 'Canonical rifle model', nameIfAny],
  ['caliber', 'Canonical rifle calibre', name],
]);

/**
 * A diameter of null is accepted from version 3 on; in versions 1 and 2 null goes to `dimension`
 * like any other value. `versionId` is kept because the profile is compared with it afterwards.
 */
const readProjectile = recordOf<Reply>([
  ['id', 'Canonical projectile ID', described('projectileDefinitionId')],
  ['clientKey', 'Canonical projectile client key', orNull(textUpTo(PROJECTILE_KEY_LENGTH))],
  ['stableId', 'Canonical projectile stable ID', name],
  ['version', 'Canonical projectile version', fromOne],
  ['versionId', 'Canonical projectile version ID', uuid],
  ['manufacturer', 'Canonical projectile manufacturer', name],
  ['model', 'Canonical projectile model', name],
  ['weightGrains', 'Canonical projectile weight', dimension],
  [
    'diameter',
    'Canonical projectile diameter',
    (value, label, around) =>
      value === null && around.schemaVersion >= 3 ? null : dimension(value, label, around),
  ],
  ['partNumber', 'Canonical projectile part number', nameIfAny],
]);

/**
 * Ties the descriptors together: the ids must be those of the scope, and the projectile version
 * must be the one that the projectile descriptor named. That descriptor is therefore read earlier,
 * in `FIRST_MEMBERS`.
 */
const readProfile = recordOf([
  ['id', 'Canonical profile ID', described('rifleProjectileProfileId')],
  ['ownerUserId', 'Canonical profile owner', described('ownerUserId')],
  ['rifleId', 'Canonical profile rifle', described('rifleId')],
  ['projectileDefinitionId', 'Canonical profile projectile', described('projectileDefinitionId')],
  [
    'projectileDefinitionVersionId',
    'Canonical profile projectile version',
    same(
      ({ above }) => (above.projectile as Stored).versionId,
      'Canonical profile and projectile descriptors disagree on projectile version identity.',
    ),
  ],
  ['rifleSetupVersionId', 'Canonical profile rifle setup version', uuid],
  ['configurationEpochId', 'Canonical profile configuration epoch', uuid],
  ['name', 'Canonical profile name', cutTo(TEXT_LENGTH, text)],
  ['notes', 'Canonical profile notes', cutTo(NOTES_LENGTH, optionalText)],
  ['createdAt', 'Canonical profile creation time', iso],
  ['updatedAt', 'Canonical profile update time', iso],
]);

const readWorkspace = recordOf<Reply>([
  ['id', 'Canonical workspace ID', described('workspaceId')],
  ['ownerUserId', 'Canonical workspace owner', described('ownerUserId')],
  ['rifleProjectileProfileId', 'Canonical workspace profile', described('rifleProjectileProfileId')],
  ['createdAt', 'Canonical workspace creation time', iso],
  ['updatedAt', 'Canonical workspace update time', iso],
]);

/**
 * The order is needed. `scope` comes first because the four descriptors are compared with it, and
 * `projectile` comes before `profile`, which reads its `versionId`. The commands are only checked
 * to be a list, so that a spoiled one can be left out later without losing the cabinet.
 */
const FIRST_MEMBERS = [
  ['scope', ' scope', cabinetScope],
  ['rifle', ' rifle', readRifle],
  ['projectile', ' projectile', readProjectile],
  ['profile', ' profile', readProfile],
  ['workspace', ' workspace', readWorkspace],
  ['commands', 'Canonical cabinet commands', list],
] as const;

/** In the first form of the reply, and since the second. */
const readFirstCabinet = recordOf<Reply>(FIRST_MEMBERS);
/**
 * From version 2 on, both lists of references must be there, even if empty. `acceptedLoads` may be
 * missing and then counts as empty.
 */
const readCabinet = recordOf<Reply>([
  ...FIRST_MEMBERS,
  ['artifactRefs', ' artifact references', list],
  ['aiAuditRefs', ' AI audit references', list],
  ['acceptedLoads', ' accepted loads', (value, label) => (value === undefined ? [] : list(value, label))],
]);

/**
 * Throws `ForeignDataError` and not a plain `Error`, which sets data of another owner or workspace
 * apart from an entry that is merely malformed.
 */
function ofHistory<Value>(value: Value, expected: unknown): Value {
  if (isSameContent(value, expected)) return value;
  throw new ForeignDataError('Canonical command history crossed the authenticated cabinet scope.');
}

/**
 * `commandId` stands first because the labels of later members quote it from `checked`. It is also
 * claimed first: when an entry fails at its payload, a second entry with the same id is still
 * refused as a duplicate. A scope that differs in its writing is parsed and compared once more
 * before it counts as foreign.
 */
const readCommand = recordOf<Reply>([
  ['commandId', 'Canonical command ID', once('Canonical owner snapshot contains a duplicate command ID.')],
  [
    'scope',
    '',
    // Nearly always it is the same to the letter.
    (value, _, { checked, above: { scope } }) =>
      isSameContent(value, scope)
        ? scope
        : ofHistory(parseScope(value, `Canonical command ${checked.commandId} scope`, {}), scope),
  ],
  [
    'actorUserId',
    'Canonical command actor',
    (value, label, { ownerUserId }) => ofHistory(uuid(value, label), ownerUserId),
  ],
  ['baseVersion', 'Canonical command base version', orNull(fromZero)],
  ['idempotencyKey', 'Canonical command idempotency key', textUpTo(200)],
  ['deviceId', 'Canonical command device ID', uuid],
  ['occurredAt', 'Canonical command occurrence time', iso],
  ['type', 'Canonical command type', textUpTo(120)],
  ['payload', '', (value, _, { checked }) => record(value, `Canonical command ${checked.commandId} payload`)],
]);

/**
 * The id is claimed only after kind, content hash and download path were accepted. An entry
 * refused for one of those three doesn't take the id away from a sound entry that follows.
 */
const readArtifact = recordOf<Reply>([
  ['kind', ' kind', textUpTo(80)],
  ['contentHash', ' content hash', orNull(hash(' content hash is invalid.'))],
  ['downloadPath', ' download path', orNull(textUpTo(1000))],
  ['id', ' ID', once('Canonical owner snapshot contains a duplicate artifact reference ID.')],
  ['planId', ' plan ID', uuid],
  ['revisionId', ' revision ID', uuid],
  ['runId', ' run ID', uuidOrNull],
  ['analysisRunId', ' analysis ID', uuidOrNull],
  ['safetyNoticeVersion', ' safety notice version', textUpTo(100)],
  ['mimeType', ' MIME type', textUpTo(160)],
  ['byteSize', ' byte size', orNull(fromZero)],
  ['generatedAt', ' generation time', iso],
]);

const INVALID_HASH = ' contains an invalid hash.';

/**
 * `state` and `outputHash` must stay before `completedAt`, whose rule judges the three together.
 */
const readAudit = recordOf<Reply>([
  ['state', ' state', textUpTo(40)],
  ['freshness', ' freshness', textUpTo(40)],
  ['inputHash', ' input hash', hash(INVALID_HASH)],
  ['outputHash', ' output hash', orNull(hash(INVALID_HASH))],
  [
    'completedAt',
    ' completion time',
    (value, label, { name, checked }) => {
      const completedAt = isoOrNull(value, label);
      const isComplete = checked.state === 'complete';
      // For example, 'complete' with a time but a null hash is refused, and so is 'complete' with
      // a hash but no time.
      if (isComplete && !(completedAt && checked.outputHash)) {
        throw new Error(`${name} completed without its pinned completion time or output hash.`);
      }
      // A completion time without a hash passes in any state but 'complete'; only the hash is tied
      // to that state in both directions.
      if (!isComplete && checked.outputHash) throw new Error(`${name} has an output hash before completion.`);
      return completedAt;
    },
  ],
  ['id', ' ID', once('Canonical owner snapshot contains a duplicate AI audit reference ID.')],
  ['planId', ' plan ID', uuid],
  ['revisionId', ' revision ID', uuid],
  ['analysisRunId', ' analysis ID', uuid],
  ['manifestId', ' manifest ID', uuid],
  ['createdAt', ' creation time', iso],
  ['updatedAt', ' update time', iso],
]);

/**
 * The rifle is compared with the scope of the cabinet. `recipe` and `source` are only checked to
 * be records; nothing is said here about their members.
 */
const readAcceptedLoad = recordOf<Reply>([
  ['loadId', 'Canonical accepted load ID', uuid],
  ['loadVersionId', 'Canonical accepted load version ID', uuid],
  [
    'rifleId',
    'Canonical accepted load rifle ID',
    inScope('rifleId', 'Canonical accepted load crossed its cabinet rifle.'),
  ],
  ['name', 'Canonical accepted load name', textUpTo(LOAD_NAME_LENGTH)],
  ['version', 'Canonical accepted load version', fromOne],
  ['recipe', 'Canonical accepted load recipe', record],
  ['source', 'Canonical accepted load source', record],
  ['notes', 'Canonical accepted load notes', optionalTextUpTo(TEXT_LENGTH)],
  [
    'contentHash',
    'Canonical accepted load content hash',
    hash('Canonical accepted load content hash is invalid.'),
  ],
  ['acceptedAt', 'Canonical accepted load acceptance time', iso],
]);

/**
 * What the readers of the three lists have in common, so that `listed` can take any of them.
 */
type Read = (value: unknown, name: string, given: Reply & Partial<Around>) => Stored;

/**
 * Problems in the descriptors throw and end the reading of the reply. Problems in a command or a
 * listed item go through `orLeaveOut`, which is given the warnings of this cabinet.
 */
function* cabinetOf(sent: unknown, name: string, reply: Reply): Steps<OwnerWorkspaceCabinet> {
  const checked = (reply.schemaVersion === 1 ? readFirstCabinet : readCabinet)(sent, name, reply);
  // The cabinet goes in as `checked`, and the reader of an entry finds it as `above`; that is how
  // a command gets at the scope. The copy is shallow, so `seen` is still the set of the whole
  // reply.
  const around = { ...reply, checked };
  const warnings: string[] = [];
  const commands: Stored[] = [];
  for (const [i, command] of (checked.commands as unknown[]).entries()) {
    orLeaveOut({ warnings }, 'An entry', () =>
      commands.push(readCommand(command, `Canonical command ${i + 1}`, around)),
    );
    // A pause after each command, whether it was kept or left out, because a history can be long.
    yield;
  }
  // Version 1 doesn't check these members, hence `listOf` before the loop. Numbers in labels count
  // from one and include items left out, so they match the places in the reply.
  const listed = (what: string, member: string, noun: string, read: Read) => {
    const sound: Stored[] = [];
    for (const [i, item] of listOf(checked[member]).entries()) {
      orLeaveOut({ warnings }, what, () => sound.push(read(item, `${name} ${noun} ${i + 1}`, around)));
    }
    return sound;
  };
  // The spread must come first: `checked` still holds the lists as they were sent, and the sifted
  // ones have to replace them. The cast is needed because the tables give plain stored values,
  // whose types the compiler can't follow.
  return {
    ...checked,
    schemaVersion: reply.schemaVersion,
    commands,
    artifactRefs: listed('A file', 'artifactRefs', 'artifact reference', readArtifact),
    aiAuditRefs: listed('An AI audit', 'aiAuditRefs', 'AI audit reference', readAudit),
    acceptedLoads: listed('An accepted load', 'acceptedLoads', 'accepted load', readAcceptedLoad),
    warnings,
  } as unknown as OwnerWorkspaceCabinet;
}

/** The workspaces of a reply, each checked member by member. Fails when it isn't this owner's. */
export function* ownerWorkspacesIn(reply: unknown, ownerUserId: string): Steps<OwnerWorkspaceCabinet[]> {
  // There is no `Reply` yet, since the version is only known after this; the rules used here need
  // just the owner.
  const { snapshot } = readReply(reply, 'Canonical owner-workspace response', { ownerUserId });
  const { schemaVersion, cabinets, safetyAcknowledgements } = snapshot as {
    schemaVersion: number;
    cabinets: unknown[];
    safetyAcknowledgements: unknown[];
  };
  // Nothing else is asked of them: what was accepted on phones comes with the history.
  if (
    safetyAcknowledgements.some((each) => textOf(membersOf(each).ownerUserId).toLowerCase() !== ownerUserId)
  ) {
    // One foreign acknowledgement refuses the whole reply, before any cabinet is read.
    throw new Error('Canonical safety acknowledgement crossed the authenticated account boundary.');
  }
  // Made once for all cabinets. With a new set for each, a command or profile repeated in a second
  // cabinet would go unnoticed.
  const around: Reply = { ownerUserId, schemaVersion, seen: new Set() };
  const checked: OwnerWorkspaceCabinet[] = [];
  for (const [i, cabinet] of cabinets.entries()) {
    // `yield*` passes the pauses of the cabinet on to the caller. If one cabinet throws, those
    // already checked are lost too: the caller gets all of them or none.
    checked.push(yield* cabinetOf(cabinet, `Cabinet ${i + 1}`, around));
  }
  return checked;
}
