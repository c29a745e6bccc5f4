import type { SyncCommand } from '../../src/load-development/commands/envelope';
import {
  CANONICAL_HASH_PATTERN,
  iso,
  optionalText,
  record,
  text,
  uuid,
} from '../../src/load-development/commands/field-checks';

// Records that the owner's workspace lists by themselves, beside the commands that told of them.

export const ACCEPTED_LOAD = 'accept_load_from_decision';
export const SAFETY_ACKNOWLEDGEMENT = 'acknowledge_safety_notice';

function acceptedLoadOf({ payload, scope }: SyncCommand) {
  const contentHash = text(payload.contentHash, 'The accepted load’s fingerprint');
  if (!CANONICAL_HASH_PATTERN.test(contentHash))
    throw new Error('The accepted load’s fingerprint is invalid.');
  return {
    loadId: uuid(payload.loadId, 'The accepted load’s id'),
    loadVersionId: uuid(payload.loadVersionId, 'The id of the accepted load’s version'),
    rifleId: scope.rifleId,
    name: text(payload.name, 'The accepted load’s name'),
    recipe: record(payload.recipe, 'The accepted load’s recipe'),
    source: record(payload.source, 'The accepted load’s source'),
    notes: optionalText(payload.notes, 'The accepted load’s notes'),
    contentHash,
    acceptedAt: iso(payload.acceptedAt, 'The accepted load’s time'),
  };
}

/** With their place among the versions of the same load. */
export function acceptedLoadsOf(commands: readonly SyncCommand[]) {
  const versions = new Map<string, number>();
  return commands.map((command) => {
    const load = acceptedLoadOf(command);
    const version = (versions.get(load.loadId) ?? 0) + 1;
    versions.set(load.loadId, version);
    return { ...load, version };
  });
}

export const safetyAcknowledgementOf = ({ commandId, actorUserId, payload }: SyncCommand) => ({
  id: commandId,
  ownerUserId: actorUserId,
  version: text(payload.safetyNoticeVersion, 'The version of the safety notice'),
  locale: text(payload.locale, 'The language of the safety notice'),
  acceptedAt: iso(payload.acceptedAt, 'The time of the safety acknowledgement'),
});

/** Fails when the command tells of such a record, and it isn't whole: it could never be listed. */
export function assertTold(command: SyncCommand): void {
  if (command.type === ACCEPTED_LOAD) acceptedLoadOf(command);
  if (command.type === SAFETY_ACKNOWLEDGEMENT) safetyAcknowledgementOf(command);
}
