import { textOf } from '../shared/stored-values';
import type { ComponentRecord, EquipmentRecord } from './record-types';

type Named = { id: string; name: unknown };

/** The name of a record where one is chosen or named: what tells it from its namesakes stands behind. */
function nameBeside<Item extends Named>(items: readonly Item[], { id, name }: Item, own: string): string {
  const said = textOf(name);
  const isShared = items.some((other) => other.id !== id && textOf(other.name).trim() === said.trim());
  return isShared && own ? `${said} (${own})` : said;
}

export const toolAmong = (tools: readonly EquipmentRecord[], tool: EquipmentRecord): string =>
  nameBeside(tools, tool, tool.serialNumber ? `S/N ${tool.serialNumber}` : textOf(tool.makeModel));

export const partAmong = (parts: readonly ComponentRecord[], part: ComponentRecord): string =>
  nameBeside(parts, part, [part.manufacturer, part.model, part.partNumber].filter(Boolean).join(' '));
