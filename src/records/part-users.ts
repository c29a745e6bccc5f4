import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { membersOf } from '../shared/stored-values';
import { listed } from '../shared/words';
import type { ComponentRecord } from './record-types';

/**
 * Whoever corrects a scope's click or a bullet's weight in its part would otherwise believe that clicks follow: a rifle and a
 * load count with values of their own.
 */
export function keptByUsers(
  { rifles, loads }: Pick<LocalData, 'rifles' | 'loads'>,
  part: object,
): string | undefined {
  const { id, values = [] } = membersOf(part) as Partial<ComponentRecord>;
  const users = [...rifles, ...loads].filter(
    (user) =>
      isPersonalItemVisible(user) && user.componentAttachments.some(({ componentId }) => componentId === id),
  );
  if (values.length === 0 || users.length === 0) return undefined;
  const names = listed(users.map(({ name }) => name));
  return `Part of ${names}. Clicks count with the values in ${users.length > 1 ? 'their' : 'its'} own form: correct them there, too.`;
}
