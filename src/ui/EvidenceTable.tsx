import { useState } from 'react';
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
const DIGIT_WIDTH = 7;
const CELL_PADDING = 6;

/** A number broken in two is another number: its column is as wide as its longest one. */
function widthOf<Row>(
  { cell, look, width = USUAL_WIDTH }: EvidenceColumn<Row>,
  rows: readonly Row[],
): number {
  if (look !== 'number') return width;
  const lines = rows.flatMap((row, index) => cell(row, index).split('\n'));
  return lines.reduce(
    (widest, { length }) => Math.max(widest, length * DIGIT_WIDTH + 2 * CELL_PADDING),
    width,
  );
}

/** Of a table that is wider than its room, the columns that fit fill it, so that none is cut at the edge. */
function fillingWidths(widths: readonly number[], room: number): readonly number[] {
  let filled = 0;
  for (const width of widths) {
    if (filled + width > room) return widths.map((each) => (each * room) / (filled || width));
    filled += width;
  }
  return widths;
}

interface EvidenceTableProps<Row> {
  columns: readonly EvidenceColumn<Row>[];
  rows: readonly Row[];
}

/** Scrolls sideways: no column is left out on a narrow phone. */
export function EvidenceTable<Row>({ columns, rows }: EvidenceTableProps<Row>) {
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  const needed = columns.map((column) => widthOf(column, rows));
  const widths = fillingWidths(needed, room);
  const isWider = widths !== needed;
  return (
    <View onLayout={({ nativeEvent: { layout } }) => setRoom(layout.width)}>
      {isWider && <Text style={styles.hint}>SWIPE SIDEWAYS FOR ALL COLUMNS →</Text>}
      <ScrollView horizontal>
        <View>
          <View style={[styles.row, styles.headerRow]}>
            {columns.map(({ header, look }, i) => (
              <Text
                key={header}
                style={[
                  styles.cell,
                  look === 'number' && styles.number,
                  styles.headerCell,
                  { width: widths[i] },
                ]}
              >
                {header}
              </Text>
            ))}
          </View>
          {rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: evidence keeps its order, and older rounds have no id
            <View key={index} style={styles.row}>
              {columns.map(({ header, look, cell }, i) => (
                <Text key={header} style={[styles.cell, look && styles[look], { width: widths[i] }]}>
                  {cell(row, index)}
                </Text>
              ))}
            </View>
          ))}
        </View>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { borderBottomColor: colors.surfaceRaised, borderBottomWidth: 1, flexDirection: 'row' },
  headerRow: { backgroundColor: colors.surfaceRaised },
  cell: { ...body(13, 18), color: colors.text, paddingHorizontal: CELL_PADDING, paddingVertical: 8 },
  number: { textAlign: 'right' },
  hint: { ...strong(12, 0.3, '800'), color: colors.textMuted, paddingBottom: 6, textAlign: 'right' },
  code: { ...code(11), color: colors.textMuted },
  headerCell: { ...strong(11, 0.4, '800'), color: colors.textMuted },
});
