import type { LocalData } from '../../document/local-data';
import { asOtherBullet } from '../charges/names/bullet-question';
import { anotherPowderQuestion } from '../charges/names/powder-question';
import { areSurelyTwo, isNicknameOf } from '../charges/published/looked-up';
import { isOtherWeight } from '../parts/bullet-names';
import { haveSameNumbers, isAmong, namesOf, othersCalled } from '../parts/part-names';
import { formerlyCalled, type RenamedPart, renamedPart } from '../parts/part-questions';
import type { LoadProfile } from '../record-types';
import { attachedPart } from './load-parts';

/** The parts by which rounds are told from others: what was shot and measured with them hangs on their names. */
const ROLES = { bullet: 'projectile', powder: 'powder', primer: 'primer' } as const;
export type NamedInLoad = keyof typeof ROLES;
export const NAMED_IN_LOAD = Object.keys(ROLES) as NamedInLoad[];

type Typed = Pick<LoadProfile, NamedInLoad | 'bulletWeightGrains' | 'powderChargeGrains'>;

export interface RenamedInLoad extends RenamedPart {
  /** The part's. */
  id: string;
  /** Where the load names it. */
  member: string;
  /** What it is called in the load now. */
  name: string;
  /** As what the account keeps that this is another one: its charges are asked about by that, too. */
  keptAsOther: readonly string[];
}

/** Whether one label may be called both: powders and primers are told apart by their numbers, as far as both names have any. */
const mayBeOneLabel = (before: string, now: string): boolean =>
  haveSameNumbers(before, now) || ![before, now].every((name) => /\d/.test(name));

/** Whether what is typed can't be just another name for the part: nobody is asked about that. */
const IS_OTHER: Readonly<Record<NamedInLoad, (typed: Typed, stored: Typed) => boolean>> = {
  bullet: isOtherWeight,
  powder: (typed, stored) =>
    typed.powderChargeGrains !== stored.powderChargeGrains ||
    areSurelyTwo('powder', typed.powder, stored.powder) ||
    !(isNicknameOf('powder', stored.powder) || mayBeOneLabel(stored.powder, typed.powder)),
  primer: (typed, stored) => !mayBeOneLabel(stored.primer, typed.primer),
};

function keptAsOther(member: NamedInLoad, typed: Typed, former: string): readonly string[] {
  const { bulletWeightGrains } = typed;
  if (member === 'powder') return [anotherPowderQuestion(typed.powder, [former])];
  return member === 'bullet' && bulletWeightGrains > 0
    ? asOtherBullet(typed, { bullet: former, bulletWeightGrains }).keeps
    : [];
}

/**
 * What to ask where a stored load names a part otherwise: if that only got another name, all that was entered, measured and shot with it
 * holds. One that its owner has already is another one. So is one that was typed over what another phone has replaced since: `over` is the
 * name that stood there.
 */
export function renamedInLoad(
  document: LocalData,
  loadId: string,
  member: NamedInLoad,
  typed: Typed,
  over: string,
): RenamedInLoad | undefined {
  const { components, loads } = document;
  const role = ROLES[member];
  const stored = loads.find(({ id }) => id === loadId);
  const part = stored && attachedPart(document, stored, role);
  const name = typed[member].trim();
  const isOther =
    !part ||
    // What was chosen from the catalogue has its true name, and its maker's values.
    part.catalogReference !== undefined ||
    ![stored[member], over].every((each) => isAmong(namesOf(part), each)) ||
    IS_OTHER[member](typed, stored) ||
    othersCalled(part, name, components).length > 0 ||
    formerlyCalled(components, role, name) !== undefined;
  const asked = isOther
    ? undefined
    : renamedPart(document, part.id, name, {
        otherwise: 'what you shot until now tells less of this load, or nothing',
      });
  return (
    asked &&
    part && { ...asked, id: part.id, member, name, keptAsOther: keptAsOther(member, typed, part.name) }
  );
}
