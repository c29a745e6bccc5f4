import type { LocalData } from '../../document/local-data';
import { powderKinship } from '../../records/charges/names/powder-names';
import { isPublishedFor } from '../../records/charges/published/counting-maxima';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { nameAmong } from '../../records/names/name-among';
import { isOneBullet } from '../../records/parts/bullet-names';
import { weighed } from '../../shared/units';

// Most people load up to what is published. Where nothing else tells of a maximum, the loads of the same powder may show that one of its
// digits is wrong: 25.1 for 24.1.

export type Cabinet = Pick<LocalData, 'publishedCharges'> & Partial<Pick<LocalData, 'loads' | 'rifles'>>;

/** Whether one wrong key before the point, or two that changed places, make so much of less. Whole numbers are often one apart. */
function isOneKeyAbove(grains: number, less: number): boolean {
  const [typed, meant] = [String(grains), String(less)];
  const point = typed.indexOf('.');
  if (grains <= less || point < 0 || typed.length !== meant.length) return false;
  const [at = 0, next, ...others] = [...typed].flatMap((digit, i) => (digit === meant[i] ? [] : [i]));
  if (next === undefined) return at < point;
  return others.length === 0 && typed[at] === meant[next] && typed[next] === meant[at];
}

type Rounds = Pick<PublishedCharge, 'rifleId' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'powder'>;

/** Says which load speaks against an entered maximum. */
export function oneKeyAboveLoads(
  { mostGrains, ...entered }: PublishedCharge,
  { loads = [], rifles, publishedCharges }: Cabinet,
): string | undefined {
  const isForCartridge = isPublishedFor(entered.rifleId, entered.cartridge);
  const isForSame = (rounds: Rounds) =>
    isForCartridge(rounds) &&
    isOneBullet(rounds, entered) &&
    powderKinship(rounds.powder, entered.powder) === 'same';
  const isSaidTwice = publishedInRifle(publishedCharges, entered.rifleId).some(
    (said) => said.planId !== entered.planId && said.mostGrains >= mostGrains && isForSame(said),
  );
  const [most] = loads.filter(isForSame).sort((a, b) => b.powderChargeGrains - a.powderChargeGrains);
  return most && !isSaidTwice && isOneKeyAbove(mostGrains, most.powderChargeGrains)
    ? `Your load “${nameAmong('load', most, { loads: [...loads], rifles })}” has ${weighed(most.powderChargeGrains)}, and ${weighed(mostGrains)} is easily typed for that.`
    : undefined;
}
