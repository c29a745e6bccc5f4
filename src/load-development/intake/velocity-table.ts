import { besideVelocities, type Remark } from '../../chronograph/beside-velocities';
import type { VelocityUnit } from '../../chronograph/export-units';
import { cellWithUnit, isChargeHead } from '../../records/charges/numbers/charge-names';
import { isSameCharge } from '../../records/charges/numbers/charge-words';
import { weightsIn } from '../../records/charges/numbers/weights-in-words';
import { delimitedCells, filledLines } from '../../shared/delimited-text';
import { readTypedDate } from '../../ui/form/typed-date';
import type { QuarantineItem } from '../model/records/intake-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { developmentQuantityLabel, grainsOf } from '../model/values/quantity';
import type { ProposedRow } from './controlled-intake';
import { groupColumnOf } from './group-column';
import {
  mapPointColumn,
  type PointColumn,
  type PointMapping,
  pointColumnOf,
  unmappedText,
} from './point-column';
import { pointMatchers } from './point-matching';
import type { RangeFile } from './proposal';
import { MOST_ROWS, putAside } from './put-aside';
import { unnamedChargesIn } from './unnamed-charges';
import {
  isVelocityHeader,
  judgedUnit,
  namedUnit,
  normalizedHeader,
  proposedFps,
  unitWarning,
  velocityIn,
} from './velocity-column';

/** The lines of a delimited text, and the one that names its columns. */
export interface VelocityTable {
  lines: readonly string[];
  delimiter: string;
  header: readonly string[];
  /** The header's place among the lines. */
  headerAt: number;
}

const HEADER_WITHIN = 40;
const DELIMITERS = [',', ';', '\t'];

/** Null when none of the first lines speaks of a velocity. */
export function findVelocityTable(text: string): VelocityTable | null {
  const lines = filledLines(text);
  for (const [headerAt, line] of lines.slice(0, HEADER_WITHIN).entries()) {
    for (const delimiter of DELIMITERS) {
      const header = delimitedCells(line, delimiter);
      if (header.length > 1 && header.some(isVelocityHeader)) return { lines, delimiter, header, headerAt };
    }
  }
  return null;
}

/** One line below the header. */
interface TableRow {
  /** Among the lines that hold anything, from 1. */
  number: number;
  line: string;
  velocity: number | null;
  /** Null when neither the header nor the cell names one. */
  unit: VelocityUnit | null;
  point: string;
  notes: string;
  /** What the line says that the round was loaded with. */
  charge: string;
  /** The column whose numbers say so, where its name doesn't. */
  chargedUnder?: string;
  /** Its powder, where a column names that. */
  powder: string;
  /** That, and what else is written there. */
  remarks: readonly string[];
  /** Other numbers: of each shot, they may be one more thing that was measured. */
  numbers: readonly string[];
  isSummary: boolean;
  /** Its day; empty where it has no column for that. */
  date: string;
  /** What it says of its group's size. */
  group: string;
  /** The file says that the shot doesn't count. */
  isLeftOut: boolean;
}

