/*
 * Decides whether a value sent by a phone may enter the command log. `checkedCommand` holds it
 * against the rules for its members and against the scope that the server has stored, then checks
 * its time and type, and at last what it tells. It returns the same members, now typed as a
 * command, and writes nothing itself.
 */
import type { CommandScope, SyncCommand } from '../../src/load-development/commands/envelope';
import { iso, text } from '../../src/load-development/commands/field-checks';
import { isDevelopmentUuid } from '../../src/load-development/model/values/ids';
import { hasExactMembers } from '../../src/shared/exact-members';
import { type Rules, requireRules } from '../../src/shared/rules';
import { isSameContent } from '../../src/shared/same-content';
import { isRecord, membersOf, type Stored } from '../../src/shared/stored-values';
import { isServerUuid } from '../../src/shared/uuid';
import { assertTold } from './told-records';

const MEMBERS: readonly (keyof SyncCommand)[] = [
  'commandId',
  'idempotencyKey',
  'actorUserId',
  'deviceId',
  'occurredAt',
  'baseVersion',
  'scope',
  'type',
  'payload',
];

/**
 * Each rule pairs the sentence for a refusal with its test. The scope compared here is the stored
 * one, so a command can't pass with ids of another rifle or profile beside a known workspace id.
 */
const COMMAND: Rules<{ command: Stored; scope: CommandScope }> = [
  [
    'A command must have the agreed members and no other.',
    ({ command }) => hasExactMembers(MEMBERS, command),
  ],
  [
    'A command’s id must be a random UUID in small letters.',
    ({ command: { commandId } }) => isServerUuid(commandId) && isDevelopmentUuid(commandId),
  ],
  [
    'A command must name itself as its key.',
    ({ command: { commandId, idempotencyKey } }) => idempotencyKey === commandId,
  ],
  [
    'A command belongs to another account or workspace.',
    ({ command, scope }) => command.actorUserId === scope.ownerUserId && isSameContent(command.scope, scope),
  ],
  ['A command must name its phone.', ({ command }) => isServerUuid(command.deviceId)],
  [
    'A command’s base version must be a whole number.',
    ({ command: { baseVersion } }) =>
      baseVersion === null || (Number.isSafeInteger(baseVersion) && (baseVersion as number) >= 0),
  ],
  ['A command must say something.', ({ command }) => isRecord(command.payload)],
];

/** The command, if every phone will be able to read it: it is kept for ever. */
export function checkedCommand(value: unknown, scope: CommandScope): SyncCommand {
  const members = membersOf(value);
  // This has to come before the cast below, which checks nothing when the program runs.
  requireRules(COMMAND, { command: members, scope });
  iso(members.occurredAt, 'A command’s time');
  text(members.type, 'A command’s type', 120);
  const command = members as unknown as SyncCommand;
  assertTold(command);
  return command;
}
