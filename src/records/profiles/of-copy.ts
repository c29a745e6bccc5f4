import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { rememberedFor } from '../../shared/remembered';
import { isImported } from '../names/import-mark';

type Records = Pick<LocalData, 'rifles' | 'loads' | 'equipmentSettings'>;

/** The rifles and loads that each part is attached to, and that each tool has a setting for, by the id of the part or tool. */
const usersById = rememberedFor<Records, ReadonlyMap<string, readonly { name: string }[]>>(
  ['rifles', 'loads', 'equipmentSettings'],
  ({ rifles, loads, equipmentSettings }) => {
    const users = [...rifles, ...loads];
    const attached = users.flatMap(({ name, componentAttachments }) =>
      componentAttachments.map(({ componentId: id }) => ({ id, name })),
    );
    const set = equipmentSettings.flatMap(({ equipmentId: id, rifleId, loadId }) =>
      users.filter((user) => user.id === (loadId ?? rifleId)).map(({ name }) => ({ id, name })),
    );
    return grouped([...attached, ...set], ({ id }) => id);
  },
);

/** "for Rolf (imported)", of a part or tool that nothing of the owner's own uses: it came along, and may not be theirs at all. */
export function onlyOfCopy(id: unknown, document: Records): string {
  const users = usersById(document).get(String(id)) ?? [];
  return users[0] && users.every(isImported) ? `for ${users[0].name}` : '';
}
