import type { LocalData } from '../../document/local-data';
import { asOtherBullet } from '../charges/names/bullet-question';
import { type Bullet, isOtherWeight } from '../parts/bullet-names';
import { isAmong, namesOf, othersCalled } from '../parts/part-names';
import { formerlyCalled, type RenamedPart, renamedPart } from '../parts/part-questions';
import { attachedPart } from './load-parts';

export interface RenamedInLoad extends RenamedPart {
  /** The part's. */
  id: string;
  /** What it is called in the load now. */
  name: string;
  /** As what the account keeps that this is another bullet: its charges are asked about by that, too. */
  keptAsOther: readonly string[];
}

/**
 * What to ask where a stored load names its bullet otherwise: if that only got another name, all that was entered beside it holds. One of
 * another weight, or that its owner has already, is another one. So is one that was typed over what another phone has replaced since:
 * `over` is the name that stood there.
 */
export function renamedBullet(
  document: LocalData,
  loadId: string,
  typed: Bullet,
  over: string,
): RenamedInLoad | undefined {
  const { components, loads } = document;
  const stored = loads.find(({ id }) => id === loadId);
  const part = stored && attachedPart(document, stored, 'projectile');
  const name = typed.bullet.trim();
  const isOther =
    !part ||
    // What was chosen from the catalogue has its true name, and its maker's values.
    part.catalogReference !== undefined ||
    ![stored.bullet, over].every((each) => isAmong(namesOf(part), each)) ||
    isOtherWeight(typed, stored) ||
    othersCalled(part, name, components).length > 0 ||
    formerlyCalled(components, 'projectile', name) !== undefined;
  const asked = isOther
    ? undefined
    : renamedPart(document, part.id, name, { otherwise: 'nothing else changes' });
  if (!asked || !part) return undefined;
  const { bulletWeightGrains } = typed;
  const { keeps } = asOtherBullet(typed, { bullet: part.name, bulletWeightGrains });
  return { ...asked, id: part.id, name, keptAsOther: bulletWeightGrains > 0 ? keeps : [] };
}
