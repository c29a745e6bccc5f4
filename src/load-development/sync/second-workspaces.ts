import { membersOf, type Stored, textOf } from '../../shared/stored-values';
import { profiles } from '../kinds/plan-kinds';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';

/** What the server calls the workspace that a command belongs to. */
export const workspaceOf = ({ scope }: Stored): string => textOf(membersOf(scope).workspaceId);

export const isProfile = ({ payload }: Stored): boolean =>
  membersOf(payload).entityType === profiles.pulledAs;

/**
 * The workspaces of other phones among these commands that this phone has, too, under another id: somebody opened them on
 * both before the phones had met. What the owner is told of each, by the server's id of it.
 */
export async function findSecondWorkspaces(
  repository: Pick<SQLiteLoadDevelopmentRepository, 'findProfile'>,
  commands: readonly Stored[],
): Promise<ReadonlyMap<string, string>> {
  const found = new Map<string, string>();
  for (const command of commands) {
    if (!isProfile(command)) continue;
    const { id, rifle, projectile } = membersOf(membersOf(command.payload).snapshot);
    const own = await repository.findProfile(textOf(membersOf(rifle).id), textOf(membersOf(projectile).key));
    if (!own || own.id === id) continue;
    found.set(
      workspaceOf(command),
      `Another phone has a workspace of its own for “${own.name}”, made before the two had met: what is developed there stays there.`,
    );
  }
  return found;
}
