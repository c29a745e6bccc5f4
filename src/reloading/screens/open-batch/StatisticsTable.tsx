/*
 * Draws the statistics of the edited batch as a table, one row for each line that
 * `statisticsTable` returns. It subscribes to the batch in the editor's store, so a changed batch
 * there brings freshly computed rows.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { type EvidenceColumn, EvidenceTable } from '../../../ui/EvidenceTable';
import { textStyles } from '../../../ui/styles/text';
import { statisticsTable } from '../../batch/statistics-table';
import type { ReloadWorksheetField } from '../../worksheet/fields';
import { reloadingStyles as styles } from '../styles';
import { useEditedBatch } from './BatchForm';

interface StatisticsTableProps {
  title: string;
  note: string;
  /** What the column of the sample standard deviation is called. */
  deviation: string;
  nameOf: (field: ReloadWorksheetField) => string;
}

type Line = ReturnType<typeof statisticsTable>[number];

/** The figures of a batch, which follow every key. */
export function StatisticsTable({ title, note, deviation, nameOf }: StatisticsTableProps) {
  const batch = useStore(useEditedBatch().editor, (state) => state.batch);
  // The place of a header in this list is also its index into `line.figures`, so the order must
  // agree with what `statisticsTable` fills in: ES stands at index 3 and reads `figures[3]`. Of
  // the six headers only the third has a text that the caller chooses.
  const figures = ['N', 'AVG', deviation, 'ES', 'MIN', 'MAX'].map(
    (header, i): EvidenceColumn<Line> => ({
      header,
      width: header === 'N' ? 34 : 60,
      look: 'number',
      cell: (line) => line.figures[i]!,
    }),
  );
  const columns: EvidenceColumn<Line>[] = [
    { header: 'FIELD', width: 100, cell: ({ field }) => nameOf(field) },
    ...figures,
  ];
  return (
    <>
      <Text accessibilityRole="header" style={styles.subheading}>
        {title}
      </Text>
      <Text style={textStyles.smallMuted}>{note}</Text>
      <EvidenceTable columns={columns} rows={statisticsTable(batch)} />
    </>
  );
}
