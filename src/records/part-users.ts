import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { listed } from '../shared/words';
import { isMadeWith } from './made-with';

/**
 * What a change of a part reaches. Whoever corrects a scope's click or a bullet's weight in it would otherwise believe that clicks
 * follow: a rifle and a load count with values of their own.
 */
export function keptByUsers(
  { rifles, loads, components }: Pick<LocalData, 'rifles' | 'loads' | 'components'>,
  partId: string,
): string | undefined {
  const part = components.find(({ id }) => id === partId);
  if (!part) return undefined;
  const isOfPart = isMadeWith(part);
  const users = [...rifles, ...loads].filter(
    (user) =>
      isPersonalItemVisible(user) &&
      (user.componentAttachments.some(({ componentId }) => componentId === partId) || isOfPart(user)),
  );
  if (part.values.length === 0 || users.length === 0) return undefined;
  const names = listed(users.map(({ name }) => name));
  return `Part of ${names}. Clicks count with the values in ${users.length > 1 ? 'their' : 'its'} own form: correct them there, too.`;
}
