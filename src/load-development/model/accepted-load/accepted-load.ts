/*
 * Turns one decision about a test candidate into a load that can be saved, and checks such loads
 * later. resolveAcceptedLoad first makes sure that profile, revision, analysis and decision belong
 * together, then reads what was tested at the chosen candidate, holds the entry against it and
 * builds the recipe and its provenance. The fingerprint comes last, as it covers everything else.
 * The assert functions at the end work out the fingerprint and the ids once more and compare.
 * Whatever doesn't fit throws, so a caller gets a whole load or none.
 */
import { isCalled } from '../../../records/parts/part-names';
import { assertPublishedCharge } from '../plans/executable';
import { isNameOf, type PowderNames } from '../plans/powder';
import { isBought } from '../plans/recipe-charge';
import { bulletName, withMaker } from '../plans/workspace';
import type {
  AcceptedComponentSource,
  AcceptedLoad,
  AcceptedRecipe,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../records/outcome-types';
import type {
  DevelopmentProjectile,
  DevelopmentRevision,
  RifleProjectileProfile,
} from '../records/plan-types';
import { type Instant, isoTime } from '../values/creation';
import { LOAD_NAME_LENGTH, LOT_LENGTH } from '../values/field-rules';
import { developmentFingerprint } from '../values/fingerprint';
import { stableDevelopmentUuid } from '../values/ids';
import type { DevelopmentQuantity } from '../values/quantity';
import {
  acceptedComponent,
  acceptedNotes,
  acceptedPowderCharge,
  acceptedQuantity,
  acceptedText,
  CBTO,
  COAL,
  JUMP,
} from './members';
import { type SelectedRecipeValues, selectedAcceptedRecipeValues, testedLots } from './tested-recipe';

/** The members of the recipe may be left out: then they are what was tested. */
export interface AcceptedLoadEntry
  extends Partial<Omit<AcceptedRecipe, 'powderCharge' | 'notes' | 'fixedRecipeSnapshot'>> {
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  decision: DevelopmentDecision;
  name: string;
  /**
   * Null counts as left out here: the tested charge is taken, and where there is none either, the
   * load is refused.
   */
  powderCharge?: DevelopmentQuantity | null;
  recipeNotes?: string;
  userInterpretation?: string;
  comments?: string;
  acceptedAt?: Instant;
  /** Whoever types a powder's present name means the one that the plan calls by a former one. */
  powders?: PowderNames;
}

/**
 * Makes a load of the recipe that was tested at the selected candidate. Nothing is made up or changed on the way: what
 * the owner gives must agree with what was shot. The same decision always gives the same load.
 */
export function resolveAcceptedLoad(entry: AcceptedLoadEntry): AcceptedLoad {
  const { profile, revision, analysis, decision } = entry;
  // Comes first, since the steps below read across the four records as if they were one chain.
  assertOneLineage(entry);
  const { candidateId } = decision;
  // The id is checked along with the kind of decision, which also narrows it to a string for the
  // lookups below.
  if (decision.decision !== 'selected_for_confirmation' || !candidateId) {
    throw new Error('Only a user-selected confirmation candidate can become an accepted load.');
  }
  if (!analysis.candidates.some(({ id }) => id === candidateId)) {
    throw new Error('Accepted load decision references a candidate outside its frozen analysis.');
  }
  if (isBought(revision)) {
    throw new Error(
      'These rounds are factory ammunition: there is no charge to save. Choose them as they stand in your cabinet.',
    );
  }
  const tested = selectedAcceptedRecipeValues(analysis, revision, candidateId);
  const { point } = tested;
  // The provenance stores this point's id and a copy of it, so a candidate that yields no single
  // point can't be saved.
  if (!point) throw new Error('Select one exact test point before saving its load.');

  const components = acceptedComponents(entry, tested);
  // The entry is spread last, so a lot that it names replaces the tested one. A key that is
  // present wins even when it holds undefined or null, and lotId then stores null: to keep the
  // tested lot, the key itself must be left out.
  const lots = { ...testedLots(revision, tested), ...entry };
  const powderCharge = acceptedPowderCharge(entry.powderCharge, tested.powderCharge);
  // Takes the settled charge, not the entry, so that a charge which was left out and filled in
  // from the test is held against the limits as well.
  assertPublishedCharge(powderCharge, tested.limits);
  // Falls back to the time of the decision, not to the clock. The time is part of the
  // fingerprinted content, so a clock reading would give each save of one decision another
  // fingerprint.
  const acceptedAt = isoTime(entry.acceptedAt ?? decision.createdAt);
  const ids = acceptedLoadStableIds(decision.id);
  const name = acceptedText(entry.name, 'Accepted load name', LOAD_NAME_LENGTH);
  const recipe: AcceptedRecipe = {
    ...components,
    powderCharge,
    powderLotId: lotId(lots.powderLotId),
    primer: optionalComponent(entry.primer, tested.primer, 'Primer'),
    primerLotId: lotId(lots.primerLotId),
    brass: optionalComponent(entry.brass, tested.brass, 'Brass'),
    brassLotId: lotId(lots.brassLotId),
    coal: acceptedQuantity(COAL, entry.coal, tested.coal),
    cbto: acceptedQuantity(CBTO, entry.cbto, tested.cbto),
    jump: acceptedQuantity(JUMP, entry.jump, tested.jump),
    notes: acceptedNotes(entry.recipeNotes),
    fixedRecipeSnapshot: copyOf(revision.fixedRecipe),
  };
  const content: Omit<AcceptedLoad, 'contentFingerprint'> = {
    schemaVersion: 1,
    ...ids,
    accountId: profile.accountId,
    rifleProjectileProfileId: profile.id,
    rifleId: profile.rifle.id,
    name,
    recipe,
    provenance: {
      kind: 'load_development_decision',
      planId: decision.planId,
      revisionId: decision.revisionId,
      analysisRunId: analysis.id,
      analysisInputHash: analysis.inputFingerprint,
      analysisFingerprint: analysis.analysisFingerprint,
      decisionId: decision.id,
      candidateId,
      userInterpretation: acceptedNotes(entry.userInterpretation),
      comments: acceptedNotes(entry.comments),
      acceptedAt,
      testPointId: point.id,
      testPointSnapshot: copyOf(point),
    },
    createdAt: acceptedAt,
  };
  // Must stay the last step: assertAcceptedLoadUnchanged takes this one member off and
  // fingerprints the rest, so a member added after it would make the new load fail there.
  return { ...content, contentFingerprint: developmentFingerprint(content) };
}

/**
 * Each pair holds a reference and the id that it has to equal. One mismatch is enough to throw,
 * such as a decision that was made on another analysis run of the same revision.
 */
function assertOneLineage({ profile, revision, analysis, decision }: AcceptedLoadEntry): void {
  const links: [string, string][] = [
    [decision.accountId, profile.accountId],
    [decision.rifleProjectileProfileId, profile.id],
    [decision.planId, revision.planId],
    [decision.revisionId, revision.id],
    [decision.analysisRunId, analysis.id],
    [analysis.revisionId, revision.id],
    [analysis.rifleProjectileProfileId, profile.id],
  ];
  if (links.some(([link, id]) => link !== id)) {
    throw new Error('Accepted load inputs do not share one immutable decision lineage.');
  }
}

/** The projectile and the powder: those that were shot, under any of their names. */
function acceptedComponents(
  entry: AcceptedLoadEntry,
  tested: SelectedRecipeValues,
): Pick<AcceptedRecipe, 'projectile' | 'powder'> {
  const testedProjectile = projectileSource(entry.profile.projectile);
  const projectile = acceptedComponent(entry.projectile ?? testedProjectile, 'Projectile');
  // Without an entered powder the tested one is taken. Where the test names none either, the label
  // is empty and acceptedComponent throws, so the exception for an empty tested powder below
  // serves only an entry that names its powder.
  const powder = acceptedComponent(entry.powder ?? { kind: 'free_text', label: tested.powder }, 'Powder');
  const bulletNames = [testedProjectile.label, bulletName(entry.profile.projectile)];
  const isShot =
    (tested.powder === '' || isNameOf(powder.label, tested.powder, entry.powders)) &&
    bulletNames.some((name) => isCalled(name, projectile.label));
  if (!isShot) {
    throw new Error(
      'The component differs from the selected test recipe. Save a separate manual load for a changed recipe.',
    );
  }
  return { projectile, powder };
}

/**
 * A catalog version is what makes this a catalog source. Without one, or with an empty one, only
 * the label is kept, and key, manufacturer and model are dropped.
 */
function projectileSource(projectile: DevelopmentProjectile): AcceptedComponentSource {
  const { key, catalogVersion, manufacturer, model } = projectile;
  const label = withMaker(projectile);
  return catalogVersion
    ? { kind: 'catalog', catalogKey: key, catalogVersion, label, manufacturer, model }
    : { kind: 'free_text', label };
}

/** Left out, the component is the one that was tested; null leaves it open. */
function optionalComponent(
  given: AcceptedComponentSource | null | undefined,
  testedLabel: string,
  name: string,
): AcceptedComponentSource | null {
  // Only undefined falls back to the tested label. Where that label is blank there is nothing to
  // fall back on, and undefined ends as null too.
  const label = testedLabel.trim();
  const source = given === undefined && label ? { kind: 'free_text' as const, label } : given;
  return source ? acceptedComponent(source, name) : null;
}

/**
 * A lot of nothing but blanks is trimmed to an empty text and stored as null, so "no lot" has a
 * single form in the fingerprinted recipe.
 */
const lotId = (entered: string | null | undefined): string | null =>
  acceptedNotes(entered, LOT_LENGTH) || null;

/**
 * A deep copy by way of JSON, so that the load shares no object with the plan or the analysis. It
 * suits plain data only: members that are undefined drop out, and a Date would come back as text.
 */
const copyOf = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

/** Saving a decision's load again, on any phone, can't make a second one. */
export function acceptedLoadStableIds(decisionId: string): Pick<AcceptedLoad, 'loadId' | 'loadVersionId'> {
  const id = acceptedText(decisionId, 'Development decision ID', 200);
  // The prefixes keep the two ids apart although both are made of one decision id. Changing either
  // text would make assertAcceptedLoadIntegrity refuse loads that are saved already.
  return {
    loadId: stableDevelopmentUuid(`accepted-load|${id}`),
    loadVersionId: stableDevelopmentUuid(`accepted-load-version|${id}|1`),
  };
}

/** Also for a load that was accepted elsewhere, whose ids aren't made of its decision. */
export function assertAcceptedLoadUnchanged({ contentFingerprint, ...content }: AcceptedLoad): void {
  if (developmentFingerprint(content) === contentFingerprint) return;
  throw new Error('Accepted load content fingerprint is invalid.');
}

/**
 * Stricter than the check above: the content must be unchanged and both ids must follow from the
 * decision in the provenance.
 */
export function assertAcceptedLoadIntegrity(load: AcceptedLoad): void {
  assertAcceptedLoadUnchanged(load);
  const ids = acceptedLoadStableIds(load.provenance.decisionId);
  if (load.loadId !== ids.loadId || load.loadVersionId !== ids.loadVersionId) {
    throw new Error('Accepted load IDs do not match their immutable decision lineage.');
  }
}
