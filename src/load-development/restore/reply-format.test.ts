/*
 * Checks how `ownerWorkspacesIn` reads a reply: what it normalises, what makes it refuse
 * everything, and what it leaves out with a warning. `cabinet` holds one valid history entry, and
 * `replyWith` puts one changed value into a fresh copy of the reply around it, so a refusal can be
 * traced to that value. A wrong account, scope or descriptor throws; a malformed history entry,
 * file, audit or accepted load costs only itself.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { serverId } from '../commands/testing/history';
import { ownerWorkspacesIn } from './reply-format';
import { cabinetOf, OWNER, replyOf, scope } from './testing/owner-reply';

const T = '2026-03-01T08:00:00.000Z';
const STRANGER = serverId('a stranger');

/**
 * 10:00 at +02:00 is the same instant as `T`, 08:00 UTC, which is how the reader must give it
 * back.
 */
const command = {
  commandId: serverId('a command'),
  idempotencyKey: 'key',
  actorUserId: OWNER,
  deviceId: serverId('phone'),
  occurredAt: '2026-03-01T10:00:00+02:00',
  baseVersion: null,
  scope,
  type: 'create_plan',
  payload: {},
};
/**
 * The prefixed upper-case hash must come back as 64 bare lower-case digits. A size of 0 and a null
 * run, analysis or download path are valid.
 */
const file = {
  id: serverId('file'),
  planId: serverId('plan'),
  revisionId: serverId('revision'),
  runId: null,
  analysisRunId: null,
  kind: 'plan_pdf',
  safetyNoticeVersion: '1',
  contentHash: `SHA256:${'A'.repeat(64)}`,
  mimeType: 'application/pdf',
  byteSize: 0,
  generatedAt: T,
  downloadPath: null,
};

const read = (reply: unknown) => atOnce(ownerWorkspacesIn(reply, OWNER));

const cabinet = cabinetOf([command]);

/** The reply with another value at this place: "cabinets.0.rifle.name". */
function replyWith(path: string, value: unknown, reply: object = replyOf(cabinet)): unknown {
  // Copying through JSON keeps the shared `cabinet` unchanged from one case to the next.
  const copy = JSON.parse(JSON.stringify(reply));
  const names = path.split('.');
  const last = names.pop()!;
  // Walks to the object or array that holds the last name. For `snapshot.cabinets.1` that is the
  // `cabinets` array, so the assignment adds a second cabinet at index 1; for `extra` no names are
  // left and the holder is the reply itself.
  const holder = names.reduce<Record<string, never>>((part, name) => part[name]!, copy as never);
  Object.assign(holder, { [last]: value });
  return copy;
}

test('gives every member as it is used from there on', () => {
  // Ids are trimmed and lower-cased before they are compared, so this spelling still matches the
  // rifle's descriptor.
  const spelled = replyWith('snapshot.cabinets.0.scope', {
    ...scope,
    rifleId: ` ${scope.rifleId.toUpperCase()} `,
  });
  const [workspace] = read(spelled);
  expect(workspace).toMatchObject({
    schemaVersion: 3,
    scope,
    projectile: { weightGrains: 140, diameter: null, partNumber: '' },
    commands: [{ commandId: command.commandId, occurredAt: T, payload: {} }],
    warnings: [],
  });
  expect(read(replyOf())).toEqual([]);
});

// Each of these refuses the whole reply, even where the value sits in a single history entry: an
// entry of another actor or workspace isn't left out but stops the read. The weight travels as
// text, so the number 140 is refused for its type and `9,1` because it is no finite number.
test.each<[path: string, value: unknown, refusal: string]>([
  ['extra', 1, 'Canonical owner-workspace response contains unsupported fields: extra.'],
  ['snapshot', null, 'Canonical owner-workspace snapshot must be an object.'],
  ['snapshot.schemaVersion', '3', 'Unsupported canonical owner-workspace schema version.'],
  ['snapshot.ownerUserId', STRANGER, 'response crossed the authenticated account boundary.'],
  ['snapshot.generatedAt', null, 'Canonical snapshot generation time is missing or invalid.'],
  ['snapshot.safetyAcknowledgements', null, 'Canonical owner-workspace collections are malformed.'],
  [
    'snapshot.safetyAcknowledgements',
    [{ ownerUserId: STRANGER }],
    'Canonical safety acknowledgement crossed the authenticated account boundary.',
  ],
  ['snapshot.cabinets.0.notes', '', 'Cabinet 1 contains unsupported fields: notes.'],
  ['snapshot.cabinets.0.scope.rifleId', 'rifle', 'Cabinet 1 scope.rifleId must be a UUID.'],
  [
    'snapshot.cabinets.0.scope.ownerUserId',
    STRANGER,
    'Canonical cabinet crossed the authenticated account boundary.',
  ],
  ['snapshot.cabinets.1', cabinet, 'Canonical owner snapshot repeated a rifle/projectile profile.'],
  ['snapshot.cabinets.0.rifle', [], 'Cabinet 1 rifle must be an object.'],
  ['snapshot.cabinets.0.rifle.colour', 'red', 'Cabinet 1 rifle contains unsupported fields: colour.'],
  ['snapshot.cabinets.0.rifle.id', STRANGER, 'descriptors crossed their exact rifle/projectile scope.'],
  ['snapshot.cabinets.0.rifle.name', ' ', 'Canonical rifle name is missing or invalid.'],
  ['snapshot.cabinets.0.projectile.weightGrains', 140, 'Canonical projectile weight is missing or invalid.'],
  ['snapshot.cabinets.0.projectile.weightGrains', '9,1', 'Canonical projectile weight must be finite.'],
  ['snapshot.cabinets.0.projectile.diameter', '0', 'Canonical projectile dimensions must be positive.'],
  ['snapshot.cabinets.0.projectile.versionId', STRANGER, 'disagree on projectile version identity.'],
  ['snapshot.cabinets.0.workspace.ownerUserId', STRANGER, 'descriptors crossed their exact'],
  ['snapshot.cabinets.0.commands', {}, 'Canonical cabinet commands are malformed.'],
  ['snapshot.cabinets.0.artifactRefs', undefined, 'Cabinet 1 artifact references are malformed.'],
  [
    'snapshot.cabinets.0.commands.0.actorUserId',
    STRANGER,
    'history crossed the authenticated cabinet scope.',
  ],
  [
    'snapshot.cabinets.0.commands.0.scope.workspaceId',
    STRANGER,
    'history crossed the authenticated cabinet scope.',
  ],
])('refuses a reply whose %s is %j', (path, value, refusal) => {
  expect(() => read(replyWith(path, value))).toThrow(refusal);
});

