import { textOf } from '../shared/stored-values';
import type { EquipmentRecord } from './record-types';

/** What a tool is called where one is chosen or named: what tells it from its namesakes stands behind. */
export function toolAmong(tools: readonly EquipmentRecord[], tool: EquipmentRecord): string {
  const { id, serialNumber, makeModel } = tool;
  const name = textOf(tool.name);
  const isShared = tools.some((other) => other.id !== id && textOf(other.name).trim() === name.trim());
  const own = serialNumber ? `S/N ${serialNumber}` : makeModel;
  return isShared && own ? `${name} (${own})` : name;
}
