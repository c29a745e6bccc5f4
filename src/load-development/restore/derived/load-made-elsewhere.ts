/*
 * Turns a load that the server holds into an accepted load of the app. The sent recipe and source
 * are checked and read field by field, while the ids that tie the load to its plan come from the
 * decision and the analysis, and the fixed recipe from the revision. A fingerprint over the
 * assembled content completes the record.
 */
import { exactKeys, optionalText, stripHash, text } from '../../commands/field-checks';
import {
  restoredAcceptedComponent,
  restoredAcceptedQuantity,
} from '../../commands/outcomes/accepted-load-members';
import { placeOf, type ReplayedCabinet } from '../../commands/replayed-cabinet';
import { selectedAcceptedTestPoint } from '../../model/accepted-load/tested-recipe';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import { LOT_LENGTH, TEXT_LENGTH } from '../../model/values/field-rules';
import { developmentFingerprint } from '../../model/values/fingerprint';
import type { DevelopmentVariable } from '../../model/values/quantity';
import type { Lineage, SentLoad } from './sent-load';

// A load that says more than this is another one at the bench.
const RECIPE = [
  'rifleId',
  'projectile',
  'powder',
  'powderLotId',
  'primerLotId',
  'brassLotId',
  'charge',
  'coal',
  'cbto',
  'jump',
  'recordSnapshot',
];
/**
 * Plan, revision, run, decision and window ids may be sent, yet their values aren't read here: the
 * provenance takes its ids from the decision and the analysis.
 */
const SOURCE = [
  'planId',
  'revisionId',
  'analysisRunId',
  'decisionId',
  'candidateWindowId',
  'analysisInputHash',
  'userInterpretation',
  'comments',
];

/** The load in the server's own words. What it doesn't say, such as the primer, stays open. */
export function loadMadeElsewhere(
  { label, load, recipe, source, heading }: SentLoad,
  { revision, analysis, decision }: Lineage,
  cabinet: ReplayedCabinet,
): AcceptedLoad {
  exactKeys(recipe, RECIPE, `${label} recipe`);
  exactKeys(source, SOURCE, `${label} source`);
  // Null says that no lot was named and stays null. Anything else, undefined included, is read as
  // text with LOT_LENGTH as its limit.
  const lot = (id: unknown, name: string) =>
    id === null ? null : text(id, `${label} ${name} lot`, LOT_LENGTH);
  // For the measures that may stay open. The charge doesn't go through here, so a null charge
  // reaches restoredAcceptedQuantity like any other value.
  const quantity = (sent: unknown, variable: DevelopmentVariable, name: string) =>
    sent === null ? null : restoredAcceptedQuantity(sent, variable, `${label} ${name}`);
  // May find no point; testPointId below is then null.
  const point = selectedAcceptedTestPoint(analysis, revision, decision.candidateId);
  // Typed without its fingerprint, so the compiler still asks for the other fields. The heading is
  // spread after the place and wins where both name a field.
  const content: Omit<AcceptedLoad, 'contentFingerprint'> = {
    ...placeOf(cabinet),
    ...heading,
    rifleId: cabinet.profile.rifle.id,
    recipe: {
      projectile: restoredAcceptedComponent(recipe.projectile, `${label} projectile`),
      powder: restoredAcceptedComponent(recipe.powder, `${label} powder`),
      powderCharge: restoredAcceptedQuantity(recipe.charge, 'powder_charge_grains', `${label} charge`),
      powderLotId: lot(recipe.powderLotId, 'powder'),
      primer: null,
      primerLotId: lot(recipe.primerLotId, 'primer'),
      brass: null,
      brassLotId: lot(recipe.brassLotId, 'brass'),
      coal: quantity(recipe.coal, 'coal_mm', 'COAL'),
      cbto: quantity(recipe.cbto, 'cbto_mm', 'CBTO'),
      jump: quantity(recipe.jump, 'jump_thousandths_in', 'jump'),
      notes: optionalText(load.notes, `${label} notes`, TEXT_LENGTH),
      fixedRecipeSnapshot: revision.fixedRecipe,
    },
    provenance: {
      kind: 'load_development_decision',
      planId: decision.planId,
      revisionId: decision.revisionId,
      analysisRunId: analysis.id,
      analysisInputHash: stripHash(text(source.analysisInputHash, `${label} analysis input hash`)),
      analysisFingerprint: analysis.analysisFingerprint,
      decisionId: decision.id,
      candidateId: decision.candidateId,
      userInterpretation: optionalText(source.userInterpretation, `${label} interpretation`, TEXT_LENGTH),
      comments: optionalText(source.comments, `${label} comments`, TEXT_LENGTH),
      acceptedAt: heading.createdAt,
      testPointId: point?.id ?? null,
      testPointSnapshot: point,
    },
  };
  // Added last because it can't cover itself. A field added in this line would not be covered
  // either.
  return { ...content, contentFingerprint: developmentFingerprint(content) };
}
