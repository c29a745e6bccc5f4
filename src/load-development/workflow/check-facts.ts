import { isRecord } from '../../shared/stored-values';

/** What both workflows ask of the time before the range. */
export const PREPARATION_FACTS = [
  'scopeSelected',
  'setupComplete',
  'revisionExecutable',
  'plannedRunExists',
  'ammunitionPreparationStarted',
  'ammunitionPrepared',
  'targetsRequired',
  'targetGenerationStarted',
  'targetsReady',
] as const;

/** And of what was measured there. */
export const EVIDENCE_FACTS = [
  'resultsEntryStarted',
  'resultsComplete',
  'analysisExists',
  'analysisCurrent',
] as const;

/** Fails unless every fact is told: a stage must never count as done because nobody asked. */
export function checkFacts(facts: unknown, names: readonly string[], workflow: string): void {
  if (!isRecord(facts)) throw new TypeError(`${workflow} facts are required.`);
  const wrong = names.find((name) => typeof facts[name] !== 'boolean');
  if (wrong) throw new TypeError(`${workflow} fact ${wrong} must be boolean.`);
  const { revisionId } = facts;
  if (revisionId !== null && !(typeof revisionId === 'string' && revisionId.trim())) {
    throw new TypeError(`${workflow} revisionId must be null or a non-empty immutable revision ID.`);
  }
}