test('earlier forms of the reply have less in them', () => {
  // Schema 2 still requires a diameter, so one is set before the version is lowered; `unmeasured`
  // takes it away again and is refused.
  const measured = replyWith('snapshot.cabinets.0.projectile.diameter', '6.7');
  const second = replyWith('snapshot.schemaVersion', 2, measured as object);
  expect(read(second)).toHaveLength(1);
  const unmeasured = replyWith('snapshot.cabinets.0.projectile.diameter', null, second as object);
  expect(() => read(unmeasured)).toThrow('Canonical projectile diameter is missing or invalid.');
  // The three lists named in the refusal are not part of schema 1, so a cabinet that has them
  // fails as having unsupported fields.
  const first = replyWith('snapshot.schemaVersion', 1, measured as object);
  expect(() => read(first)).toThrow(
    'Cabinet 1 contains unsupported fields: artifactRefs, aiAuditRefs, acceptedLoads.',
  );
});

test.each<[members: object, reason: string]>([
  [{ baseVersion: undefined }, 'base version must be a whole number.'],
  [{ occurredAt: '2026-03-01 10:00' }, 'must be an ISO date/time with an offset.'],
  [{ payload: 'text' }, 'payload must be an object.'],
  [{ commandId: command.commandId.toUpperCase() }, 'contains a duplicate command ID.'],
])('leaves out an entry with %j, and reads on', (members, reason) => {
  const wrong = { ...command, commandId: serverId('wrong'), ...members };
  const last = { ...command, commandId: serverId('last') };
  // The wrong entry stands between two good ones, so the result shows that reading goes on after
  // it. In the last row it carries the first entry's id in capitals, which counts as the same id.
  const [workspace] = read(replyOf(cabinetOf([command, wrong, last] as never)));
  expect(workspace!.commands.map(({ commandId }) => commandId)).toEqual([command.commandId, last.commandId]);
  expect(workspace!.warnings).toEqual([expect.stringContaining(reason)]);
});

test('something listed beside the history that isn’t right stays on the server alone', () => {
  // Valid as it stands: while generating, an audit may have neither output hash nor completion
  // time.
  const audit = {
    id: serverId('audit'),
    planId: serverId('plan'),
    revisionId: serverId('revision'),
    analysisRunId: serverId('analysis'),
    manifestId: serverId('manifest'),
    inputHash: 'a'.repeat(64),
    state: 'generating',
    freshness: 'current',
    outputHash: null,
    createdAt: T,
    completedAt: null,
    updatedAt: T,
  };
  // The second file repeats the first one's id and the third has a hash of one digit. The second
  // audit has an output hash too early, and the third is complete without hash or time. The one
  // load has no id in UUID form.
  const [workspace] = read(
    replyOf(
      cabinetOf([], {
        artifactRefs: [file, file, { ...file, id: serverId('another'), contentHash: 'a' }],
        aiAuditRefs: [audit, { ...audit, outputHash: 'b'.repeat(64) }, { ...audit, state: 'complete' }],
        acceptedLoads: [{ loadId: 'a load' }],
      }),
    ),
  );
  expect(workspace!.artifactRefs).toEqual([{ ...file, contentHash: 'a'.repeat(64) }]);
  expect(workspace!.aiAuditRefs).toHaveLength(1);
  // References are numbered from 1 as the reply lists them, with those left out counted too.
  expect(workspace!.warnings).toEqual([
    'A file stays on the server: Canonical owner snapshot contains a duplicate artifact reference ID.',
    'A file stays on the server: Cabinet 1 artifact reference 3 content hash is invalid.',
    'An AI audit stays on the server: Cabinet 1 AI audit reference 2 has an output hash before completion.',
    'An AI audit stays on the server: Cabinet 1 AI audit reference 3 completed without its pinned completion time or output hash.',
    'An accepted load stays on the server: Canonical accepted load ID must be a UUID.',
  ]);
});
