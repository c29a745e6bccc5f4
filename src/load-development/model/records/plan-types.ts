import type { DevelopmentQuantity, DevelopmentVariable } from '../values/quantity';
import type { WorkspaceScope } from './record-scopes';

// What stands before the first shot: a workspace for one rifle and projectile, its plans, and their frozen revisions.
// A record never changes: whoever changes one makes a copy. Times are ISO texts as `nowIso` writes them.

export interface DevelopmentRifle {
  id: string;
  name: string;
  calibre: string | null;
  barrelId: string | null;
  barrelRoundCount: number | null;
}

export interface DevelopmentProjectile {
  /** Tells the projectile from the rifle's others. */
  key: string;
  rifleId: string;
  manufacturer: string;
  model: string;
  weightGrains: number;
  diameterInches: number | null;
  partNumber: string | null;
  catalogVersion: string | null;
}

/** The server's ids of a workspace, given to it once. */
export interface CanonicalScope {
  ownerUserId: string;
  rifleId: string;
  projectileDefinitionId: string;
  rifleProjectileProfileId: string;
  workspaceId: string;
  projectileDefinitionVersionId: string;
  rifleSetupVersionId: string;
  rifleConfigurationEpochId: string;
}

/** The workspace: one projectile in one rifle. */
export interface RifleProjectileProfile {
  schemaVersion: 1;
  id: string;
  /** Keeps the server from making the workspace twice. */
  workspaceId: string;
  accountId: string;
  rifle: DevelopmentRifle;
  projectile: DevelopmentProjectile;
  scopeFingerprint: string;
  canonicalScope: CanonicalScope | null;
  name: string;
  notes: string;
  createdAt: string;
  updatedAt: string;
}

export const DEVELOPMENT_OBJECTIVES = [
  'general_precision',
  'hunting',
  'prs_field',
  'f_class_benchrest',
  'long_range_target',
  'reduced_recoil',
  'magazine_function',
  'custom',
] as const;
export type DevelopmentObjective = (typeof DEVELOPMENT_OBJECTIVES)[number];

/** What a powder's maximum was looked up for, as that was called then. */
export interface LookedUpMaximum {
  powder: string;
  cartridge: string;
  bullet: string;
  bulletWeightGrains: number;
  mostGrains: number;
}

export type DevelopmentPlanStatus = 'draft' | 'active' | 'paused' | 'complete' | 'abandoned';

export interface DevelopmentPlan extends WorkspaceScope {
  schemaVersion: 1;
  id: string;
  /** That of the active revision. */
  title: string;
  objective: DevelopmentObjective;
  customObjective: string | null;
  status: DevelopmentPlanStatus;
  activeBranchId: string;
  activeRevisionId: string;
  /** For what its limits hold, too, since its powder, cartridge or bullet got another name: its owner has looked that up. */
  lookedUp?: LookedUpMaximum[];
  /** Set while the plan is hidden from the list. */
  hiddenAt?: string;
  createdAt: string;
  updatedAt: string;
}

export interface DevelopmentBranch extends WorkspaceScope {
  schemaVersion: 1;
  id: string;
  planId: string;
  label: string;
  parentBranchId: string | null;
  forkedFromRevisionId: string | null;
  createdAt: string;
}

/** A plan's whole content at one time, frozen. */
export interface DevelopmentRevision extends WorkspaceScope {
  schemaVersion: 1;
  id: string;
  planId: string;
  branchId: string;
  /** Goes on counting across branches. */
  revisionNumber: number;
  parentRevisionId: string | null;
  title: string;
  fixedRecipe: FixedRecipe;
  safetyEnvelope: SafetyEnvelope;
  steps: readonly DevelopmentStep[];
  /**
   * Where other plans, or versions of this one, give less as a powder's maximum, and the owner has compared it with this plan's. What
   * isn't named here was never seen by whoever saved it, whatever the clocks say.
   */
  overrules?: readonly string[];
  /** The powders whose published maximum its owner has entered here, be it the number that stood there. */
  enteredFor?: readonly string[];
  changeReason: string;
  createdAt: string;
  contentFingerprint: string;
}

/** What is the same for every test point. The numbers stand beside their exact quantities for charts. */
export interface FixedRecipe {
  powderManufacturer: string;
  powderName: string;
  powderLot: string;
  primer: string;
  primerLot: string;
  brass: string;
  brassLot: string;
  projectileLot: string;
  coal: DevelopmentQuantity | null;
  cbto: DevelopmentQuantity | null;
  jump: DevelopmentQuantity | null;
  magazineMaxCoal: DevelopmentQuantity | null;
  landsContactCbto: DevelopmentQuantity | null;
  coalMm: number | null;
  cbtoMm: number | null;
  jumpThousandthsIn: number | null;
  magazineMaxCoalMm: number | null;
  landsContactCbtoMm: number | null;
  landsMeasuredAt: string | null;
  additional: Readonly<Record<string, string>>;
}

/** The published limits as the owner entered them, and the notice the owner accepted. */
export interface SafetyEnvelope {
  publishedDataReference: string;
  publishedStartCharge: DevelopmentQuantity | null;
  publishedMaxCharge: DevelopmentQuantity | null;
  publishedStartChargeGrains: number | null;
  publishedMaxChargeGrains: number | null;
  safetyNoticeVersion: string | null;
  safetyAcknowledgementId: string | null;
  userConfirmedResponsibilityAt: string | null;
  notes: string;
}

