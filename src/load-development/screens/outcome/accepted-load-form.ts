import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { countedBeside, loadCountedAs } from '../../../records/charges/counted-as';
import { heldByWords, orSay } from '../../../records/charges/held-instead';
import { chargeNear } from '../../../records/charges/numbers/charge-words';
import { type KnownBesideWords, nameDoubt, notesDoubt } from '../../../records/charges/words';
import { takenNameDoubt } from '../../../records/names/taken-name';
import { weighed } from '../../../shared/units';
import {
  type Counted,
  type Doubt,
  type FormField,
  type FormOption,
  type KeptAnswer,
  textField,
} from '../../../ui/form/fields';
import { type AcceptedLoadEntry, resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import {
  type SelectedRecipeValues,
  selectedAcceptedRecipeValues,
  selectedAcceptedTestPoint,
} from '../../model/accepted-load/tested-recipe';
import { cyclesText, hasFailures } from '../../model/analysis/function-cycles';
import { mayBeOtherBullet } from '../../model/plans/other-bullets';
import { named } from '../../model/plans/plan-powders';
import { isByTheApp, variedText } from '../../model/plans/point-words';
import { isNamed, type PowderNames, powderByNow, powderText } from '../../model/plans/powder';
import { limitsText } from '../../model/plans/published-limits';
import { type DepthMeasure, riskyDepthTextAt } from '../../model/plans/round-lengths';
import { bulletName, bulletOf } from '../../model/plans/workspace';
import type {
  AcceptedComponentSource,
  AcceptedLoad,
  DevelopmentAnalysis,
  DevelopmentDecision,
} from '../../model/records/outcome-types';
import type { DevelopmentRevision, RifleProjectileProfile } from '../../model/records/plan-types';
import {
  chargeText,
  createCanonicalDevelopmentQuantity,
  type DevelopmentQuantity,
  grainsOf,
} from '../../model/values/quantity';

/** What the owner selected, and all that it hangs on. */
export interface Selection {
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  decision: DevelopmentDecision;
  /** Of the powder in these rounds, where it is another one than planned. */
  powderLotId?: string;
}

export interface AcceptedLoadTexts {
  name: string;
  projectileSource: 'catalog' | 'free_text';
  projectile: string;
  powderSource: 'catalog' | 'free_text';
  powderCatalogId: string;
  powder: string;
  charge: string;
  unit: string;
  depth: string;
  interpretation: string;
  comments: string;
}

type Key = keyof AcceptedLoadTexts;

const required = (key: Key, label: string, missing: string): FormField<Key, string> =>
  textField(key, label, { required: true, missing });

const choice = (key: Key, label: string, ...options: FormOption[]): FormField<Key, string> => ({
  ...textField(key, label),
  options,
});

/** What a load's name is judged beside: its charge, and the loads that are in the cabinet already. */
type SeenName = Parameters<typeof nameDoubt>[1] & Pick<LocalData, 'loads'> & Pick<AcceptedLoad, 'rifleId'>;

export const NAME = [
  {
    ...required('name', 'Load name', 'Accepted load name is required.'),
    doubt: (name: string, seen: SeenName) =>
      nameDoubt(name, seen) ?? takenNameDoubt('load', { rifleId: seen.rifleId, name }, seen),
    counted: (seen: SeenName) => loadCountedAs(seen),
  },
];

/** Only where the test point has no charge of its own. */
export const chargeLines = ({ unit }: AcceptedLoadTexts): FormField<Key, string>[] => [
  {
    ...textField('charge', 'Exact powder weight', { required: true, keyboard: 'decimal', unit }),
    problem: (typed: string) =>
      chargeOf({ charge: typed, unit: 'gr' }) ? undefined : 'Enter the weight as one number, such as 41.4.',
  },
  choice('unit', 'UNIT *', ...['gr', 'g', 'mg'].map((value) => ({ value, label: value.toUpperCase() }))),
];

/** Only where nobody has said how deep the bullets sat that an earlier step has found. */
export const depthLines = ({ openDepth }: SelectedRecipeValues): FormField<Key, string>[] =>
  openDepth
    ? [
        {
          ...textField('depth', `${openDepth.name} of the rounds that were shot (${openDepth.unit})`, {
            required: true,
            keyboard: 'decimal',
          }),
          problem: (typed: string) =>
            depthOf(openDepth, typed) ? undefined : 'Enter the length as one number, such as 56.9.',
        },
      ]
    : [];

type SeenWords = KnownBesideWords & {
  projectile: string;
  /** To the run whose rounds it is made of. */
  openRun: () => void;
};

const HELD_OTHERWISE = 'THE ROUNDS HELD SOMETHING ELSE';

/** Its charge is that of rounds that were shot: what they held is said at their run, and then the load follows from that. */
const heldOtherwise = ({ openRun }: SeenWords): KeptAnswer => ({
  label: HELD_OTHERWISE,
  keeps: [],
  leads: openRun,
});

export const WORDS = [
  textField('interpretation', 'Your interpretation (optional)', { multiline: true }),
  textField('comments', 'Comments (optional)', { multiline: true }),
].map((field) => ({
  ...field,
  doubt(words: string, seen: SeenWords): Doubt | undefined {
    const doubt = notesDoubt(words, seen);
    return doubt && heldByWords(words, seen, doubt) ? orSay(doubt, heldOtherwise(seen)) : doubt;
  },
  counted: (seen: SeenWords): Counted | undefined =>
    seen.ofLoad > 0
      ? {
          ...countedBeside(seen, {
            who: 'This load counts',
            charge: weighed(seen.ofLoad),
            bullet: seen.projectile,
            grains: seen.ofLoad,
          }),
          otherwise: { label: HELD_OTHERWISE, answers: [heldOtherwise(seen)] },
        }
      : undefined,
}));

/** What names and comments are judged beside, besides what is published. */
export function chargeBesideWords(selection: Selection, typed: AcceptedLoadTexts) {
  const { powderCharge, powder } = testedValues(selection);
  const charge = powderCharge ?? chargeOf(typed);
  return {
    ofLoad: charge ? grainsOf(charge) : 0,
    bulletWeightGrains: selection.profile.projectile.weightGrains,
    powder,
    projectile: typed.projectile,
  };
}

const FREE_TEXT: FormOption = { value: 'free_text', label: 'FREE TEXT' };

/** A projectile that the owner typed has one source only. */
export const componentLines = (
  { profile }: Selection,
  { powderSource }: AcceptedLoadTexts,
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

type NamedLoad = Pick<AcceptedLoad, 'rifleId' | 'name'>;

export const testedValues = ({ analysis, revision, decision }: Selection): SelectedRecipeValues =>
  selectedAcceptedRecipeValues(analysis, revision, decision.candidateId);

/**
 * A load is called by its bullet and what was tested besides its charge: that may be changed later, and the name would go on telling the
 * former one. Of two that are the same so far, the plan tells them apart.
 */
function defaultName(selection: Selection, known: readonly NamedLoad[]): string {
  const { profile, revision } = selection;
  const { point, powderCharge } = testedValues(selection);
  const tested = point ? variedText(point) : '';
  const isCharge = powderCharge && chargeNear(tested, grainsOf(powderCharge));
  const name = [bulletName(profile.projectile), isCharge || isByTheApp(tested) ? '' : tested]
    .filter(Boolean)
    .join(' · ');
  const taken = known.filter(({ rifleId }) => rifleId === profile.rifle.id).map((load) => load.name);
  if (!taken.includes(name)) return name;
  const ofPlan = `${name} · ${revision.title}`;
  let free = ofPlan;
  for (let count = 2; taken.includes(free); count += 1) free = `${ofPlan} (${count})`;
  return free;
}

/** What was tested stands there already. */
export function emptyForm(
  selection: Selection,
  known: readonly NamedLoad[],
  powders?: PowderNames,
): AcceptedLoadTexts {
  const { profile } = selection;
  const { manufacturer, model, catalogVersion } = profile.projectile;
  const { powderCharge, powder } = testedValues(selection);
  return {
    name: defaultName(selection, known),
    projectileSource: catalogVersion ? 'catalog' : 'free_text',
    projectile: `${manufacturer} ${model}`.trim(),
    powderSource: 'free_text',
    powderCatalogId: '',
    powder: powderText(powderByNow(named(powder), powders)),
    charge: powderCharge?.enteredText ?? '',
    unit: powderCharge?.unit ?? 'gr',
    depth: '',
    interpretation: '',
    comments: '',
  };
}

function sources(
  selection: Selection,
  form: AcceptedLoadTexts,
): Pick<AcceptedLoadEntry, 'projectile' | 'powder'> {
  const { profile, revision } = selection;
  const { key, catalogVersion, manufacturer, model } = profile.projectile;
  const isOfRecipe = testedValues(selection).powder === powderText(revision.fixedRecipe);
  const { powderManufacturer, powderName } = isOfRecipe ? revision.fixedRecipe : named(form.powder);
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
const chargeOf = ({ charge, unit }: Pick<AcceptedLoadTexts, 'charge' | 'unit'>): DevelopmentQuantity | null =>
  createCanonicalDevelopmentQuantity({ enteredText: charge, unit, variable: 'powder_charge_grains' });

/** Null when the text is no length. */
function depthOf({ unit, variable }: DepthMeasure, enteredText: string): DevelopmentQuantity | null {
  const depth = createCanonicalDevelopmentQuantity({ enteredText, unit, variable });
  // Bullets that are pressed into the rifling have a jump below zero.
  const isLength = depth?.semantic === 'jump' || Number(depth?.canonicalDecimal) > 0;
  return isLength ? depth : null;
}

/** Fails with a sentence when it isn't the load that was tested, or not a whole one. */
export function acceptedLoadOf(
  selection: Selection,
  form: AcceptedLoadTexts,
  powders?: PowderNames,
): AcceptedLoad {
  const { openDepth } = testedValues(selection);
  const depth = openDepth && depthOf(openDepth, form.depth);
  return resolveAcceptedLoad({
    ...selection,
    ...sources(selection, form),
    ...(depth && { [depth.semantic]: depth }),
    name: form.name,
    powderCharge: chargeOf(form),
    userInterpretation: form.interpretation,
    comments: form.comments,
    powders,
  });
}

/** Each powder is named before the first run, with its limits. Earlier releases didn't ask: the plan's own say nothing of it. */
export function powderQuestion(selection: Selection, { recipe }: AcceptedLoad): Question | null {
  const { fixedRecipe, safetyEnvelope } = selection.revision;
  const { label } = recipe.powder;
  const { limits, powder } = testedValues(selection);
  const isNameless = !isNamed(fixedRecipe) && powder === powderText(fixedRecipe);
  const isSaid = limits.publishedMaxCharge && !isNameless;
  if (isSaid || !safetyEnvelope.publishedMaxCharge) return null;
  return {
    title: `Is ${chargeText(recipe.powderCharge)} published for ${label}?`,
    message: `The limits of this plan, ${limitsText(safetyEnvelope)}, are for ${isNamed(fixedRecipe) ? powderText(fixedRecipe) : 'a powder that it doesn’t name'}. Every powder has published limits of its own: look them up for ${label}.`,
    confirm: 'IT IS PUBLISHED',
    cancel: 'NOT YET',
    isDestructive: true,
  };
}

/** A step may have compared bullets, and the load would go into the cabinet with the workspace's own. */
export function sameBulletQuestion({ profile, revision, analysis, decision }: Selection): Question | null {
  const { projectile } = profile;
  const point = selectedAcceptedTestPoint(analysis, revision, decision.candidateId);
  const step = revision.steps.find(({ id }) => id === analysis.stepId);
  if (!point || !step || !mayBeOtherBullet(step, point, bulletOf(projectile))) return null;
  const own = bulletName(projectile);
  return {
    title: `Do these rounds have the ${own}?`,
    message: `${variedText(point)} was tested, and the load goes into your cabinet with the bullet of this workspace. If it was another one, add its load to your cabinet by hand, with its own bullet and weight.`,
    confirm: `YES, THE ${own.toUpperCase()}`,
    cancel: 'ANOTHER BULLET',
    isDestructive: true,
  };
}

/** What speaks against the rounds themselves: they failed in the rifle, or their bullets are pressed into the rifling. */
export function roundsQuestion({ revision, analysis, decision }: Selection): Question | null {
  const point = selectedAcceptedTestPoint(analysis, revision, decision.candidateId);
  const step = revision.steps.find(({ id }) => id === analysis.stepId);
  const shot = analysis.pointAnalyses.find(({ testPointId }) => testPointId === point?.id);
  const rifling = step && point ? riskyDepthTextAt(revision, step, point) : '';
  const against = [
    shot && hasFailures(shot) && `In the rifle, ${cyclesText(shot)}.`,
    rifling && `Their bullets are seated ${rifling}, which raises the pressure with the same charge.`,
  ].filter(Boolean);
  return against.length === 0
    ? null
    : {
        title: 'Make a load of these rounds?',
        message: against.join(' '),
        confirm: 'YES, SAVE IT',
        cancel: 'CHOOSE OTHERS',
        isDestructive: true,
        isCancelFirst: true,
      };
}

/** Whoever has the load already needs no second one, but what these shots say of its velocity. */
export const twinQuestion = (
  twin: AcceptedLoad,
  velocity?: { knownFps: number; measuredFps: number; take: () => void },
): Question => ({
  title: `Is this “${twin.name}” once more?`,
  message: [
    'That load has the same recipe.',
    velocity && `These shots gave ${velocity.measuredFps} fps.`,
    velocity && velocity.knownFps > 0 && `Until now it has ${velocity.knownFps} fps.`,
    'Another one would stand beside it in your cabinet.',
  ]
    .filter(Boolean)
    .join(' '),
  confirm: 'SAVE ANOTHER LOAD',
  ...(velocity && { another: { label: 'TAKE THE NEW VELOCITY', onPress: velocity.take } }),
});
