import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { listed } from '../shared/words';
import { isMadeWith } from './made-with';
import { othersNamedAnew } from './namesakes';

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
  const others = othersNamedAnew(part, part.name, components);
  const records = [part, ...others];
  const ids = new Set(records.map(({ id }) => id));
  const checks = records.map(isMadeWith);
  const users = [...rifles, ...loads].filter(
    (user) =>
      isPersonalItemVisible(user) &&
      (user.componentAttachments.some(({ componentId }) => ids.has(componentId)) ||
        checks.some((isOfPart) => isOfPart(user))),
  );
  const names = listed(users.map(({ name }) => name));
  const said = [
    part.values.length > 0 &&
      users.length > 0 &&
      `Part of ${names}. Clicks count with the values in ${users.length > 1 ? 'their' : 'its'} own form: correct them there, too.`,
    others.length > 0 && `If you rename it, your other record of “${part.name}” gets that name, too.`,
  ];
  return said.filter(Boolean).join(' ') || undefined;
}
