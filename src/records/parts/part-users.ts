import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { listed } from '../../shared/words';
import { nameAmong } from '../names/name-among';
import type { LoadProfile, RifleProfile } from '../record-types';
import { isMadeWith } from './made-with';

/**
 * What a change of a part reaches. Whoever corrects a scope's click or a bullet's weight in it would otherwise believe that clicks
 * follow: a rifle and a load count with values of their own.
 */
export function keptByUsers(
  document: Pick<LocalData, 'rifles' | 'loads' | 'components' | 'formerRecords' | 'settings'>,
  partId: string,
): string | undefined {
  const { rifles, loads, components } = document;
  const part = components.find(({ id }) => id === partId);
  if (!part) return undefined;
  const isOfPart = isMadeWith(part, document);
  const isUser = (made: RifleProfile | LoadProfile) =>
    isPersonalItemVisible(made) &&
    (made.componentAttachments.some(({ componentId }) => componentId === partId) || isOfPart(made));
  const users = [
    ...rifles.filter(isUser).map((rifle) => nameAmong('rifle', rifle, document)),
    ...loads.filter(isUser).map((load) => nameAmong('load', load, document)),
  ];
  if (part.values.length === 0 || users.length === 0) return undefined;
  return `Part of ${listed(users)}. Clicks count with the values in ${users.length > 1 ? 'their' : 'its'} own form: correct them there, too.`;
}
