import { itemsById } from '../../document/items/items';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';
import { type Stored, textOf } from '../../shared/stored-values';
import { weighedBullet } from '../parts/bullet-names';
import type { LoadProfile } from '../record-types';
import { toldRecipe } from '../rounds/charges-in-file';
import { type Driven, drivenOf, isForOtherBullet, UNSAID, withFormerRecipe } from '../rounds/former-recipes';
import type { ChronographSession } from '../velocity/chronograph-session';
import { linkedName } from './former-records';
import { nameAmong } from './name-among';

type Among = Pick<LocalData, 'loads' | 'settings'> & Partial<Pick<LocalData, 'rifles'>>;

/**
 * What a load is called beside a record of the past: what it was made of then tells it from its namesakes, because its charge of now would
 * pass for that of those rounds. Where nobody knows it (null), no charge is told.
 */
export function nameThen(load: LoadProfile, then: Driven | null, among: Among): string {
  const former = withFormerRecipe(load, then ?? UNSAID);
  const isAsNow = isSameContent(drivenOf(load), drivenOf(former));
  // The velocity is that of the rounds of now, too.
  const name = nameAmong('load', isAsNow ? load : { ...former, muzzleVelocityFps: 0 }, among);
  // Its name of now would pass for that of those rounds, and their clicks for its own.
  return then && isForOtherBullet(load, then) ? `${name}, then with ${weighedBullet(then)}` : name;
}

/** The same for a load that may have been deleted since. */
export function linkedLoadThen(
  document: LocalData,
  loadId: unknown,
  roundOf: (load: LoadProfile) => Driven | null,
): string {
  const load = itemsById(document.loads).get(textOf(loadId)) as LoadProfile | undefined;
  return load ? nameThen(load, roundOf(load), document) : linkedName(document, 'load', loadId);
}

/** The load of a chronograph session. */
export const loadOfSession = (document: LocalData, session: Stored | ChronographSession): string =>
  linkedLoadThen(document, session.loadId, (load) => toldRecipe(load, session as ChronographSession));
