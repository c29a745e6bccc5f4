/*
 * Sets out how a load is edited: the lines of its form, the range of each number and the questions
 * raised about what was typed. Judges are mostly joined with `??`, so the first that has a doubt
 * is heard and those after it aren't asked; their order is therefore a ranking. A judge that only
 * needs the load stands in `doubt`, and one that needs the rest of the document in `doubtAmong`.
 * What the form can't show, such as the drag model, is added once the fields are read.
 */
import { findItem } from '../../../document/items/items';
import { cartridgeDoubt, otherCartridgeDoubt } from '../../../records/cartridges/load-fit';
import { enteredChargeDoubt, orNobodyKnows } from '../../../records/charges/charge-doubts';
import { loadCountedAs } from '../../../records/charges/counted-as';
import { orCharge } from '../../../records/charges/held-instead';
import { oneKeyOffDoubt, withNameAsked } from '../../../records/charges/names/one-key-off';
import { nameDoubt, notesDoubt, partDoubt, powderDoubt } from '../../../records/charges/words';
import { formerNameDoubt, otherNameDoubt } from '../../../records/parts/part-questions';
import { formerFirst } from '../../../records/plausible/left-over';
import { asG7 } from '../../../records/plausible/named-drag';
import {
  bulletDoubt,
  bulletElsewhereDoubt,
  diameterDoubt,
  G7_HINT,
  g7Doubt,
  publishedG7Doubt,
  VELOCITY_HINT,
  valuesOfLoad,
  velocityDoubt,
  weightDoubt,
} from '../../../records/plausible/plausible-load';
import { besideMeasuredDoubt } from '../../../records/plausible/plausible-velocity';
import type { LoadProfile } from '../../../records/record-types';
import {
  formerDiameterDoubt,
  formerG7Doubt,
  formerLengthDoubt,
  formerReferenceDoubt,
  formerVelocityDoubt,
} from '../../../records/rounds/former-values';
import { verifiedDoubt } from '../../../records/rounds/verified';
import { measuredAtC } from '../../../records/velocity/measured-warmth';
import { numberOr, textOf } from '../../../shared/stored-values';
import { knownOfLoad, saidOfLoad } from '../../charge-limits';
import { type DoubtAmong, measure, NOTES, optionalNumber, part, text, yesOrNo } from '../fields';
import {
  besideCharge,
  besideFormerLoad,
  besideFormerPrimer,
  besideKnownBullets,
  besideTwist,
  notTaken,
  ofLoad,
  ofLoadOrFormer,
} from '../judged-fields';
import { withBullet } from '../other-part';
import { type EditKind, POSITIVE, recordName } from './edit-kind';

/** What a load can't be without is told before how much of it there is. */
const LOAD_ORDER = [
  'name',
  'cartridge',
  'bullet',
  'powder',
  'primer',
  'brass',
  'bulletWeightGrains',
  'bulletLengthInches',
  'bulletDiameterInches',
  'bcG7',
];

/**
 * Shared by the published and the confirmed coefficient, so both take the same range: 0 lies below
 * the lower bound of 0.000001 and 2 is the upper bound.
 */
const G7_BC = { ...POSITIVE, max: 2 };

/**
 * Used twice: `orCharge` gets it along with the judge of a text, and the form spreads it into its
 * own charge line. Key, label and range have to stay the same in both places, which is why it is
 * built once.
 */
const CHARGE = measure('powderChargeGrains', 'Powder charge (gr)', 'Powder charge', POSITIVE);

/** What is written of a load may be what it should have. */
const besideOwnCharge = (judge: typeof nameDoubt): DoubtAmong =>
  besideCharge(orCharge(judge, CHARGE), knownOfLoad);
/**
 * The judgement that is left for a text when nothing more particular applies. The load name
 * doesn't use it, but builds its own from `nameDoubt`.
 */
const besideLoad = besideOwnCharge(notesDoubt);

/**
 * Only handed to `orNobodyKnows`. The powder line of the form is built separately, with its own
 * doubts, so a change of the label has to be made in both.
 */
