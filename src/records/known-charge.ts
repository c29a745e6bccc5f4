import { numberOrNull, textOf } from '../shared/stored-values';
import { bareName } from '../shared/words';
import type { Doubt } from '../ui/form/fields';
import { normalizeChambering } from './chambering';
import { mayBeSamePowder } from './powder-names';
import type { LoadProfile } from './record-types';

/** What a charge is held to that is loaded for one of the cabinet's loads, in grains. */
export interface KnownCharge {
  /** Of the load itself; 0 while it has none. */
  ofLoad: number;
  /** Published for its powder behind its bullet, as far as a development plan for this cartridge says so. */
  most: number | null;
  /** The powder that it is published for. */
  powder?: string;
}

export const NOTHING_KNOWN: KnownCharge = { ofLoad: 0, most: null };

/** What a charge belongs to. */
export type Recipe = Pick<LoadProfile, 'rifleId' | 'cartridge' | 'bullet' | 'powder' | 'powderChargeGrains'>;

/** Whoever types a load by hand is warned by what the same powder was developed with. Of several maxima, the lowest holds. */
export function knownCharge(load: Recipe | undefined, loads: readonly LoadProfile[]): KnownCharge {
  if (!load) return NOTHING_KNOWN;
  const chambering = normalizeChambering(load.cartridge);
  const published = loads.flatMap(({ rifleId, cartridge, bullet, acceptedLoadProvenance: origin }) => {
    const most = numberOrNull(origin?.publishedMaxGrains);
    const powder = textOf(origin?.recipe?.powder?.label);
    // A profile that is imported brings its rifle along once more.
    const isForIt =
      rifleId === load.rifleId || (chambering !== '' && normalizeChambering(cartridge) === chambering);
    const isIt =
      isForIt &&
      bareName(textOf(bullet)) === bareName(textOf(load.bullet)) &&
      mayBeSamePowder(powder, load.powder);
    return most && isIt ? { most, powder } : [];
  });
  const [lowest = { most: null }] = published.sort((a, b) => a.most - b.most);
  return { ofLoad: numberOrNull(load.powderChargeGrains) ?? 0, ...lowest };
}

/** A load that was weighed in grams has more digits than anybody can weigh. */
const WEIGHED = 0.005;

/** What stands at a charge that is above its published maximum by now, whoever said that it is right; empty below it. */
export const maximumNotice = (
  grains: number,
  { most, powder }: Pick<KnownCharge, 'most' | 'powder'>,
): string =>
  most !== null && grains > most + WEIGHED
    ? `${Number(grains.toFixed(2))} gr exceeds the published maximum of ${Number(most.toFixed(2))} gr that a development plan gives for ${powder || 'this powder'} behind this bullet. Do not load or fire it before you have checked both.`
    : '';

/** A scale is off by a tenth; whoever means to load so much more says it once more. */
const MORE_POWDER = 1.02;

/** Why a charge looks like a slip beside its load, such as 47.1 for 41.7. */
export function moreThanKnown(grains: number, known: KnownCharge): Doubt | undefined {
  const message = maximumNotice(grains, known);
  if (message) return { message };
  const { ofLoad } = known;
  if (!ofLoad || grains <= ofLoad * MORE_POWDER) return undefined;
  const more = Number((grains - ofLoad).toFixed(2));
  return {
    message: `${grains} gr is ${more} gr more powder than the ${Number(ofLoad.toFixed(2))} gr of this load. Is it right?`,
  };
}
