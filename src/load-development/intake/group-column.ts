import { roundTo } from '../../shared/numbers';
import { MM_PER_INCH } from '../../shared/units';
import type { ProposedRow } from './controlled-intake';
import { numericCell } from './point-matching';
import { normalizedHeader } from './velocity-column';

/** By what to multiply a size for its field. */
const SIZES: Readonly<Record<string, readonly [field: 'groupSizeMm' | 'groupSizeMoa', factor: number]>> = {
  mm: ['groupSizeMm', 1],
  cm: ['groupSizeMm', 10],
  in: ['groupSizeMm', MM_PER_INCH],
  inch: ['groupSizeMm', MM_PER_INCH],
  inches: ['groupSizeMm', MM_PER_INCH],
  moa: ['groupSizeMoa', 1],
};

/** Without a unit, "Group" is a name. */
const unitIn = (cell: string): string =>
  /^(?:group(?: size)?|gruppe|groep) (\w+)$/.exec(normalizedHeader(cell))?.[1] ?? '';

export interface GroupColumn {
  at: number;
  /** What a test point gets of its cells: each of its shots may repeat the size, or only the last one tell it. */
  sizeOf(cells: readonly string[]): Pick<ProposedRow, 'groupSizeMm' | 'groupSizeMoa' | 'warnings'>;
}

/** The column with group sizes; null where the file has none. */
export function groupColumnOf(header: readonly string[]): GroupColumn | null {
  const at = header.findIndex((cell) => unitIn(cell) in SIZES);
  if (at < 0) return null;
  const [field, factor] = SIZES[unitIn(header[at]!)]!;
  return {
    at,
    sizeOf(cells) {
      const told = [...new Set(cells.filter(Boolean))];
      const size = numericCell(told[0] ?? '');
      if (told.length === 1 && size !== null && size > 0) {
        return { [field]: String(roundTo(size * factor, 2)) };
      }
      return told.length === 0
        ? {}
        : {
            warnings: [
              `“${header[at]}” says ${told.join(', ')} of these shots: enter their group size yourself.`,
            ],
          };
    },
  };
}
