import { personalItemLabel } from '../document/items/kinds';
import type { ComponentRecord, EquipmentRecord, RifleProfile } from './record-types';

// The name of a rifle, tool or part where one is chosen: what tells it from its namesakes stands behind.

export const toolAmong = (reloadingEquipment: readonly EquipmentRecord[], tool: EquipmentRecord): string =>
  personalItemLabel('equipment', { ...tool }, { reloadingEquipment });

export const partAmong = (components: readonly ComponentRecord[], part: ComponentRecord): string =>
  personalItemLabel('component', { ...part }, { components });

export const rifleAmong = (rifles: readonly RifleProfile[], rifle: RifleProfile): string =>
  personalItemLabel('rifle', { ...rifle }, { rifles });
