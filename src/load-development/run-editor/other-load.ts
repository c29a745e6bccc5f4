import type { Question } from '../../core/asking';
import { powderKinship } from '../../records/charges/names/powder-names';
import { isSameCharge } from '../../records/charges/numbers/charge-words';
import { type Bullet, isOtherBullet, isOtherWeight, weighedBullet } from '../../records/parts/bullet-names';
import type { LoadProfile } from '../../records/record-types';
import { type Driven, recipeWhenFired, UNSAID } from '../../records/rounds/former-recipes';
import { appliedMeans } from '../../records/velocity/applied-values';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { listed } from '../../shared/words';
import type { RoundCharge } from '../model/plans/round-charge';
import { bulletName } from '../model/plans/workspace';
import type { DevelopmentProjectile } from '../model/records/plan-types';
import { grainsOf } from '../model/values/quantity';

// A chronograph’s session is saved with the load that was in use. Often that is what is being developed, and sometimes another ammunition.

/** What a run's rounds are made of. */
export interface LoadedRounds {
  projectile: Pick<DevelopmentProjectile, 'manufacturer' | 'model' | 'weightGrains'>;
  rounds: readonly Pick<RoundCharge, 'powder' | 'charge'>[];
}

const powdersOf = ({ rounds }: LoadedRounds): string[] => [
  ...new Set(rounds.map(({ powder }) => powder.trim())),
];

const isWithOtherPowder = ({ powder: fired }: Driven, loaded: LoadedRounds): boolean => {
  const powders = powdersOf(loaded);
  return (
    fired.trim() !== '' &&
    powders.length > 0 &&
    powders.every((powder) => powder !== '' && powderKinship(powder, fired) === 'other')
  );
};

const isWithOtherCharge = ({ powderChargeGrains: fired }: Driven, { rounds }: LoadedRounds): boolean =>
  fired > 0 &&
  rounds.length > 0 &&
  rounds.every(({ charge }) => charge && !isSameCharge(grainsOf(charge), fired));

/**
 * Whether the rounds of a session are another load's than this run's. Those of a ladder are saved with a load of any charge; once their mean
 * is its velocity, its owner has said that they are its own. `isOfProjectile` where the load is known to have the run's bullet, whatever it calls that.
 */
export function isOfOtherLoad(
  session: ChronographSession,
  load: LoadProfile,
  loaded: LoadedRounds,
  isOfProjectile: boolean,
): boolean {
  const fired = recipeWhenFired(load, session) ?? UNSAID;
  const { projectile } = loaded;
  const own: Bullet[] = [
    { bullet: bulletName(projectile), bulletWeightGrains: projectile.weightGrains },
    ...(isOfProjectile ? [load] : []),
  ];
  return (
    own.every((bullet) => isOtherWeight(fired, bullet) || isOtherBullet(fired, bullet)) ||
    isWithOtherPowder(fired, loaded) ||
    (appliedMeans(session).length > 0 && (!isOfProjectile || isWithOtherCharge(fired, loaded)))
  );
}

/** What a session was measured with, and what a run has in its place. */
export interface OtherLoad {
  session: ChronographSession;
  load: LoadProfile;
  loaded: LoadedRounds;
}

/** Before the rounds of another load count in a run. */
export function otherLoadQuestion({ session, load, loaded }: OtherLoad, name: string): Question {
  const { bullet, bulletWeightGrains, powder } = recipeWhenFired(load, session) ?? UNSAID;
  const fired = [weighedBullet({ bullet, bulletWeightGrains }), powder].filter((part) => part.trim());
  const own = [bulletName(loaded.projectile), ...powdersOf(loaded)].filter(Boolean);
  return {
    title: 'Were they fired in this run?',
    message: `These rounds were measured with ${name}${fired.length > 0 ? ` (${fired.join(', ')})` : ''}. This run is loaded with ${listed(own)}.`,
    confirm: 'YES, ADD THEM',
    cancel: 'NO',
    isDestructive: true,
    isCancelFirst: true,
  };
}
