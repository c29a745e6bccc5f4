/*
 * Gathers the commands of the plan, run, evidence and outcome modules into one list and indexes
 * them by their type string. Code that meets a command in the history can thus find its definition
 * without knowing which module holds it. A command that is defined elsewhere but not listed here
 * can't be found through this map.
 */
import { changeObservationDisposition } from './evidence/disposition-commands';
import { EVIDENCE_COMMANDS } from './evidence/evidence-commands';
import { acceptLoadFromDecision } from './outcomes/accepted-load-commands';
import { createAnalysisRun } from './outcomes/analysis-commands';
import { recordDecision } from './outcomes/decision-commands';
import { PLAN_COMMANDS } from './plans/plan-commands';
import { REVISION_COMMANDS } from './plans/revision-commands';
import { createWorkflowTemplateVersion } from './plans/template-commands';
import { createTestDefinitionVersion } from './plans/test-definitions';
import { POINT_COMMANDS } from './plans/test-points';
import { upsertWorkflowNode } from './plans/workflow-nodes';
import { registerGeneratedArtifact } from './runs/artifact-commands';
import { BATCH_COMMANDS } from './runs/batch-commands';
import { RUN_COMMANDS } from './runs/run-commands';
import { PROGRESS_COMMANDS } from './runs/run-progress';
import { TARGET_COMMANDS } from './runs/target-commands';
import type { ReadCommand, ServerCommand } from './server-command';

/** Every type of command that the server's history of a workspace can hold and this app understands. */
const COMMANDS: readonly (ReadCommand | ServerCommand<never>)[] = [
  ...PLAN_COMMANDS,
  ...REVISION_COMMANDS,
  upsertWorkflowNode,
  createTestDefinitionVersion,
  ...POINT_COMMANDS,
  createWorkflowTemplateVersion,
  ...BATCH_COMMANDS,
  ...Object.values(RUN_COMMANDS),
  ...PROGRESS_COMMANDS,
  ...EVIDENCE_COMMANDS,
  changeObservationDisposition,
  ...TARGET_COMMANDS,
  createAnalysisRun,
  recordDecision,
  acceptLoadFromDecision,
  registerGeneratedArtifact,
];

/**
 * Type strings must be unique across all modules: a Map keeps the last entry for a repeated key,
 * so a second command of the same type would silently replace the first. An unlisted type gives
 * undefined.
 */
export const commandsByType: ReadonlyMap<string, ReadCommand | ServerCommand<never>> = new Map(
  COMMANDS.map((command) => [command.type, command]),
);
