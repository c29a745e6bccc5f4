import { createPlan } from './plans/plan-commands';
import type { ReadCommand, ServerCommand } from './server-command';

/** Every type of command that the server's history of a workspace can hold and this app understands. */
const COMMANDS: readonly (ReadCommand | ServerCommand<never>)[] = [createPlan];

export const commandsByType: ReadonlyMap<string, ReadCommand | ServerCommand<never>> = new Map(
  COMMANDS.map((command) => [command.type, command]),
);
