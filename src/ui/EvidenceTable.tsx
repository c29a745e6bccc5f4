import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { body, code, strong } from './styles/type';
import { outdoorColors as colors } from './theme';

export interface EvidenceColumn<Row> {
  header: string;
  width?: number;
  /** Digits stand under digits; in ids and digests every character has the same width. */
  look?: 'number' | 'code';
  cell(row: Row, index: number): string;
}

const USUAL_WIDTH = 105;

interface EvidenceTableProps<Row> {
  columns: readonly EvidenceColumn<Row>[];
  rows: readonly Row[];
}

/** Scrolls sideways: no column is left out on a narrow phone. */
export function EvidenceTable<Row>({ columns, rows }: EvidenceTableProps<Row>) {
  return (
    <ScrollView horizontal>
      <View>
        <View style={[styles.row, styles.headerRow]}>
          {columns.map(({ header, width = USUAL_WIDTH, look }) => (
            <Text
              key={header}
              style={[styles.cell, look === 'number' && styles.number, styles.headerCell, { width }]}
            >
              {header}
            </Text>
          ))}
        </View>
        {rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: evidence keeps its order, and older rounds have no id
          <View key={index} style={styles.row}>
            {columns.map(({ header, width = USUAL_WIDTH, look, cell }) => (
              <Text key={header} style={[styles.cell, look && styles[look], { width }]}>
                {cell(row, index)}
              </Text>
            ))}
          </View>
        ))}
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  row: { borderBottomColor: colors.surfaceRaised, borderBottomWidth: 1, flexDirection: 'row' },
  headerRow: { backgroundColor: colors.surfaceRaised },
  cell: { ...body(13, 18), color: colors.text, paddingHorizontal: 6, paddingVertical: 8 },
  number: { textAlign: 'right' },
  code: { ...code(11), color: colors.textMuted },
  headerCell: { ...strong(11, 0.4, '800'), color: colors.textMuted },
});
