/*
 * Describes the built-in workflows in short entries and expands them into full templates when the
 * module loads. Each entry goes through step, which fills in defaults, makes the empty test points
 * and copies an analysis rule; template wraps the steps in the fields that all built-in ones
 * share. The finished list goes through immutableDevelopmentSnapshot and is exported as read-only.
 * Test points start without values, since the entries only say how many there are and how many
 * shots each gets.
 */
import type {
  DevelopmentObjective,
  DevelopmentStep,
  DevelopmentStepKind,
  FiringOrder,
  WorkflowTemplate,
} from '../model/records/plan-types';
import { immutableDevelopmentSnapshot } from '../model/values/fingerprint';
import type { DevelopmentVariable } from '../model/values/quantity';
import { TEMPLATE_RULES } from './rules';

/**
 * A fixed time instead of the clock, so the templates come out the same at each start. It serves
 * as both the creation and the update time of each of them.
 */
const PUBLISHED_AT = '2026-08-16T00:00:00.000Z';

/**
 * Holds only what differs from step to step. What is left out gets its default in step, so a new
 * optional member here has no effect until step reads it. A member that is missing and one that is
 * undefined come to the same.
 */
interface StepEntry {
  /**
   * The stem of further ids: ocw_screen also gives ocw_screen_definition, ocw_screen_factor and
   * ocw_screen_point_1 and so on. A changed id therefore changes all of them, and two steps with
   * one id would share the ids of their points. The entries below all differ.
   */
  id: string;
  name: string;
  /**
   * Chosen apart from the rule: a step of kind confirmation may have the rule repeatability or
   * none of its own.
   */
  kind: DevelopmentStepKind;
  /**
   * The value 'custom' also sets customVariable to 'Configuration'; with any other variable that
   * stays null.
   */
  variable: DevelopmentVariable;
  /** How many test points, and how many shots each. */
  test: readonly [points: number, shots: number];
  /**
   * Passed on to each test point, not to the step. Left out, it becomes null, as for the primer
   * comparison, whose points are names rather than amounts.
   */
  unit?: string;
  /**
   * Left out, the points are shot in ascending order.
   */
  firingOrder?: FiringOrder;
  /** Shot through a chronograph; at a target unless it says no. */
  chronograph?: true;
  /**
   * Only false can be written, because a target is expected without it. The velocity ladder is the
   * one entry that uses it.
   */
  target?: false;
  /**
   * Left out, the step is not optional. The entries that set it are confirmations after a screen.
   */
  optional?: true;
  /**
   * The compiler accepts only a key of TEMPLATE_RULES, so a misspelt rule fails the build. Left
   * out, 'manual' is taken, which most of the confirmation steps rely on.
   */
  rule?: keyof typeof TEMPLATE_RULES;
  /**
   * Required, unlike the members with defaults, so no step comes without words for the shooter.
   */
  instructions: string;
}

/**
 * Expands one entry. The order is the index that steps.map hands over, so the first step has 0 and
 * moving an entry renumbers the steps. Points count from 0 in their order but from 1 in id and
 * label: conventional_groups with [7, 5] gets conventional_groups_point_1 to
 * conventional_groups_point_7, orders 0 to 6, and 5 planned shots each, 35 in all. The rule is
 * spread into an object of its own, so steps with the same rule don't share the outer one;
 * anything nested within it is still shared.
 */
