import { ScrollView, Text, View } from 'react-native';
import { evidenceStyles as styles } from './styles';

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
