/*
 * Reads the structured JSON that another program wrote for a run. The text is parsed, its format
 * and version are checked, and its scope is compared with the run; only then are rows matched to
 * test points. Matched rows become proposals, the others go to quarantine with their raw JSON.
 * Unreadable or unknown JSON comes back as an intake set aside whole, whereas a scope of another
 * run throws.
 */
import { isRecord, listOf, textOf } from '../../shared/stored-values';
import type { ControlledIntake } from '../model/records/intake-types';
import { scopeOfRun } from '../model/records/run-scope';
import type { ProposedRow } from './controlled-intake';
import { numericCell, pointMatchers } from './point-matching';
import { proposalOf, type RangeFile, wholeAside } from './proposal';
import { MOST_ROWS, putAside } from './put-aside';

// The companion document that other programs write for a run: every row names its test point.

const PARSER = 'quenlark_companion_json';
const COMPANION = { id: PARSER, detectedFormat: 'TallowVane structured companion JSON' };

/**
 * The members that a document may state about its origin, in the order in which a mismatch is
 * looked for.
 */
const SCOPE = ['accountId', 'rifleProjectileProfileId', 'planId', 'revisionId', 'runId'] as const;

/** Fails when the document was made for another run. */
export function structuredCompanionIntake(file: RangeFile, text: string): ControlledIntake {
  const document = parsed(text);
  // JSON.parse cannot return undefined, so this value marks a syntax error without doubt. The
  // valid document "null" goes on and fails the format check instead.
  if (document === undefined) {
    return unrecognized(
      file,
      text,
      'JSON could not be parsed.',
      'JSON syntax is invalid; no values were inferred.',
    );
  }
  // The comparison is strict: a version written as the text "1" is not accepted.
  const isCompanion =
    isRecord(document) &&
    document.format === 'quenlark-load-development-intake' &&
    document.version === 1 &&
    Array.isArray(document.rows);
  if (!isCompanion) {
    return unrecognized(
      file,
      text,
      'Expected the compatible TallowVane structured companion schema.',
      'JSON is not a compatible TallowVane load-development companion document; no values were inferred.',
    );
  }
  assertScope(file, document.scope);
  const { run, randomSource } = file;
  const { matchRunPoint } = pointMatchers(run);
  const proposedRows: ProposedRow[] = [];
  const aside = putAside(PARSER, randomSource);
  const rows = listOf(document.rows);
  for (const [i, row] of rows.slice(0, MOST_ROWS).entries()) {
    // The first of the three members that is present decides. A row with an id that matches
    // nothing is not tried again by its label.
    const testPointId = isRecord(row)
      ? matchRunPoint(row.testPointId ?? row.testPointLabel ?? row.testPointValue)
      : null;
    if (isRecord(row) && testPointId) proposedRows.push(proposedRow(row, testPointId));
    else {
      aside.add(
        i + 1,
        JSON.stringify(row),
        'Structured row does not identify exactly one frozen test point.',
      );
    }
  }
  // Rows past the limit are not matched. They share one entry that quotes the first of them and
  // gives their number: with three rows too many, the count is 3.
  if (rows.length > MOST_ROWS) {
    aside.addFurther(MOST_ROWS + 1, JSON.stringify(rows[MOST_ROWS]), rows.length - MOST_ROWS);
  }
  // Without this entry an empty document would yield neither rows nor quarantine, and so no sign
  // that anything was missing.
  if (rows.length === 0) {
    aside.add(null, 'rows: []', 'Structured companion contains no result rows.');
  }
  const quarantine = aside.items();
  const warnings = quarantine.length > 0 ? ['Some rows require manual mapping or correction.'] : [];
  return proposalOf(file, 'controlled_form', COMPANION, { proposedRows, quarantine, warnings });
}

const unrecognized = (file: RangeFile, raw: string, warning: string, reason: string): ControlledIntake =>
  wholeAside(
    file,
    'controlled_form',
    { id: PARSER, detectedFormat: 'Unrecognized JSON' },
    { raw, reason, warning },
  );

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * The scope is optional, and so is each of its members: what is absent is not checked. A member
 * that is present must equal the run's, and an explicit null counts as present.
 */
function assertScope({ run }: RangeFile, scope: unknown): void {
  if (!isRecord(scope)) return;
  const own = scopeOfRun(run);
  const strange = SCOPE.find((member) => member in scope && scope[member] !== own[member]);
  if (strange) throw new Error(`Structured intake ${strange} crosses the frozen run scope.`);
}

const numberText = (value: unknown): string | null => textOf(value) || null;

/**
 * Velocities may come as a list or as one text. List elements that numericCell cannot read are
 * dropped, while a text is passed on as it stands for the later parser. Confidence is 1 because
 * the row itself names its point.
 */
const proposedRow = (row: Record<string, unknown>, testPointId: string): ProposedRow => ({
  testPointId,
  groupSizeMm: numberText(row.groupSizeMm),
  groupSizeMoa: numberText(row.groupSizeMoa),
  velocitiesFps: Array.isArray(row.velocitiesFps)
    ? row.velocitiesFps.flatMap((velocity) => numericCell(textOf(velocity)) ?? []).join(' ')
    : textOf(row.velocitiesFps),
  notes: typeof row.notes === 'string' ? row.notes : null,
  confidence: 1,
});