function step(entry: StepEntry, order: number): DevelopmentStep {
  // The default turns a missing unit into null here, before the points take it up, so none of them
  // has an undefined unit.
  const { id, name, kind, variable, unit = null, instructions } = entry;
  // The pair is read by position: [3, 10] means three points of ten shots, [10, 3] would mean ten
  // points of three. Both are valid to the compiler, so a swap goes unnoticed.
  const [points, shotsPlanned] = entry.test;
  return {
    id,
    testDefinitionVersionId: `${id}_definition`,
    factorDefinitionId: `${id}_factor`,
    order,
    name,
    kind,
    variable,
    customVariable: variable === 'custom' ? 'Configuration' : null,
    firingOrder: entry.firingOrder ?? 'ascending',
    testPoints: Array.from({ length: points }, (_, i) => ({
      id: `${id}_point_${i + 1}`,
      order: i,
      label: `Point ${i + 1}`,
      value: null,
      quantity: null,
      unit,
      shotsPlanned,
      notes: '',
    })),
    chronographExpected: entry.chronograph ?? false,
    targetExpected: entry.target ?? true,
    optional: entry.optional ?? false,
    instructions,
    analysisRule: { ...TEMPLATE_RULES[entry.rule ?? 'manual'] },
  };
}

/**
 * Wraps steps into a template that belongs to no account and isn't managed by a server. The name
 * becomes part of the id, so 'ocw' gives ld_template_ocw_v1, while the title is what the name
 * field holds. Two templates with one name would collide, and a renamed one would no longer be
 * found under its old id. The steps come last as separate arguments, and their order there is the
 * order in the workflow. The v1 in the id and the revision 1 are written separately: changing one
 * leaves the other as it is.
 */
const template = (
  name: string,
  title: string,
  objective: DevelopmentObjective,
  description: string,
  ...steps: StepEntry[]
): WorkflowTemplate => ({
  schemaVersion: 1,
  id: `ld_template_${name}_v1`,
  accountId: null,
  name: title,
  description,
  visibility: 'built_in',
  publicationStatus: 'published',
  publicationAttestedAt: null,
  serverTemplateVersionId: null,
  publicationId: null,
  serverManaged: false,
  sanitizationWarnings: [],
  revision: 1,
  objective,
  steps: steps.map(step),
  createdAt: PUBLISHED_AT,
  updatedAt: PUBLISHED_AT,
});

/**
 * What the steps that vary the powder charge have in common, spread into their entries. It comes
 * first there, so a member written after it would win. It needs "as const": without it the
 * variable would widen to string and chronograph to boolean, and neither would fit StepEntry any
 * more. It says nothing about the target, so one is expected unless the entry says no, as the
 * velocity ladder does.
 */
const CHARGE = { variable: 'powder_charge_grains', unit: 'gr', chronograph: true } as const;
/**
 * The same for steps that vary the jump to the lands, in thousandths of an inch. They expect a
 * chronograph as well, so a seating step is shot with both chronograph and target.
 */
const JUMP = { variable: 'jump_thousandths_in', unit: 'thou', chronograph: true } as const;

