import { element } from '../markup';
import { xmlPart } from './xml';

export const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
export const SPREADSHEET = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
export const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
export const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument.';

/** One file of the package that a workbook is. */
export interface Part {
  name: string;
  /** In pieces where it is long. */
  xml: string | Generator<string>;
  /** About how many pieces there are; one unless it says otherwise. */
  pieceCount?: number;
  /** Of its content; relationships need none. */
  type?: string;
}

interface Relationship {
  type: string;
  target: string;
}

/** What a part refers to, as "rId1" and on. */
export const relationshipsPart = (name: string, relationships: readonly Relationship[]): Part => ({
  name,
  xml: xmlPart(
    element(
      'Relationships',
      { xmlns: `${PACKAGE}/relationships` },
      ...relationships.map(({ type, target }, i) =>
        element('Relationship', { Id: `rId${i + 1}`, Type: type, Target: target }),
      ),
    ),
  ),
});
