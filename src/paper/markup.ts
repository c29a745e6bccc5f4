import { roundTo } from '../shared/numbers';

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** A text as it may stand in a printed document, between tags or inside an attribute; empty for an absent one. */
export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character]!);

/** A length as drawings write it: at most three decimals, in the shortest form. */
export const decimal = (value: number): string => String(roundTo(value, 3));

type Attributes = Record<string, string | number | undefined>;

/** One element; its attributes are escaped and their numbers rounded, its content is markup already. */
export function element(name: string, attributes: Attributes, ...content: string[]): string {
  let opening = name;
  for (const [attribute, value] of Object.entries(attributes)) {
    if (value === undefined) continue;
    opening += ` ${attribute}="${typeof value === 'number' ? decimal(value) : escapeHtml(value)}"`;
  }
  return `<${opening}>${content.join('')}</${name}>`;
}