/** The ways of developing a load that come with the app. */
export const BUILT_IN_DEVELOPMENT_TEMPLATES: readonly WorkflowTemplate[] = immutableDevelopmentSnapshot([
  template(
    'conventional',
    'Conventional charge-weight groups',
    'general_precision',
    'A standalone, editable ordinary-reloader charge-group screen with optional chronograph capture.',
    {
      ...CHARGE,
      id: 'conventional_groups',
      name: 'Conventional charge-weight groups',
      kind: 'charge_groups',
      test: [7, 5],
      rule: 'groups',
      instructions:
        'Keep the other components and seating configuration fixed. Enter only user-verified points inside the current published source boundary.',
    },
  ),
  template(
    'charge_seating',
    'Charge groups, then seating depth',
    'general_precision',
    'A familiar charge-weight screen followed by configurable seating-depth refinement and confirmation.',
    {
      ...CHARGE,
      id: 'charge_screen',
      name: 'Charge-weight groups',
      kind: 'charge_groups',
      test: [7, 5],
      rule: 'groups',
      instructions:
        'Keep components and seating fixed. Enter values from the current published source, then shoot separate groups.',
    },
    {
      ...JUMP,
      id: 'seating_refine',
      name: 'Seating-depth refinement',
      kind: 'seating_depth',
      test: [7, 5],
      rule: 'seating',
      instructions: 'Use a user-selected confirmed charge and enter the desired seating/jump progression.',
    },
    {
      id: 'confirmation',
      name: 'Confirmation',
      kind: 'confirmation',
      variable: 'custom',
      test: [1, 10],
      chronograph: true,
      optional: true,
      instructions: 'Repeat the selected configuration with a larger independent sample.',
    },
  ),
  template(
    'ocw',
    'OCW-style round robin',
    'long_range_target',
    'Three-shot adjacent charge groups in round-robin order, with centroid review and separate confirmation.',
    {
      ...CHARGE,
      id: 'ocw_screen',
      name: 'OCW-style screen',
      kind: 'ocw',
      test: [7, 3],
      firingOrder: 'round_robin',
      rule: 'ocw',
      instructions:
        'Fire one shot from each charge per pass. Record group centres as well as dispersion. Candidate windows require confirmation.',
    },
    {
      ...CHARGE,
      id: 'ocw_confirmation',
      name: 'OCW candidate confirmation',
      kind: 'confirmation',
      test: [3, 5],
      firingOrder: 'round_robin',
      instructions: 'Retest the selected adjacent range with new ammunition.',
    },
  ),
  template(
    'audette',
    'Audette ladder',
    'long_range_target',
    'A historical one-shot-per-point, common-POA ladder retained as an exploratory screen with grouped confirmation.',
    {
      ...CHARGE,
      id: 'audette_screen',
      name: 'Audette common-POA ladder',
      kind: 'audette_ladder',
      test: [10, 1],
      rule: 'audette',
      instructions:
        'Fire one mapped observation per point at a common point of aim. Treat apparent vertical clustering as exploratory, not a proven node.',
    },
    {
      ...CHARGE,
      id: 'audette_confirmation',
      name: 'Grouped confirmation',
      kind: 'confirmation',
      test: [3, 5],
      firingOrder: 'round_robin',
      instructions: 'Retest a user-selected region with independent grouped samples.',
    },
  ),
  template(
    'velocity',
    'Velocity ladder with confirmation',
    'general_precision',
    'An economical chronograph screen that treats apparent flat regions as exploratory until repeated.',
    {
      ...CHARGE,
      id: 'velocity_screen',
      name: 'Velocity ladder',
      kind: 'velocity_ladder',
      // With one shot each, its rule would ask for a third run.
      test: [10, 2],
      target: false,
      rule: 'velocity',
      instructions:
        'Record every raw velocity. A single observation per charge is a screen, not proof of a node.',
    },
    {
      ...CHARGE,
      id: 'velocity_repeat',
      name: 'Velocity confirmation',
      kind: 'confirmation',
      test: [3, 5],
      instructions: 'Repeat the candidate region with enough observations to estimate ordinary variation.',
    },
  ),
  template(
    'seating',
    'Seating-depth window',
    'general_precision',
    'A configurable seating/jump progression with adjacent-setting consistency review.',
    {
      ...JUMP,
      id: 'seating_screen',
      name: 'Seating-depth test',
      kind: 'seating_depth',
      test: [7, 5],
      rule: 'seating',
      instructions:
        "Enter the user's chosen jump progression. Keep the selected charge and components fixed.",
    },
    {
      ...JUMP,
      id: 'seating_confirmation',
      name: 'Seating confirmation',
      kind: 'confirmation',
      test: [3, 10],
      optional: true,
      instructions: 'Confirm the candidate middle setting and adjacent settings with new ammunition.',
    },
  ),
  template(
    'component',
    'Primer or component comparison',
    'general_precision',
    'A controlled comparison for user-selected primer, brass, powder, or component variants; each changed recipe remains a distinct configuration.',
    {
      id: 'component_compare',
      name: 'Primer or component comparison',
      kind: 'component_comparison',
      variable: 'primer',
      test: [3, 5],
      firingOrder: 'round_robin',
      chronograph: true,
      rule: 'components',
      instructions:
        'Name each compared component and lot. A component change is a new configuration and is not silently pooled as an exact repeat.',
    },
  ),
  template(
    'temperature',
    'Temperature validation',
    'hunting',
    'Compare a user-selected configuration across separately recorded ammunition and ambient temperatures.',
    {
      id: 'temperature_validate',
      name: 'Temperature validation',
      kind: 'temperature',
      variable: 'temperature_c',
      test: [3, 5],
      unit: '°C',
      firingOrder: 'custom',
      chronograph: true,
      rule: 'temperature',
      instructions:
        'Record ammunition temperature separately from ambient temperature and retain the exposure method and timing.',
    },
  ),
  template(
    'function',
    'Magazine and function validation',
    'magazine_function',
    'A standalone feeding, chambering, extraction, and magazine-length validation workflow.',
    {
      id: 'function_validate',
      name: 'Magazine and function validation',
      kind: 'magazine_function',
      variable: 'custom',
      test: [3, 5],
      firingOrder: 'custom',
      rule: 'function',
      instructions:
        'Define the magazine or configuration for each point and record every feed, closure, extraction, or ejection issue.',
    },
  ),
  template(
    'confirmation',
    'Standalone confirmation',
    'general_precision',
    'Retest a user-selected frozen configuration with an independent sample and no automatic candidate claim.',
    {
      id: 'standalone_confirmation',
      name: 'Independent confirmation',
      kind: 'confirmation',
      variable: 'custom',
      test: [1, 10],
      firingOrder: 'custom',
      chronograph: true,
      rule: 'repeatability',
      instructions:
        'Enter the already selected configuration, then record an independent repeat without changing the frozen recipe.',
    },
  ),
  template(
    'matrix',
    'Two-variable matrix',
    'general_precision',
    'Compare a user-defined grid while making every changed variable and combination explicit.',
    {
      id: 'matrix_screen',
      name: 'Two-variable matrix',
      kind: 'matrix',
      variable: 'custom',
      test: [9, 5],
      firingOrder: 'randomized',
      chronograph: true,
      rule: 'matrix',
      instructions:
        'Label each combination explicitly. Matrix comparisons are not silently pooled with single-variable runs.',
    },
    {
      id: 'matrix_confirmation',
      name: 'Matrix finalist confirmation',
      kind: 'confirmation',
      variable: 'custom',
      test: [2, 10],
      firingOrder: 'round_robin',
      chronograph: true,
      instructions: 'Retest selected combinations with new ammunition.',
    },
  ),
  template(
    'large_sample',
    'Large-sample comparison',
    'general_precision',
    'Advance user-selected configurations to larger independent samples and compare repeatability without claiming a magic node.',
    {
      id: 'large_sample_screen',
      name: 'Candidate screen',
      kind: 'charge_groups',
      variable: 'custom',
      test: [3, 5],
      firingOrder: 'round_robin',
      chronograph: true,
      instructions: 'Screen user-selected configurations and retain all raw evidence.',
    },
    {
      id: 'large_sample_confirmation',
      name: 'Large-sample confirmation',
      kind: 'large_sample',
      variable: 'custom',
      test: [2, 20],
      firingOrder: 'round_robin',
      chronograph: true,
      rule: 'repeatability',
      instructions:
        'Use independent ammunition and enough impacts to compare mean radius, extreme spread and run-to-run movement.',
    },
  ),
  template(
    'custom',
    'Blank adaptable workflow',
    'custom',
    'Start with one editable custom step, then add, remove, reorder, branch, repeat, or stop at any time.',
    {
      id: 'custom_step',
      name: 'Custom comparison',
      kind: 'custom',
      variable: 'custom',
      test: [3, 5],
      instructions: 'Define what changes, what remains fixed, and how results will be compared.',
    },
  ),
]);
