/*
 * Draws what was measured along the ladder, one small chart for each quantity that has enough
 * values. EvidenceChart decides which charts appear and which points are framed or struck through;
 * Chart then finds the scale common to its columns, and Column places a range line and a dot for
 * the mean by percentages of it. Points without a measurement keep their column, so the ladder
 * stays evenly spaced and the labels match across charts.
 */
import { StyleSheet, Text, View } from 'react-native';
import type { DocumentSettings } from '../../../document/local-data';
import { measuredVelocityText, onTargetText } from '../../../shared/units';
import { chartColors } from '../../../ui/chart-colors';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { outdoorColors as colors } from '../../../ui/theme';
import type { ToldPoint } from '../../model/analysis/told-velocities';
import { alongLadder } from '../../model/plans/point-order';
import { ladderWarning, type RoundCharge } from '../../model/plans/round-charge';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import { useChosenUnits } from '../chosen-units';

/**
 * Members of a told point that hold a summary with mean, minimum, maximum and count. Chart reads
 * the one it is given and needs no knowledge of which it is.
 */
type Measured = 'curatedVelocity' | 'curatedGroupSizeMm' | 'curatedImpactYmm' | 'curatedCentroidYmm';

type Tell = (value: number, units: DocumentSettings) => string;

/**
 * The charts appear in this order. Both heights share a colour, so only the title above tells them
 * apart.
 */
const CHARTS: readonly [measure: Measured, title: string, tell: Tell, color: string][] = [
  ['curatedVelocity', 'VELOCITY', measuredVelocityText, chartColors.seriesBlue],
  ['curatedGroupSizeMm', 'GROUP SIZE', onTargetText, chartColors.seriesTeal],
  ['curatedImpactYmm', 'HEIGHT OF IMPACTS', onTargetText, chartColors.seriesCopper],
  ['curatedCentroidYmm', 'HEIGHT OF GROUPS', onTargetText, chartColors.seriesCopper],
];

/** More labels than that don't fit under one another's columns. */
const MOST_LABELS = 8;

/** What was measured along the ladder. The points that a candidate rests on stand out. */
export function EvidenceChart({
  analysis: { candidates },
  charges,
  points,
  powder,
}: {
  /**
   * Only the candidates are read from it. The measured values come from the points.
   */
  analysis: DevelopmentAnalysis;
  charges: readonly RoundCharge[];
  points: readonly ToldPoint[];
  /** In the rounds, where the ladder varies something else, and what was noted of it. */
  powder: string;
}) {
  // A single measured point shows no course along a ladder, so a quantity needs a mean at two
  // points or more to get a chart.
  const measured = CHARTS.filter(
    ([measure]) => points.filter((point) => point[measure].mean !== null).length > 1,
  );
  if (measured.length === 0) return null;
  // Put into ladder order once and passed to each chart, so that a column stands for the same
  // point in all of them.
  const ladder = alongLadder(points);
  const warning = ladderWarning(charges);
  // The empty array drops a round without a warning, so flatMap filters and maps in one pass.
  const warnedIds = new Set(charges.flatMap((round) => (round.warning ? round.point.id : [])));
  // Several candidates may rest on the same point; the set frames it once, and its size also
  // decides whether the legend mentions frames.
  const candidateIds = new Set(candidates.flatMap(({ testPointIds }) => testPointIds));
  return (
    <LdSection title="Along the ladder">
      {warning !== '' && <LdNotice warning>{warning}</LdNotice>}
      {powder !== '' && <Text style={common.text}>{powder}</Text>}
      {measured.map(([measure, title, tell, color]) => (
        <View key={measure} style={styles.chart}>
          <Text style={common.accent}>{title}</Text>
          <Chart
            candidateIds={candidateIds}
            color={color}
            measure={measure}
            points={ladder}
            tell={tell}
            warnedIds={warnedIds}
          />
        </View>
      ))}
      <Text style={common.muted}>
        {candidateIds.size > 0
          ? 'A line reaches from the smallest to the largest value, the dot is the mean. The framed columns carry the candidate.'
          : 'A line reaches from the smallest to the largest value, the dot is the mean.'}
      </Text>
    </LdSection>
  );
}

interface ChartProps {
  points: readonly ToldPoint[];
  measure: Measured;
  tell: Tell;
  color: string;
  candidateIds: ReadonlySet<string>;
  warnedIds: ReadonlySet<string>;
}

/**
 * All columns share one scale, which runs from the smallest minimum to the largest maximum and
 * doesn't start at zero. Small differences thus fill the height, and heights can't be compared
 * between two charts.
 */