const POWDER = part('powder', 'Powder');

/**
 * Both judges get the same `known`, already widened by `withNameAsked`, so they can't disagree
 * about what is known of the load. The first result goes into `orNobodyKnows` instead of being
 * joined by `??`, so that function also runs when there is a doubt already. A charge that isn't a
 * number is judged as 0.
 */
const chargeAmong: DoubtAmong = (value, load, document) => {
  const grains = numberOr(value, 0);
  const known = withNameAsked(knownOfLoad(load, document), document);
  return orNobodyKnows(enteredChargeDoubt(grains, valuesOfLoad(load), known), grains, known, POWDER);
};

/** A part's name, which may be the former one of another. */
const besideParts =
  (kind: Parameters<typeof formerNameDoubt>[1], judge: typeof partDoubt): DoubtAmong =>
  (name, load, document) =>
    judge(textOf(name)) ??
    formerNameDoubt(document.components, kind, textOf(name)) ??
    besideLoad(name, load, document);

/**
 * `wordsDoubt` only reaches texts whose field has no judgement of its own. The projectile, powder,
 * primer and brass have one, and therefore call `besideLoad` themselves, the last three through
 * `besideParts`. A new text with its own `doubtAmong` has to do the same or it loses that
 * question.
 */
export const LOAD: EditKind = {
  title: 'Edit load',
  wordsDoubt: besideLoad,
  // `ofLoad` comes after the spread, so the charge in the form replaces whatever `knownOfLoad`
  // gave under that key. With 41.5 typed it is 41.5, and without a number it is 0.
  counted: (load, document) =>
    loadCountedAs({ ...knownOfLoad(load, document), ofLoad: numberOr(load.powderChargeGrains, 0) }),
  context: {
    label: 'Rifle',
    value: ({ rifleId }, document) => recordName(document, 'rifle', rifleId),
    // Looks for the record itself, because the label can't tell: `recordName` gives a text in
    // either case, if need be "Unknown rifle".
    isGone: ({ rifleId }, document) => !findItem(document, { kind: 'rifle', id: textOf(rifleId) }),
  },
  links: ['rifleId'],
  lines: [
    text('name', 'Load name', 'Load name is required.', {
      doubtAmong: notTaken(
        'load',
        'name',
        (name, load, document) =>
          otherCartridgeDoubt(textOf(name), textOf(load.cartridge)) ??
          besideOwnCharge(nameDoubt)(name, load, document),
      ),
    }),
    part('cartridge', 'Cartridge', 'Cartridge is required.', {
      // The rifle is taken from the load's link, which no field of this form changes, so only the
      // cartridge can settle this doubt here.
      doubtAmong: (cartridge, { rifleId }, document) =>
        cartridgeDoubt({ rifleId: textOf(rifleId), cartridge: textOf(cartridge) }, document),
    }),
    part('bullet', 'Projectile', undefined, {
      required: true,
      namedAnew: withBullet,
      // Weighs the name against the load's own values alone; what other records say about it is
      // asked below.
      doubt: (bullet, load) => bulletDoubt(textOf(bullet), valuesOfLoad(load)),
      // Asked in this order: the other loads, the former names of parts, the general words, and
      // last whether the part has another name. The load's id goes along with `document.loads`,
      // since that list holds the stored version of this same load. The last judge gets a copy
      // with the typed name laid over it, so it doesn't judge by an older one.
      doubtAmong: (bullet, load, document) =>
        bulletElsewhereDoubt(textOf(bullet), valuesOfLoad(load), document.loads, load.id) ??
        formerNameDoubt(document.components, 'projectile', textOf(bullet)) ??
        besideLoad(bullet, load, document) ??
        otherNameDoubt(
          document.components,
          { ...(load as unknown as LoadProfile), bullet: textOf(bullet) },
          document.confirmedChanges,
        ),
    }),
    [
      {
        ...ofLoad(
          measure('bulletWeightGrains', 'Weight (gr)', 'Projectile weight', { min: 0.01 }),
          weightDoubt,
        ),
        doubtAmong: besideKnownBullets,
      },
      {
        ...ofLoad(
          optionalNumber('bulletDiameterInches', 'Diameter (in)', 'Projectile diameter', POSITIVE),
          diameterDoubt,
        ),
        doubtAmong: besideFormerLoad(formerDiameterDoubt),
      },
    ],
    {
      ...optionalNumber('bulletLengthInches', 'Projectile length (in)', 'Projectile length', POSITIVE),
      // Both judgements are made each time, because they are arguments, and `formerFirst` decides
      // between them. With `??` the twist would only be asked about where the former length raised
      // nothing.
      doubtAmong: (...length) =>
        formerFirst(besideFormerLoad(formerLengthDoubt)(...length), besideTwist(...length)),
    },
    'Ballistic inputs',
    [
      {
        ...measure('publishedBcG7', 'Published G7 BC', 'Published G7 BC', G7_BC),
        ...ofLoadOrFormer(publishedG7Doubt, formerReferenceDoubt),
      },
      {
        ...asG7(measure('bcG7', 'Your G7 BC', 'Confirmed G7 BC', G7_BC)),
        ...ofLoadOrFormer(g7Doubt, formerG7Doubt),
        hint: G7_HINT,
      },
    ],
    {
      ...measure('muzzleVelocityFps', 'Muzzle velocity (fps)', 'Muzzle velocity', { min: 300, max: 5000 }),
      doubt: undefined,
      // The plain `doubt` is cleared, so everything about the velocity passes through here. Only
      // `doubtAmong` is taken from `ofLoadOrFormer`; what was measured is asked about after it,
      // with a missing velocity counting as 0.
      doubtAmong: (velocity, load, document) =>
        ofLoadOrFormer(velocityDoubt, formerVelocityDoubt).doubtAmong(velocity, load, document) ??
        besideMeasuredDoubt(numberOr(velocity, 0), load as unknown as LoadProfile, document),
      hint: VELOCITY_HINT,
    },
    {
      ...optionalNumber(
        'muzzleVelocityTemperatureC',
        'Velocity temperature (°C)',
        'Velocity temperature',
        {},
      ),
      // The stored one may be that of a former velocity, or stand with the session.
      load: (load, document) => textOf(document && measuredAtC(load as unknown as LoadProfile, document)),
    },
    'Load components',
    part('powder', 'Powder', undefined, {
      required: true,
      // A likely slip of one key is only asked about when the powder's own doubt, the former names
      // and the words beside the load have all raised nothing.
      doubtAmong: (powder, load, document) =>
        besideParts('powder', powderDoubt)(powder, load, document) ??
        oneKeyOffDoubt(textOf(powder), document),
    }),
    {
      ...CHARGE,
      doubt: undefined,
      doubtAmong: chargeAmong,
      saidBeside: saidOfLoad,
    },
    part('primer', 'Primer', undefined, {
      required: true,
      // The load's former primer comes last, after the questions that any part's name gets.
      doubtAmong: (primer, load, document) =>
        besideParts('primer', partDoubt)(primer, load, document) ??
        besideFormerPrimer(primer, load, document),
    }),
    part('brass', 'Brass', undefined, { required: true, doubtAmong: besideParts('brass', partDoubt) }),
    yesOrNo('verified', 'Load verified', 'Yes', 'Not yet', {
      // The answer itself isn't read here. The judge compares the load it is given with the one
      // stored under the same id, which may be undefined.
      doubtAmong: (_, load, document) =>
        verifiedDoubt(
          load as unknown as LoadProfile,
          findItem(document, { kind: 'load', id: textOf(load.id) }) as LoadProfile | undefined,
        ),
    }),
    NOTES,
  ],
  readFirst: LOAD_ORDER,
  checkFirst: LOAD_ORDER,
  // Written after the spread, so it replaces any other drag model: both coefficients in this form
  // are G7 values and no field asks for the model.
  complete: (read) => ({ ...read, dragModel: 'G7' }),
};
