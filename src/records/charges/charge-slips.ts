import { roundTo } from '../../shared/numbers';
import { gramsInGrains, weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { askingInstead, asksForUnit } from '../../ui/form/typed-unit';
import { isCalledRight } from '../called-right';
import { factOf } from '../plausible/left-over';
import { GRAINS, type Meant, TENTH } from '../plausible/plausible';
import {
  chargeDoubt,
  isNoCharge,
  overfullDoubt,
  roomIn,
  tooLittleDoubt,
  valuesOfLoad,
} from '../plausible/plausible-load';
import { isAboveMaximum, type KnownCharge, surelyPublished } from './known-charge';
import { isSameCharge } from './numbers/charge-words';
import { decimal } from './numbers/weights-in-words';
import type { KnownBesideWords } from './words';

// Which charges were mistyped, or weighed in another unit, and what was meant in their place.

/** Whose word a maximum is says nothing of a slip. */
type Compared = Omit<KnownCharge, 'published'> & Pick<KnownBesideWords, 'published'>;

/** With less than this part of the most for the same powder, no bullet leaves its barrel. */
const LEAST_OF_MOST = 1 / 4;

/** What is published as the most; 0 where that looks like a slip itself: beside 432 for 43.2, every charge would look like one. */
function soundMost({ cartridge, ...known }: Partial<Compared>): number {
  const most = surelyPublished(known)?.mostGrains ?? 0;
  return chargeDoubt(most, valuesOfLoad({ cartridge })) ? 0 : most;
}

/** Whether no case for these rounds holds so much: none that holds a maximum holds twice as much. */
export const isOverfull = (grains: number, known: Partial<Compared>): boolean =>
  grains > Math.min(roomIn(known.cartridge), 2 * soundMost(known) || Number.POSITIVE_INFINITY);

/** Whether a number can be no charge of these rounds in grains: it was weighed in grams, or its point has slipped. */
export const isNoChargeOf = (grains: number, known: Partial<Compared>): boolean => {
  const { cartridge, velocityFps, bulletWeightGrains: weightGrains } = known;
  return (
    grains > 0 &&
    (isNoCharge(grains, { cartridge, velocityFps, weightGrains }) ||
      grains < LEAST_OF_MOST * soundMost(known))
  );
};

/** How near to the usual charge a number must come once its point has moved one place on. */
const NEAR_USUAL = 1.3;
const POINT_IN_PLACE = 'Is the point in its place?';

/** How a charge would be meant that nobody is offered, and what is asked then. Whoever meant it so has to find that answer all the same. */
function meantInstead(message: string, isNone: boolean): [meant: string, question: string] | undefined {
  const isAsked = ([question]: Meant) => message.endsWith(question);
  if (asksForUnit(message)) return ['In grams', isNone ? 'Grams?' : 'Is it right?'];
  if (isNone) return ['With its point one place on', POINT_IN_PLACE];
  if (isAsked(GRAINS)) return ['In grains', GRAINS[0]];
  return isAsked(TENTH) ? ['With a point', TENTH[0]] : undefined;
}

/** Of 4.53 beside 45 gr, the point has slipped: as many grams fit into no case. */
function withPoint<Told extends Doubt>(doubt: Told, grains: number, known: Partial<Compared>): Told {
  const usual = soundMost(known) || known.ofLoad || 0;
  const isNear = (meant: number) => meant <= usual * NEAR_USUAL && meant >= usual / NEAR_USUAL;
  const pointed = roundTo(grains * 10, 3);
  return isNear(pointed) && !isNear(gramsInGrains(grains))
    ? {
        ...doubt,
        message: askingInstead(doubt.message, POINT_IN_PLACE),
        instead: String(pointed),
      }
    : doubt;
}

/**
 * Nobody is offered more than is published, nor what no case holds. Whoever typed 2.98 and loads in grams reads what that is, and says so:
 * kept as 2.98 gr, it would be compared with no maximum. So little is a charge only for whoever writes that they mean grains.
 */
export function withSoundOffer<Told extends Doubt>(
  doubt: Told | undefined,
  grains: number,
  known: Partial<Compared>,
  grainsIn = decimal,
): Told | undefined {
  if (!doubt) return undefined;
  const isNone = isNoChargeOf(grains, known);
  const told = isNone ? { ...withPoint(doubt, grains, known), needsUnit: 'grains' } : doubt;
  const offered = told.instead ? grainsIn(told.instead) : 0;
  if (!told.instead || !offered) return told;
  if (isOverfull(offered, known)) {
    return { ...told, message: askingInstead(told.message, 'Is it right?'), instead: undefined };
  }
  const most = known.published?.mostGrains ?? Number.POSITIVE_INFINITY;
  if (!isAboveMaximum(offered, most)) return told;
  const instead = meantInstead(told.message, isNone);
  if (!instead) return { ...told, instead: undefined };
  const [meant, question] = instead;
  const above = `above the published maximum of ${weighed(most)}`;
  return {
    ...told,
    message: askingInstead(told.message, `${meant}, it would be ${weighed(offered)}, ${above}. ${question}`),
    instead: undefined,
    answer: { label: `IT IS ${weighed(offered).toUpperCase()}`, enters: told.instead },
  };
}

/** A scale is off by a tenth; whoever means to load so much more says it once more. */
const MORE_POWDER = 1.02;

/** Manuals begin about a tenth below their maximum, and ladders hardly go further down. */
const LESS_POWDER = 0.8;

/** Why a charge looks like a slip beside a greater one of the same powder, such as 14 for 41. */
export function farLessDoubt(grains: number, usual: number, told: string): Doubt | undefined {
  const swapped = Number(String(grains).replace(/^(\d)(\d)/, '$2$1'));
  const isSwapped = swapped > grains && swapped <= usual * MORE_POWDER && swapped >= usual * LESS_POWDER;
  if (grains <= 0 || grains >= usual * (isSwapped ? 0.9 : LESS_POWDER)) return undefined;
  const inGrams = gramsInGrains(grains);
  if (inGrams <= usual * MORE_POWDER && inGrams >= usual * LESS_POWDER) {
    return { message: `${weighed(grains)} is far less than ${told}. Grams?`, instead: String(inGrams) };
  }
  return {
    message: `${weighed(grains)} is far less than ${told}. So little can leave the bullet in the barrel, or burst it. Is it right?`,
    instead: isSwapped ? String(swapped) : undefined,
  };
}

/** Why a charge looks like a slip beside its load's own, or the most for its powder. */
export function besideOwnDoubt(grains: number, known: Compared): Doubt | undefined {
  const { ofLoad, ofOther: other } = known;
  if (other && isSameCharge(grains, other.grains)) {
    return {
      message: `${weighed(grains)} was the charge of ${other.name}. Is it right for this ${other.part}?`,
    };
  }
  const overfull = overfullDoubt(grains, valuesOfLoad({ ...known.of?.recipe }));
  if (overfull) return overfull;
  if (!ofLoad || grains <= ofLoad * MORE_POWDER) {
    const { bulletWeightGrains: weightGrains = 0, velocityFps = 0, cartridge } = known;
    const published = surelyPublished(known);
    const tooLittle = tooLittleDoubt(grains, { weightGrains, velocityFps, cartridge });
    if (tooLittle?.instead) return tooLittle;
    // As it stands at the load later: by the same words, its answer is known again.
    const farLess =
      (published &&
        farLessDoubt(
          grains,
          published.mostGrains,
          `the published maximum of ${weighed(published.mostGrains)}`,
        )) ??
      farLessDoubt(grains, ofLoad, `the ${weighed(ofLoad)} of this load`);
    return farLess ?? tooLittle;
  }
  return {
    message: `${weighed(grains)} is ${weighed(grains - ofLoad)} more powder than the ${weighed(ofLoad)} of this load. Is it right?`,
  };
}

/**
 * Why a load's charge looks like a slip, as its form would ask, until its owner has answered: files, other phones and older releases bring
 * what no form has asked about.
 */
export function openSlip(grains: number, known: Compared): Doubt | undefined {
  const { of, answers = [], loadId = '' } = known;
  const doubt = withSoundOffer(
    chargeDoubt(grains, valuesOfLoad({ ...of?.recipe })) ?? besideOwnDoubt(grains, { ...known, ofLoad: 0 }),
    grains,
    known,
  );
  return doubt && !isCalledRight(factOf(doubt), loadId, answers) ? doubt : undefined;
}