function Chart({ points, measure, tell, color, candidateIds, warnedIds }: ChartProps) {
  const units = useChosenUnits();
  // A missing minimum or maximum becomes an empty array and vanishes when flattened. A null left
  // in the list would count as 0 in Math.min and pull the scale down to zero.
  const ends = points.flatMap((point) => [point[measure].minimum ?? [], point[measure].maximum ?? []].flat());
  const [least, most] = [Math.min(...ends), Math.max(...ends)];
  // If all values are equal the difference is 0, and 1 takes its place so that the division below
  // gives 0 percent and not NaN.
  const span = most - least || 1;
  // On a scale from 2690 to 2750 a value of 2720 gives 30 / 60, which is 50 percent.
  const heightOf = (value: number) => ((value - least) / span) * 100;
  // Up to 8 points each get a label. With 9 the step is 2, which labels the first, third, fifth,
  // seventh and ninth; with 17 it is 3. Columns in between keep an empty text, so all stay equally
  // high.
  const everyNth = Math.ceil(points.length / MOST_LABELS);
  return (
    <View style={styles.plot}>
      <View style={{ gap: 4 }}>
        <View style={styles.scale}>
          {[most, (most + least) / 2, least].map((value) => (
            <Text key={value} style={common.muted}>
              {tell(value, units)}
            </Text>
          ))}
        </View>
        <Text style={[styles.label, { textAlign: 'right' }]}>{unitOf(points)}</Text>
      </View>
      <View style={styles.columns}>
        {points.map((point, i) => (
          <View
            accessibilityLabel={spoken(point, point[measure], (mean) => tell(mean, units))}
            accessible
            key={point.testPointId}
            style={styles.column}
          >
            <View style={[styles.field, candidateIds.has(point.testPointId) && styles.candidate]}>
              <Column color={color} heightOf={heightOf} summary={point[measure]} />
            </View>
            <Text numberOfLines={1} style={[styles.label, warnedIds.has(point.testPointId) && styles.warned]}>
              {i % everyNth === 0 ? `${point.value ?? point.label}` : ''}
            </Text>
          </View>
        ))}
      </View>
    </View>
  );
}

/** Of the numbers beneath the columns. */
const unitOf = (points: readonly ToldPoint[]): string =>
  points.find(({ quantity }) => quantity)?.quantity?.unit ?? '';

/**
 * A screen reader gets this sentence in place of the drawn column. It uses the point's full label,
 * also where the visible one was left out for lack of room, and drops the count when that is null.
 */
const spoken = (
  { label }: ToldPoint,
  { mean, n }: ToldPoint[Measured],
  tell: (mean: number) => string,
): string =>
  mean === null ? `${label}: not measured` : `${label}: mean ${tell(mean)}${n === null ? '' : ` of ${n}`}`;

/**
 * The function comes from Chart, because a single column can't know the scale on its own.
 */
interface ColumnProps {
  summary: ToldPoint[Measured];
  color: string;
  /** In percent of the chart. */
  heightOf: (value: number) => number;
}

function Column({ summary: { mean, minimum, maximum }, color, heightOf }: ColumnProps) {
  // Nothing is drawn unless all three values are there. The empty field and its label still come
  // from Chart.
  if (mean === null || minimum === null || maximum === null) return null;
  // With minimum 2700 and maximum 2720 on a scale from 2690 to 2750, the line starts at 16.7
  // percent and is 33.3 percent high. The const assertion keeps the percentages typed as such,
  // which a plain string would not be.
  const range = {
    bottom: `${heightOf(minimum)}%`,
    height: `${heightOf(maximum) - heightOf(minimum)}%`,
  } as const;
  // The mean is drawn after the range and so lies on top of it. If minimum and maximum are equal
  // the line has no height and only the dot is seen.
  return (
    <View style={styles.inside}>
      <View style={[styles.range, range, { backgroundColor: color }]} />
      <View style={[styles.mean, { bottom: `${heightOf(mean)}%`, borderColor: color }]} />
    </View>
  );
}

/**
 * One number ties three things together: the size of the dot, the negative margin of half of it
 * that centres the dot on its value, and the padding of the field. The padding gives a dot at 0 or
 * 100 percent room to reach 5 beyond the plotted area and still stay inside the field.
 */
const DOT = 10;

/**
 * The scale and the field are both 130 high, which keeps the three numbers beside the ends and the
 * middle of the columns. Change one only together with the other.
 */
const styles = StyleSheet.create({
  chart: { gap: 6 },
  plot: { flexDirection: 'row', gap: 8 },
  scale: { height: 130, justifyContent: 'space-between', paddingVertical: 2 },
  columns: { flex: 1, flexDirection: 'row', gap: 2 },
  column: { flex: 1, gap: 4 },
  field: {
    alignItems: 'center',
    backgroundColor: chartColors.track,
    borderRadius: 4,
    height: 130,
    paddingVertical: DOT,
  },
  candidate: {
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.accentOnStrong,
    borderWidth: 1,
  },
  inside: { alignItems: 'center', flex: 1, width: DOT },
  range: { borderRadius: 2, position: 'absolute', width: 4 },
  mean: {
    backgroundColor: colors.textOnStrong,
    borderRadius: DOT / 2,
    borderWidth: 2,
    height: DOT,
    marginBottom: -DOT / 2,
    position: 'absolute',
    width: DOT,
  },
  label: { ...common.muted, fontSize: 11, textAlign: 'center' },
  warned: { color: common.warning.color, textDecorationLine: 'line-through' },
});
