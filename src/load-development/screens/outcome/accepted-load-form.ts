import { type AcceptedLoadEntry, resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import {
  type SelectedRecipeValues,
  selectedAcceptedRecipeValues,
} from '../../model/accepted-load/tested-recipe';
import type {
  AcceptedComponentSource,
  AcceptedLoad,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../../model/records/outcome-types';
import type { DevelopmentRevision, RifleProjectileProfile } from '../../model/records/plan-types';
import { createCanonicalDevelopmentQuantity } from '../../model/values/quantity';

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

/** The latest choice counts; one for another analysis doesn't. */
export const latestSelection = (
  analysis: DevelopmentAnalysis,
  decisions: readonly DevelopmentDecision[],
): DevelopmentDecision | null =>
  decisions
    .filter(
      ({ decision, candidateId, analysisRunId }) =>
        decision === 'selected_for_confirmation' && candidateId && analysisRunId === analysis.id,
    )
    .reduce<DevelopmentDecision | null>(
      (latest, each) => (latest && latest.createdAt >= each.createdAt ? latest : each),
      null,
    );

export const testedValues = ({ analysis, revision, decision }: Selection): SelectedRecipeValues =>
  selectedAcceptedRecipeValues(analysis, revision, decision.candidateId);

/** What was tested stands there already. */
export function emptyForm(selection: Selection): AcceptedLoadForm {
  const { profile, revision, analysis, decision } = selection;
  const { manufacturer, model, catalogVersion } = profile.projectile;
  const { powderCharge, powder } = testedValues(selection);
  const candidate = analysis.candidates.find(({ id }) => id === decision.candidateId);
  return {
    name: [revision.title, candidate?.title].filter(Boolean).join(' · '),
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

/** Fails with a sentence when it isn't the load that was tested, or not a whole one. */
export const acceptedLoadOf = (selection: Selection, form: AcceptedLoadForm): AcceptedLoad =>
  resolveAcceptedLoad({
    ...selection,
    ...sources(selection, form),
    name: form.name,
    powderCharge: createCanonicalDevelopmentQuantity({
      enteredText: form.charge,
      unit: form.unit,
      variable: 'powder_charge_grains',
    }),
    userInterpretation: form.interpretation,
    comments: form.comments,
  });
