/*
 * Draws a step's test points as dots on a line, with the published limits of the charge as strokes
 * across it and both ranges in words below. The points come from the step it is given, the limits
 * from the plan's content. Both share one scale, which runs from the least to the greatest of
 * them, so a value far off squeezes the others together and is seen.
 */
import { StyleSheet, Text, View } from 'react-native';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { outdoorColors as colors } from '../../../ui/theme';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { type DevelopmentQuantity, developmentQuantityNumber, isSameUnit } from '../../model/values/quantity';
import { countingInstead } from '../../workflow/published-for-plans';
import { usePlace } from '../bench-context';
import { usePlanContent } from './plan-context';

/**
 * The Set drops the second of two equal ends: 41 and 41 read “41”, 40 and 42 read “40 to 42”.
 */
const rangeText = (values: readonly number[]): string =>
  [...new Set([Math.min(...values), Math.max(...values)])].join(' to ');

/** The ladder as it will be loaded: a value that was mistyped stands apart from the others, or outside the limits. */
export function LadderStrip({ step: { testPoints, variable } }: { step: DevelopmentStep }) {
  const { plan, snapshot } = usePlace();
  const limits = usePlanContent(({ safetyEnvelope }) => safetyEnvelope);
  const recipe = usePlanContent(({ fixedRecipe }) => fixedRecipe);
  const counting = plan && countingInstead({ plan, snapshot }, recipe, limits.publishedMaxCharge);
  const quantities = testPoints.flatMap(({ quantity }) => quantity ?? []);
  const unit = quantities[0]?.unit ?? '';
  const numbersOf = (given: readonly (DevelopmentQuantity | null)[]) =>
    given.flatMap((each) =>
      each && isSameUnit(each.unit, unit) ? (developmentQuantityNumber(each) ?? []) : [],
    );
  const values = numbersOf(quantities);
  // Grams and grains have no line in common.
  if (values.length < 2 || values.length < quantities.length) return null;
  // Limits are for charges alone, so a step that varies something else gets none. A limit that is
  // missing or in another unit leaves an empty list, which the checks below take as no limit on
  // that side.
  const [start, maximum] = [limits.publishedStartCharge, counting?.maximum ?? limits.publishedMaxCharge].map(
    (limit) => (variable === 'powder_charge_grains' ? numbersOf([limit]) : []),
  ) as [number[], number[]];
  const bounds = [...start, ...maximum];
  const all = [...values, ...bounds];
  const [least, most] = [Math.min(...all), Math.max(...all)];
  // With values from 40 to 42 and limits of 39 and 43, 40 lies at (40 − 39) / (43 − 39), which is
  // 25%. Where all are equal it is the middle, as the division would be by zero.
  const placeOf = (value: number) =>
    `${most > least ? ((value - least) / (most - least)) * 100 : 50}%` as const;
  // A value right on a limit is still inside.
  const isOutside = (value: number) =>
    start.some((least) => value < least) || maximum.some((greatest) => value > greatest);
  const publishedText =
    bounds.length === 2 ? rangeText(bounds) : `${start.length > 0 ? 'from' : 'to'} ${bounds[0]}`;
  return (
    <View accessibilityLabel={`Ladder: ${values.join(', ')} ${unit}`} accessible style={styles.strip}>
      <View style={styles.track}>
        {bounds.map((bound) => (
          <View key={bound} style={[styles.bound, { left: placeOf(bound) }]} />
        ))}
        {values.map((value, i) => (
          <View
            // biome-ignore lint/suspicious/noArrayIndexKey: two points may have one value.
            key={i}
            style={[styles.dot, isOutside(value) && styles.outside, { left: placeOf(value) }]}
          />
        ))}
      </View>
      <View style={styles.legend}>
        <Text style={common.muted}>{`● ${rangeText(values)} ${unit}`}</Text>
        {bounds.length > 0 && <Text style={common.muted}>{`| published ${publishedText} ${unit}`}</Text>}
      </View>
    </View>
  );
}

const DOT = 10;

/**
 * The track is 2 high, so its middle is at 1: a dot of 10 starts at −4 and a bound of 20 at −9,
 * which centres both on it.
 */
const styles = StyleSheet.create({
  strip: { gap: 4, paddingBottom: 8, paddingHorizontal: DOT / 2 },
  track: { backgroundColor: colors.borderOnStrong, borderRadius: 1, height: 2, marginVertical: DOT },
  dot: {
    backgroundColor: colors.accentOnStrong,
    borderRadius: DOT / 2,
    height: DOT,
    marginLeft: -DOT / 2,
    position: 'absolute',
    top: 1 - DOT / 2,
    width: DOT,
  },
  outside: { backgroundColor: colors.dangerAction, borderColor: colors.textOnStrong, borderWidth: 1 },
  bound: {
    backgroundColor: colors.textOnStrong,
    height: 2 * DOT,
    marginLeft: -1,
    position: 'absolute',
    top: 1 - DOT,
    width: 2,
  },
  legend: { columnGap: 16, flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between' },
});