export interface DevelopmentSafetyAcknowledgement extends WorkspaceScope {
  schemaVersion: 1;
  id: string;
  noticeVersion: string;
  noticeFingerprint: string;
  locale: string;
  responsibilityConfirmed: boolean;
  scopeConfirmed: boolean;
  acceptedAt: string;
}

export const STEP_KINDS = [
  'charge_groups',
  'audette_ladder',
  'ocw',
  'velocity_ladder',
  'seating_depth',
  'component_comparison',
  'temperature',
  'magazine_function',
  'confirmation',
  'matrix',
  'large_sample',
  'custom',
] as const;
export type DevelopmentStepKind = (typeof STEP_KINDS)[number];

/** They look for nothing new: they shoot what was chosen once more. */
export const CONFIRMING_KINDS: readonly DevelopmentStepKind[] = ['confirmation', 'large_sample'];

export const FIRING_ORDERS = ['ascending', 'descending', 'round_robin', 'randomized', 'custom'] as const;
export type FiringOrder = (typeof FIRING_ORDERS)[number];

/** Tests one variable over its points. */
export interface DevelopmentStep {
  id: string;
  testDefinitionVersionId: string;
  factorDefinitionId: string;
  order: number;
  name: string;
  kind: DevelopmentStepKind;
  variable: DevelopmentVariable;
  customVariable: string | null;
  firingOrder: FiringOrder;
  testPoints: readonly DevelopmentTestPoint[];
  chronographExpected: boolean;
  targetExpected: boolean;
  optional: boolean;
  instructions: string;
  analysisRule: DevelopmentAnalysisRule;
  /** Whether each test point says its own powder charge, beside what the step varies. */
  hasOwnCharges?: boolean;
  /** What stood in the step when the owner said that each of its rounds gets the recipe's charge. Other words ask anew. */
  sameChargeBeside?: string;
  /** How deep its bullets sit: the length that was chosen where an earlier step has varied it. */
  seated?: DevelopmentQuantity;
}

export type ChargeLimits = Pick<SafetyEnvelope, 'publishedStartCharge' | 'publishedMaxCharge'>;

/** The powder in a test point's rounds, where they don't get what the recipe says. */
export interface PointPowder extends ChargeLimits {
  charge: DevelopmentQuantity | null;
  /** The powder that all this was entered for; empty before the point has named one. */
  name: string;
}

export interface DevelopmentTestPoint {
  id: string;
  order: number;
  label: string;
  value: number | string | null;
  quantity: DevelopmentQuantity | null;
  unit: string | null;
  shotsPlanned: number;
  notes: string;
  powder?: PointPowder;
  /** In place of the recipe's, beside what the step varies. */
  powderName?: string;
}

export const DEVELOPMENT_STRATEGIES = [
  'manual_only',
  'velocity_adjacent_window',
  'seating_adjacent_window',
  'group_precision_threshold',
  'ocw_centroid_window',
  'audette_vertical_window',
  'function_pass_threshold',
  'categorical_comparison',
  'temperature_trend',
  'confirmation_repeatability',
  'matrix_cell_threshold',
] as const;
export type DevelopmentStrategy = (typeof DEVELOPMENT_STRATEGIES)[number];

/** How a step's results are judged. A limit of null isn't applied. */
export interface DevelopmentAnalysisRule {
  strategy: DevelopmentStrategy;
  adjacentPointCount: number;
  maximumVelocitySpreadFps: number | null;
  maximumWithinPointSdFps: number | null;
  maximumAverageGroupSizeMm: number | null;
  maximumGroupMeanSpreadMm: number | null;
  maximumCentroidSpreadMm: number | null;
  maximumVerticalSpreadMm: number | null;
  maximumAbsoluteVelocitySlopeFpsPerC: number | null;
  /** A share from 0 to 1. */
  minimumFunctionPassRate: number | null;
  minimumFunctionAttemptsPerPoint: number;
  minimumImpactSamplesPerPoint: number;
  minimumVelocitySamplesPerPoint: number;
  minimumGroupSamplesPerPoint: number;
  minimumCompatibleRuns: number;
  requireExactRepeat: boolean;
}

export type TemplatePublicationStatus =
  'not_requested' | 'draft_pending_moderation' | 'pending_moderation' | 'published' | 'withdrawn';

/** The steps of a plan without its recipe, to begin other plans with. */
export interface WorkflowTemplate {
  schemaVersion: 1;
  id: string;
  /** Null for those that come with the app, which aren't stored. */
  accountId: string | null;
  name: string;
  description: string;
  visibility: 'built_in' | 'personal' | 'published';
  publicationStatus: TemplatePublicationStatus;
  publicationAttestedAt: string | null;
  serverTemplateVersionId: string | null;
  publicationId: string | null;
  serverManaged: boolean;
  sanitizationWarnings: readonly string[];
  revision: number;
  objective: DevelopmentObjective;
  steps: readonly DevelopmentStep[];
  createdAt: string;
  updatedAt: string;
}
