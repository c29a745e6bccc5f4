import type { LocalData } from '../../document/local-data';
import type { Doubt } from '../../ui/form/fields';
import { phrasesIn } from '../charges/names/powders-in-words';
import type { LoadProfile, RifleProfile } from '../record-types';
import { isKnownCartridge } from './cartridge-names';
import { mayBeOneCalled } from './case-capacities';
import { assessChamberingCompatibility, type ChamberingCompatibility } from './chambering';
import { isSameCartridge, otherNamesOf, saidToBeOne } from './same-cartridge';

/**
 * Whether the load may be fired in the rifle: it must be this rifle's own and of the same chambering, by its name or by what the
 * rifle's owner has said of the two names.
 */
export function assessLoadRifleCompatibility(
  rifle: Pick<RifleProfile, 'id' | 'caliber' | 'cartridgeAnswers'>,
  load: Pick<LoadProfile, 'rifleId' | 'cartridge'>,
): ChamberingCompatibility {
  const named = assessChamberingCompatibility(rifle.caliber, load.cartridge);
  const isSaid = named.status === 'incompatible' && saidToBeOne(rifle, load.cartridge, rifle.caliber);
  const byName: ChamberingCompatibility = isSaid
    ? { ...named, status: 'compatible', compatible: true, warnings: [] }
    : named;
  if (!load.rifleId || load.rifleId === rifle.id) return byName;
  return {
    ...byName,
    status: 'incompatible',
    compatible: false,
    warnings: ['This load belongs to a different rifle profile.', ...byName.warnings],
  };
}

/** For which rifle and cartridge rounds are. */
export type Made = Pick<LoadProfile, 'rifleId' | 'cartridge'>;

/**
 * Whether rounds may be fired with the rifle in use, whichever they were made for: boxes lie beside each other, and what fits is fired one day. Names
 * that may mean one cartridge do, until the rifle's owner has said that they are two.
 */
export function mayBeFiredIn(
  inUse: Made,
  rifles: readonly Pick<RifleProfile, 'id' | 'cartridgeAnswers'>[],
): (rounds: Made) => boolean {
  const { alsoCalled = [], otherCartridges = [] } = otherNamesOf(inUse, rifles);
  const isAmong = (names: readonly string[], cartridge: string) =>
    names.some((name) => isSameCartridge(name, cartridge));
  return ({ rifleId, cartridge }) =>
    rifleId === inUse.rifleId ||
    isAmong(alsoCalled, cartridge) ||
    (mayBeOneCalled([inUse.cartridge, ...alsoCalled], cartridge) && !isAmong(otherCartridges, cartridge));
}

/** Says that the load's rifle has another cartridge; empty where it doesn't, or nobody can tell. */
export function misfitText(load: Made, { rifles }: Pick<LocalData, 'rifles'>): string {
  const rifle = rifles.find(({ id }) => id === load.rifleId);
  return rifle && assessLoadRifleCompatibility(rifle, load).status === 'incompatible'
    ? `${rifle.name} has ${rifle.caliber}, and can’t use a load for ${load.cartridge}.`
    : '';
}

/** A cartridge that the load's rifle doesn't have may be a slip, and takes the load out of use. */
export function cartridgeDoubt(load: Made, document: Pick<LocalData, 'rifles'>): Doubt | undefined {
  const misfit = misfitText(load, document);
  const { caliber = '' } = document.rifles.find(({ id }) => id === load.rifleId) ?? {};
  return misfit ? { message: `${misfit} Did you mean ${caliber}?`, instead: caliber } : undefined;
}

/** "6.5 Creedmoor Ackley Improved" */
const LONGEST_CARTRIDGE = 4;

/** A load's name that tells of another cartridge: whoever borrows some of those believes that they fit. */
export function otherCartridgeDoubt(words: string, cartridge: string): Doubt | undefined {
  const named = phrasesIn(words.replace(/(?<=\d),(?=\d)/g, '.'), LONGEST_CARTRIDGE)
    .map(({ phrase }) => phrase)
    // “300” may be a distance, and “Match” a bullet.
    .filter((phrase) => /\d/.test(phrase) && /\p{L}{3}|\dx\d/u.test(phrase) && isKnownCartridge(phrase))
    .map((phrase) => ({ phrase, ...assessChamberingCompatibility(cartridge, phrase) }));
  const [other] = named.sort((one, next) => next.phrase.length - one.phrase.length);
  return other?.status === 'incompatible' && !named.some(({ compatible }) => compatible)
    ? {
        message: `“${other.phrase}” is written here, and this load is for ${cartridge}. Never fire another cartridge than the rifle is made for. Is this one for ${cartridge}?`,
        kept: `YES, IT IS ${cartridge.toUpperCase()}`,
      }
    : undefined;
}
