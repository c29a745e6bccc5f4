import { ScrollView, Text, View } from 'react-native';
import type { GraphBar } from './graph-bars';
import { evidenceStyles as styles } from './styles';

interface BarGraphProps {
  /** What the bars are, and in which unit. */
  legend: string;
  bars: readonly GraphBar[];
  /** How far bars reach above and below their middle line; without it they all stand on the ground. */
  reach?: number;
  /** Stands in place of a graph without bars. */
  empty: string;
}

/** One bar for each measured value, in a row that scrolls sideways. */
export function BarGraph({ legend, bars, reach, empty }: BarGraphProps) {
  if (bars.length === 0) return <Text style={styles.muted}>{empty}</Text>;
  return (
    <View style={styles.graph}>
      <Text style={styles.legend}>{legend}</Text>
      <ScrollView horizontal>
        <View style={styles.bars}>
          {bars.map(({ value, height, isBelow = false, labels }, index) => {
            const bar = <View style={[styles.bar, isBelow && styles.barBelow, { height }]} />;
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: two rounds may share a number and a distance
              <View key={index} style={styles.barSlot}>
                <Text style={styles.barValue}>{value}</Text>
                {reach === undefined ? (
                  bar
                ) : (
                  <View style={styles.axis}>
                    <View style={[styles.half, { height: reach }]}>{!isBelow && bar}</View>
                    <View style={styles.middleLine} />
                    <View style={{ height: reach }}>{isBelow && bar}</View>
                  </View>
                )}
                {labels.map((label) => (
                  <Text key={label} style={styles.barLabel}>
                    {label}
                  </Text>
                ))}
              </View>
            );
          })}
        </View>
      </ScrollView>
    </View>
  );
}