const SHOT_NUMBER = /^(?:#|(?:shot|round|schuss|skoot|schot)(?: (?:#|no|nr|number|id))?)\.?$/i;
const SUMMARY =
  /^[^a-z0-9]*(?:average|avg|mean|median|std|standard dev|sd|es|extreme|spread|min|max|minimum|maximum|highest|lowest|high|low|total|projectile|bullet|session(?! #?\d)|date|power factor)\b/i;

/**
 * Chronographs end their lists with averages, spreads and the bullet's weight: numbers too, and no shots. A test point
 * may be called "Bullet A".
 */
function isSummaryLine(cells: readonly string[], shotCell: string, isName: (i: number) => boolean): boolean {
  // Whatever is written beside a shot that has its number: "High wind", "Maximum charge".
  if (shotCell) return !/\d/.test(shotCell) || SUMMARY.test(shotCell);
  return cells.some((cell, i) => SUMMARY.test(cell) && !isName(i));
}

function readRows(
  { results }: Pick<DevelopmentRun, 'results'>,
  { lines, delimiter, header, headerAt }: VelocityTable,
  pointAt: number,
  groupAt: number,
): TableRow[] {
  const { matchSeriesName } = pointMatchers({ results });
  const velocityAt = header.findIndex(isVelocityHeader);
  const shotAt = header.findIndex((cell) => SHOT_NUMBER.test(cell));
  const dateAt = header.findIndex((cell) => /^dat(?:e|um)$/.test(normalizedHeader(cell)));
  const beside = besideVelocities(header, pointAt);
  const headerUnit = namedUnit(header[velocityAt]!);
  const readAt = [velocityAt, shotAt, dateAt, pointAt, groupAt];
  const read = lines.slice(headerAt + 1, headerAt + 1 + MOST_ROWS);
  const rows = read.map((line) => delimitedCells(line, delimiter));
  const unnamed = unnamedChargesIn(
    { results },
    header,
    rows.filter((cells) => velocityIn(cells[velocityAt] ?? '') !== null),
    (at) => readAt.includes(at) || beside.isRead(at),
  );
  return rows.map((cells, i) => {
    const velocityCell = cells[velocityAt] ?? '';
    const charge = beside.powderOf(cells);
    const others = beside.remarksOf(cells, readAt);
    const isNumber = (each: Remark) => each.isNumber && each.at !== unnamed?.at;
    const isName = (at: number) =>
      at === beside.notesAt || (at === pointAt && matchSeriesName(cells[at]!) !== null);
    return {
      number: headerAt + i + 2,
      line: read[i]!,
      velocity: velocityIn(velocityCell),
      unit: headerUnit ?? namedUnit(velocityCell) ?? beside.unitOf(cells),
      point: cells[pointAt] ?? '',
      notes: cells[beside.notesAt] ?? '',
      ...(charge || !unnamed
        ? { charge }
        : { charge: unnamed.chargeIn(cells), chargedUnder: header[unnamed.at] }),
      powder: beside.powderNamed(cells),
      remarks: [charge, ...others.flatMap((each) => (isNumber(each) ? [] : each.told))].filter(Boolean),
      numbers: others.filter(isNumber).map(({ told }) => told),
      isSummary: isSummaryLine(cells, cells[shotAt] ?? '', isName),
      date: (readTypedDate(cells[dateAt] ?? '') ?? cells[dateAt] ?? '').slice(0, 10),
      group: cells[groupAt] ?? '',
      isLeftOut: beside.isLeftOut(cells),
    };
  });
}

/** Far beyond what anybody fires at one test point. */
const MOST_VELOCITIES = 1000;

interface PointShots {
  velocities: number[];
  notes: string[];
  /** What the file says alike of all of them. */
  numbers: readonly string[];
  confidence: number;
  warnings: Set<string>;
  /** What the file calls them. */
  names: Set<string>;
  /** What it says of their group's size. */
  groups: string[];
}

/** Every velocity of a table with the test point that it seems to belong to. */
export function readVelocityTable(
  {
    run,
    firingOrder,
    powderInstead,
    randomSource,
  }: Pick<RangeFile, 'run' | 'firingOrder' | 'powderInstead' | 'randomSource'>,
  table: VelocityTable,
  parserId: string,
): { proposedRows: ProposedRow[]; quarantine: readonly QuarantineItem[]; isOfOneDay: boolean } {
  const pointColumn = pointColumnOf(table.header, run);
  const pointAt = pointColumn.at;
  const groups = groupColumnOf(table.header);
  const rows = readRows(run, table, pointAt, groups?.at ?? -1);
  const shots = rows.filter(({ isSummary }) => !isSummary);
  const unnamed = shots.flatMap(({ velocity, unit }) => (unit || velocity === null ? [] : velocity));
  const judged = judgedUnit(unnamed);
  const pointOf = mapPointColumn(
    run,
    shots.map(({ point }) => point),
    pointColumn,
    firingOrder,
  );
  const points = new Map<string, PointShots>();
  const aside = putAside(parserId, randomSource);

  for (const row of rows) {
    const read = readShot(row, judged, pointOf, (cell) => unmappedText(run, pointColumn, cell));
    if (typeof read === 'string') {
      const isOfRun = row.isSummary || pointOf(row.point) !== null;
      aside.add(row.number, row.line, read, isOfRun ? undefined : chargeIn(row, pointColumn));
      continue;
    }
    const { fps, mapping, doubt } = read;
    const planned = row.powder && powderInstead?.(row.powder, mapping.testPointId);
    const otherPowder = planned
      ? `In the file, these rounds have ${row.powder}, and this test point has ${planned}.`
      : null;
    const otherCharge = chargeDoubt(run, mapping, row);
    const point = points.get(mapping.testPointId) ?? {
      velocities: [],
      notes: [],
      numbers: row.numbers,
      confidence: 1,
      warnings: new Set<string>(),
      names: new Set<string>(),
      groups: [],
    };
    if (point.velocities.length === MOST_VELOCITIES) {
      aside.add(
        row.number,
        row.line,
        `A test point takes ${MOST_VELOCITIES} velocities of one file at most.`,
      );
      continue;
    }
    points.set(mapping.testPointId, point);
    point.velocities.push(fps);
    point.groups.push(row.group);
    if (row.notes) point.notes.push(row.notes);
    // Each shot may repeat them.
    for (const told of row.remarks) if (!point.notes.includes(told)) point.notes.push(told);
    point.numbers = point.numbers.filter((told) => row.numbers.includes(told));
    if (row.point) point.names.add(row.point);
    point.confidence = Math.min(
      point.confidence,
      mapping.confidence,
      doubt || otherCharge || otherPowder ? DOUBTED : 1,
    );
    for (const warning of [mapping.warning, doubt, otherCharge, otherPowder])
      if (warning) point.warnings.add(warning);
  }
  const readTo = table.headerAt + 1 + rows.length;
  const unread = table.lines.length - readTo;
  if (unread > 0) aside.addFurther(readTo + 1, table.lines[readTo]!, unread);
  return {
    proposedRows: [...points].map(([testPointId, point]) => {
      const { velocities, notes, numbers, confidence, names } = point;
      const { warnings: ofGroup = [], ...size } = groups?.sizeOf(point.groups) ?? {};
      const warnings = [...point.warnings, ...ofGroup];
      const named = `In the file, these shots are “${table.header[pointAt]} ${[...names].join(', ')}”.`;
      return {
        testPointId,
        velocitiesFps: velocities.join(' '),
        ...size,
        notes: [...notes, ...numbers].join(' · '),
        confidence,
        // Whoever has to verify where they belong must know what to look for.
        warnings: [...(warnings.length > 0 && names.size > 0 ? [named] : []), ...warnings],
      };
    }),
    quarantine: aside.items(),
    isOfOneDay: new Set(shots.flatMap(({ date }) => date || [])).size < 2,
  };
}

/** What a row says that its rounds were loaded with, in grains. */
function chargeIn({ point, charge }: TableRow, { head }: PointColumn): number | undefined {
  const written = isChargeHead(head) ? cellWithUnit(head, point) : charge;
  // Of two readings, the last is the one that fits a case.
  return weightsIn(written).at(-1)?.grains;
}

const DOUBTED = 0.6;

/** A ladder's test point is its charge: rounds of another one were hardly fired there. */
function chargeDoubt(
  { results }: Pick<DevelopmentRun, 'results'>,
  { testPointId }: PointMapping,
  { charge: written, chargedUnder }: TableRow,
): string | null {
  const planned = results.find((result) => result.testPointId === testPointId)?.testPointQuantity;
  const [charge] = weightsIn(written);
  if (!charge || planned?.semantic !== 'powder_charge' || isSameCharge(charge.grains, grainsOf(planned)))
    return null;
  const told =
    chargedUnder === undefined
      ? `these rounds have ${written}`
      : `“${chargedUnder}” seems to say that these rounds have ${written}`;
  return `In the file, ${told}, and this test point has ${developmentQuantityLabel(planned)}.`;
}

/** What a row proposes, or why it is put aside. */
function readShot(
  { velocity, unit, point, isSummary, isLeftOut }: TableRow,
  judged: VelocityUnit,
  pointOf: (cell: string) => PointMapping | null,
  unmapped: (cell: string) => string,
): { fps: number; mapping: PointMapping; doubt: string | null } | string {
  if (isSummary) return 'This line sums up the shots or describes them; it is no shot.';
  if (isLeftOut) return 'The file says that this shot doesn’t count. Add its velocity by hand if it does.';
  if (velocity === null || velocity <= 0) return 'Velocity is missing or not a positive number.';
  const fps = proposedFps(velocity, unit ?? judged);
  if (fps === null) return 'This can’t be a muzzle velocity.';
  const mapping = pointOf(point);
  if (!mapping) return unmapped(point);
  return { fps, mapping, doubt: unit ? null : unitWarning(velocity, judged) };
}
