import { isRecord } from '../../../shared/stored-values';
import type { DevelopmentStep, FixedRecipe, SafetyEnvelope } from '../../model/records/plan-types';

export const DEVELOPMENT_PLAN_EDITOR_DRAFT_SCHEMA_VERSION = 1;

const LONGEST_ID = 200;

export interface ProgressionControls {
  start: string;
  end: string;
  increment: string;
  count: string;
  shots: string;
  unit: string;
  /** What the owner typed; the other one follows from it. */
  deriveFrom: 'end' | 'count';
  /** The charges that took the place of values in grams: the others are asked about, too. */
  ofGrams?: readonly string[];
}

export interface PointControls {
  value: string;
  unit: string;
  shots: string;
}

/** All that stands in the plan builder, half-typed values included. */
export interface PlanEditorState {
  /** Whether what a revision keeps was edited. */
  canonicalDirty: boolean;
  /** Inputs whose text isn't a valid value yet. */
  unappliedInputKeys: readonly string[];
  title: string;
  fixedRecipe: FixedRecipe;
  safetyEnvelope: SafetyEnvelope;
  steps: readonly DevelopmentStep[];
  revisionReason: string;
  branchLabel: string;
  templateName: string;
  progressionByStepId: Readonly<Record<string, ProgressionControls>>;
  pointInputByPointId: Readonly<Record<string, PointControls>>;
  rawInputByKey: Readonly<Record<string, string>>;
}

/** What the owner is changing on one revision. It stays on this phone until a new revision is made of it. */
export interface PlanEditorDraft {
  schemaVersion: 1;
  accountId: string;
  rifleProjectileProfileId: string;
  planId: string;
  baseRevisionId: string;
  /** Rises with every change. */
  sequence: number;
  state: PlanEditorState;
  /** The field that was typed into last. */
  typedLast?: string;
  updatedAt: string;
}

type DraftScope = Pick<
  PlanEditorDraft,
  'accountId' | 'rifleProjectileProfileId' | 'planId' | 'baseRevisionId'
>;

const SCOPE_LABELS: Record<keyof DraftScope, string> = {
  accountId: 'Draft account ID',
  rifleProjectileProfileId: 'Draft rifle/projectile profile ID',
  planId: 'Draft plan ID',
  baseRevisionId: 'Draft base revision ID',
};

const isText = (value: unknown): value is string => typeof value === 'string';
const isFilled = (value: unknown): boolean => isText(value) && value.trim() !== '';
const areTexts = (value: unknown, members: readonly string[]): boolean =>
  isRecord(value) && members.every((member) => isText(value[member]));
const isEach = (value: unknown, isValid: (entry: unknown) => boolean): boolean =>
  Object.values(value as object).every(isValid);

const isProgression = (value: unknown): boolean =>
  areTexts(value, ['start', 'end', 'increment', 'count', 'shots', 'unit']) &&
  ['end', 'count'].includes((value as ProgressionControls).deriveFrom);

/** What the editing state must hold, in the order in which it is looked at. */
const STATE_CHECKS: [isValid: (state: Record<string, unknown>) => boolean, fault: string][] = [
  [({ canonicalDirty }) => typeof canonicalDirty === 'boolean', 'canonical state is invalid'],
  [({ unappliedInputKeys: keys }) => Array.isArray(keys) && keys.every(isFilled), 'input state is invalid'],
  [
    ({ unappliedInputKeys: keys }) => new Set(keys as string[]).size === (keys as string[]).length,
    'input state contains duplicate keys',
  ],
  [({ progressionByStepId }) => isRecord(progressionByStepId), 'progression state is invalid'],
  [({ pointInputByPointId }) => isRecord(pointInputByPointId), 'point state is invalid'],
  [({ rawInputByKey }) => isRecord(rawInputByKey), 'raw input state is invalid'],
  [
    ({ progressionByStepId }) => isEach(progressionByStepId, isProgression),
    'progression controls are invalid',
  ],
  [
    ({ pointInputByPointId }) =>
      isEach(pointInputByPointId, (controls) => areTexts(controls, ['value', 'unit', 'shots'])),
    'point controls are invalid',
  ],
  [({ rawInputByKey }) => isEach(rawInputByKey, isText), 'raw input controls are invalid'],
  [({ title }) => isText(title), 'title is invalid'],
  [({ revisionReason }) => isText(revisionReason), 'revision reason is invalid'],
  [({ branchLabel }) => isText(branchLabel), 'branch label is invalid'],
  [({ templateName }) => isText(templateName), 'template name is invalid'],
  [
    ({ fixedRecipe, safetyEnvelope }) => isRecord(fixedRecipe) && isRecord(safetyEnvelope),
    'recipe or safety state is invalid',
  ],
];

/** Reads a draft as the builder wrote it. One that can't be trusted whole is refused, never repaired. */
export function parseDevelopmentPlanEditorDraft(
  value: unknown,
  expected: Partial<DraftScope> = {},
): PlanEditorDraft {
  if (!isRecord(value)) throw new Error('The retained plan draft is not an object.');
  if (value.schemaVersion !== DEVELOPMENT_PLAN_EDITOR_DRAFT_SCHEMA_VERSION) {
    throw new Error('The retained plan draft uses an unsupported schema version.');
  }
  const scope = Object.keys(SCOPE_LABELS) as (keyof DraftScope)[];
  for (const member of scope) {
    const id = value[member];
    if (!isText(id) || !id.trim() || id.length > LONGEST_ID) {
      throw new Error(`${SCOPE_LABELS[member]} is invalid in the retained plan draft.`);
    }
  }
  if (scope.some((member) => expected[member] && value[member] !== expected[member])) {
    throw new Error('The retained plan draft crossed its indexed scope.');
  }
  if (!Number.isSafeInteger(value.sequence) || Number(value.sequence) < 1) {
    throw new Error('The retained plan draft sequence is invalid.');
  }
  const { state } = value;
  if (!isRecord(state) || !Array.isArray(state.steps)) {
    throw new Error('The retained plan draft state is incomplete.');
  }
  for (const [isValid, fault] of STATE_CHECKS) {
    if (!isValid(state)) throw new Error(`The retained plan draft ${fault}.`);
  }
  const updatedMs = Date.parse(isText(value.updatedAt) ? value.updatedAt : '');
  if (Number.isNaN(updatedMs)) throw new Error('The retained plan draft timestamp is invalid.');
  return { ...(value as unknown as PlanEditorDraft), updatedAt: new Date(updatedMs).toISOString() };
}
