import { createDefaultSettings } from '../../document/settings';
import type { CellValue, WorkbookSheet } from '../../paper/workbook/sheet';
import { type AllUnits, chosenUnit } from '../../shared/units';

// A report tells velocities in fps, as they are kept. Whoever has chosen another unit finds that beside them.

export const STORED_UNITS: AllUnits = createDefaultSettings();

/** For the small line beneath a printed velocity; nothing where the stored unit is the chosen one. */
export function velocityNote(fps: number | null | undefined, units: AllUnits): string | undefined {
  const unit = chosenUnit('fps', units);
  return unit && Number.isFinite(fps) ? `${unit.show(fps!)}\u00a0${unit.name}` : undefined;
}

const FPS = '(fps)';
const isInFps = (name: CellValue): name is string => typeof name === 'string' && name.includes(FPS);

/** The same of a sheet: in further columns behind its own, or in a further line beneath each of its facts. */
export function withChosenVelocities(sheet: WorkbookSheet, units: AllUnits): WorkbookSheet {
  const unit = chosenUnit('fps', units);
  if (!unit || sheet.chart) return sheet;
  const shown = (cell: CellValue): CellValue => {
    if (isInFps(cell)) return cell.replace(FPS, `(${unit.name})`);
    return typeof cell === 'number' ? unit.show(cell) : cell;
  };
  const { rows, widths = [] } = sheet;
  if (sheet.hasLabels) {
    return { ...sheet, rows: rows.flatMap((row) => (isInFps(row[0]) ? [row, row.map(shown)] : [row])) };
  }
  if (sheet.titleRows) return sheet;
  const places = (rows[0] ?? []).flatMap((name, at) => (isInFps(name) ? at : []));
  return {
    ...sheet,
    rows: rows.map((row) => [...row, ...places.map((at) => shown(row[at]))]),
    widths: [...widths, ...places.map((at) => widths[at]!)],
  };
}
