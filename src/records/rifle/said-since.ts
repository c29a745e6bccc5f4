import type { Question } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { dayText } from '../../shared/times';
import { withConfirmed } from '../called-right';
import { daysShot } from '../names/session-words';
import type { RifleProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';
import { keptForBarrel } from '../velocity/kept-velocity';
import { isOfThisBarrel } from './barrel';
import { withBarrelOnBy } from './mounted-since';

/** The owner's word on since when something is on. What they have said of velocities with this barrel stays said. */
export const withSaidSince =
  (rifleId: string, said: (rifle: RifleProfile) => RifleProfile): DocumentChange =>
  (document) => {
    const { rifles, loads, confirmedChanges } = document;
    const rifle = rifles.find(({ id }) => id === rifleId);
    if (!rifle) return document;
    const now = said(rifle);
    const kept = loads
      .filter(
        (load) => load.rifleId === rifleId && confirmedChanges.includes(keptForBarrel(load, rifle) ?? ''),
      )
      .flatMap((load) => keptForBarrel(load, now) ?? []);
    return withConfirmed(kept)({
      ...document,
      rifles: rifles.map((each) => (each === rifle ? now : each)),
    });
  };

/** That rounds were shot with the barrel of now, though it was entered later; null where nobody has to say so, or can. */
export function saidOfThisBarrel(
  rifle: RifleProfile,
  rounds: Partial<ChronographSession>,
): DocumentChange | null {
  const [day] = daysShot(rounds);
  if (!day || isOfThisBarrel(rifle, rounds) !== false) return null;
  const said = (now: RifleProfile) => withBarrelOnBy(now, day);
  return isOfThisBarrel(said(rifle), rounds) ? withSaidSince(rifle.id, said) : null;
}

/** Whoever says so of one load's rounds says it of all that was shot with the rifle since. */
export function barrelSinceQuestion(document: LocalData, said: DocumentChange): Question {
  const { rifles } = said(document);
  const at = rifles.findIndex((each, i) => each !== document.rifles[i]);
  const [was = '', since = ''] = [document.rifles[at], rifles[at]].flatMap(
    (rifle) => rifle?.formerBarrels?.at(-1)?.until ?? [],
  );
  return {
    title: 'Was the barrel of now on by then?',
    message: `By its record, ${rifles[at]?.name} got it on ${dayText(was, true)}. If it was on by ${dayText(since, true)}, all that was shot with the rifle since then counts for it, with every load.`,
    confirm: 'YES, IT WAS ON',
  };
}
