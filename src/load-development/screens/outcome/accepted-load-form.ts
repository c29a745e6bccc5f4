import type { Question } from '../../../core/asking';
import { isSameContent } from '../../../shared/same-content';
import { type FormField, type FormOption, textField } from '../../../ui/form/fields';
import { type AcceptedLoadEntry, resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import {
  type SelectedRecipeValues,
  selectedAcceptedRecipeValues,
} from '../../model/accepted-load/tested-recipe';
import { isSamePowder, limitsText, powderText } from '../../model/plans/published-limits';
import type {
  AcceptedComponentSource,
  AcceptedLoad,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../../model/records/outcome-types';
import type { DevelopmentRevision, RifleProjectileProfile } from '../../model/records/plan-types';
import { newest } from '../../model/values/newest';
import {
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  developmentQuantityLabel,
} from '../../model/values/quantity';

/** What the owner selected, and all that it hangs on. */
export interface Selection {
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  decision: DevelopmentDecision;
}

export interface AcceptedLoadForm {
  name: string;
  projectileSource: 'catalog' | 'free_text';
  projectile: string;
  powderSource: 'catalog' | 'free_text';
  powderCatalogId: string;
  powder: string;
  charge: string;
  unit: string;
  interpretation: string;
  comments: string;
}

type Key = keyof AcceptedLoadForm;

const required = (key: Key, label: string, missing: string): FormField<Key, string> =>
  textField(key, label, { required: true, missing });

const choice = (key: Key, label: string, ...options: FormOption[]): FormField<Key, string> => ({
  ...textField(key, label),
  options,
});

export const NAME = [required('name', 'Load name', 'Accepted load name is required.')];

/** Only where the test point has no charge of its own. */
export const CHARGE = [
  {
    ...textField('charge', 'Exact powder weight', { required: true, keyboard: 'decimal' }),
    problem: (typed: string) =>
      chargeOf({ charge: typed, unit: 'gr' }) ? undefined : 'Enter the weight as one number, such as 41.4.',
  },
  choice('unit', 'UNIT *', ...['gr', 'g', 'mg'].map((value) => ({ value, label: value.toUpperCase() }))),
];

export const WORDS = [
  textField('interpretation', 'Your interpretation (optional)', { multiline: true }),
  textField('comments', 'Comments (optional)', { multiline: true }),
];

const FREE_TEXT: FormOption = { value: 'free_text', label: 'FREE TEXT' };

/** A projectile that the owner typed has one source only. */
export const componentLines = (
  { profile }: Selection,
  { powderSource }: AcceptedLoadForm,
): FormField<Key, string>[] => [
  ...(profile.projectile.catalogVersion
    ? [
        choice(
          'projectileSource',
          'PROJECTILE SOURCE *',
          { value: 'catalog', label: 'CATALOG SNAPSHOT' },
          FREE_TEXT,
        ),
      ]
    : []),
  required('projectile', 'Projectile', 'Projectile description is required.'),
  choice('powderSource', 'POWDER SOURCE *', { value: 'catalog', label: 'CATALOG' }, FREE_TEXT),
  ...(powderSource === 'catalog'
    ? [required('powderCatalogId', 'Powder catalog ID', 'Powder catalog key is required.')]
    : []),
  required('powder', 'Powder', 'Powder description is required.'),
];

/** The latest choice counts; one for another analysis doesn't. */
export const latestSelection = (
  analysis: DevelopmentAnalysis,
  decisions: readonly DevelopmentDecision[],
): DevelopmentDecision | null =>
  newest(
    decisions.filter(
      ({ decision, candidateId, analysisRunId }) =>
        decision === 'selected_for_confirmation' && candidateId && analysisRunId === analysis.id,
    ),
  );

export const testedValues = ({ analysis, revision, decision }: Selection): SelectedRecipeValues =>
  selectedAcceptedRecipeValues(analysis, revision, decision.candidateId);

/** The third point may win twice, in a coarse ladder and in a finer one: then its setting tells the two loads apart. */
function defaultName(selection: Selection, accepted: readonly AcceptedLoad[]): string {
  const { profile, revision, analysis, decision } = selection;
  const candidate = analysis.candidates.find(({ id }) => id === decision.candidateId);
  const name = [revision.title, candidate?.title].filter(Boolean).join(' · ');
  const isTaken = accepted.some((load) => load.rifleId === profile.rifle.id && load.name === name);
  const { point } = testedValues(selection);
  return isTaken ? `${name} · ${developmentQuantityLabel(point?.quantity, point?.value)}` : name;
}

/** What was tested stands there already. */
export function emptyForm(selection: Selection, accepted: readonly AcceptedLoad[]): AcceptedLoadForm {
  const { profile } = selection;
  const { manufacturer, model, catalogVersion } = profile.projectile;
  const { powderCharge, powder } = testedValues(selection);
  return {
    name: defaultName(selection, accepted),
    projectileSource: catalogVersion ? 'catalog' : 'free_text',
    projectile: `${manufacturer} ${model}`.trim(),
    powderSource: 'free_text',
    powderCatalogId: '',
    powder,
    charge: powderCharge?.enteredText ?? '',
    unit: powderCharge?.unit ?? 'gr',
    interpretation: '',
    comments: '',
  };
}

function sources(
  { profile, revision }: Selection,
  form: AcceptedLoadForm,
): Pick<AcceptedLoadEntry, 'projectile' | 'powder'> {
  const { key, catalogVersion, manufacturer, model } = profile.projectile;
  const { powderManufacturer, powderName } = revision.fixedRecipe;
  const freeText = (label: string): AcceptedComponentSource => ({ kind: 'free_text', label });
  return {
    projectile:
      form.projectileSource === 'catalog' && catalogVersion
        ? { kind: 'catalog', catalogKey: key, catalogVersion, label: form.projectile, manufacturer, model }
        : freeText(form.projectile),
    powder:
      form.powderSource === 'catalog'
        ? {
            kind: 'catalog',
            catalogKey: form.powderCatalogId,
            catalogVersion: 'owner-snapshot-v1',
            label: form.powder,
            manufacturer: powderManufacturer || null,
            model: powderName || null,
          }
        : freeText(form.powder),
  };
}

/** Null when the text is no number. */
const chargeOf = ({ charge, unit }: Pick<AcceptedLoadForm, 'charge' | 'unit'>): DevelopmentQuantity | null =>
  createCanonicalDevelopmentQuantity({ enteredText: charge, unit, variable: 'powder_charge_grains' });

/** Fails with a sentence when it isn't the load that was tested, or not a whole one. */
export const acceptedLoadOf = (selection: Selection, form: AcceptedLoadForm): AcceptedLoad =>
  resolveAcceptedLoad({
    ...selection,
    ...sources(selection, form),
    name: form.name,
    powderCharge: chargeOf(form),
    userInterpretation: form.interpretation,
    comments: form.comments,
  });

/** A step that compares powders leads to loads that the plan's published limits say nothing of. */
export function powderQuestion({ revision, analysis }: Selection, { recipe }: AcceptedLoad): Question | null {
  const { fixedRecipe, safetyEnvelope, steps } = revision;
  const { label } = recipe.powder;
  const isCompared = steps.some(({ id, variable }) => id === analysis.stepId && variable === 'powder');
  const isOfPlan = fixedRecipe.powderName.trim()
    ? isSamePowder(fixedRecipe, { powderManufacturer: '', powderName: label })
    : !isCompared;
  if (isOfPlan || !safetyEnvelope.publishedMaxCharge) return null;
  return {
    title: `Is ${developmentQuantityLabel(recipe.powderCharge)} published for ${label}?`,
    message: `The limits of this plan, ${limitsText(safetyEnvelope)}, are for ${powderText(fixedRecipe) || 'a powder that it doesn’t name'}. Every powder has published limits of its own: look them up for ${label}.`,
    confirm: 'IT IS PUBLISHED',
    cancel: 'NOT YET',
    isDestructive: true,
  };
}

/** What makes two loads the same at the bench, however their components and charge were typed. */
const recipeOf = ({ recipe, provenance }: AcceptedLoad) => ({
  fixed: recipe.fixedRecipeSnapshot,
  point: provenance.testPointSnapshot,
  charge: recipe.powderCharge.canonicalDecimal,
  unit: recipe.powderCharge.unit,
});

/** A load that was accepted earlier, of the same test point with the same recipe. */
export const twinOf = (load: AcceptedLoad, accepted: readonly AcceptedLoad[]): AcceptedLoad | undefined =>
  accepted.find((other) => other.rifleId === load.rifleId && isSameContent(recipeOf(other), recipeOf(load)));
