/*
 * Shows the raw trace rows of a complete import in slices, so that only one page of cells is
 * mounted at a time. The chosen page is local state and is fitted to the rows at hand on each
 * render.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useDocument } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import { EvidenceTable } from '../../../ui/EvidenceTable';
import type { LabradarReportModel } from '../../report/report-model';
import { traceColumns } from './panel-tables';
import { evidenceStyles as styles } from './styles';

/**
 * The button labels spell out 100, so they have to change together with this number.
 */
const PAGE_ROWS = 100;

/** Thousands of measured points, a page at a time. */
export function TraceTable({ model }: { model: LabradarReportModel }) {
  const rows = model.completeImport?.rawTraceRows ?? [];
  const settings = useDocument((document) => document.settings);
  const [chosen, setChosen] = useState(0);
  if (rows.length === 0) return <Text style={styles.muted}>No structured raw trace rows.</Text>;
  // Pages count from zero: 250 rows give ceil(2.5) - 1 = 2, and page 2 starts at index 200 and
  // shows rows 201–250.
  const last = Math.ceil(rows.length / PAGE_ROWS) - 1;
  // The rows can shrink under a chosen page when the model changes. With 5 chosen and 2 as the
  // last page, page 2 is shown, and PREVIOUS goes to 1 because the buttons step from the page
  // shown.
  const page = Math.min(chosen, last);
  const first = page * PAGE_ROWS;
  const shown = rows.slice(first, first + PAGE_ROWS);
  return (
    <>
      <Text style={styles.muted}>
        Rows {first + 1}–{first + shown.length} of {rows.length}. Nothing is truncated in PDF/XLSX.
      </Text>
      <EvidenceTable columns={traceColumns(settings)} rows={shown} />
      <View style={styles.pages}>
        <Button
          disabled={page === 0}
          label="PREVIOUS 100"
          onPress={() => setChosen(page - 1)}
          variant="ghost"
        />
        <Text style={styles.legend}>
          PAGE {page + 1} / {last + 1}
        </Text>
        <Button
          disabled={page === last}
          label="NEXT 100"
          onPress={() => setChosen(page + 1)}
          variant="ghost"
        />
      </View>
    </>
  );
}
