/*
 * Shows the figures of each test point in a card of its own, folded under one heading, with a bar
 * for the mean velocity and one for the mean group size. A first pass over all points finds the
 * greatest mean of each kind, and each bar is then drawn as a share of it, so lengths can be
 * compared between cards. The bars follow the curated means; the raw group size appears in the
 * text beside them.
 */
import { Text, View } from 'react-native';
import type { DocumentSettings } from '../../../document/local-data';
import { onTargetText } from '../../../shared/units';
import { counted } from '../../../shared/words';
import { chartColors } from '../../../ui/chart-colors';
import { LdCard, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { cyclesText } from '../../model/analysis/function-cycles';
import { countsText } from '../../model/analysis/told-counts';
import type { ToldPoint } from '../../model/analysis/told-velocities';
import { labelText, variedAt } from '../../model/plans/point-words';
import { type RoundCharge, roundName } from '../../model/plans/round-charge';
import { spreadText, statisticsText } from '../../run-editor/velocities';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import { styles } from './styles';

interface PointEvidenceProps {
  points: readonly ToldPoint[];
  charges: readonly RoundCharge[];
}

/** Every test point with its bars, drawn to the greatest of them all. */
export function PointEvidence({ points, charges }: PointEvidenceProps) {
  const units = useChosenUnits();
  // Finds the round by the id of its test point. A point without a charge in the list gets an
  // empty name and keeps its card.
  const nameOf = (id: string) => {
    const round = charges.find(({ point }) => point.id === id);
    return round ? roundName(round) : '';
  };
  // The floor of 1 keeps the divisor above zero when there are no points or no means, since a
  // missing mean counts as 0 here. It also means that groups below 1 mm are measured against 1:
  // with 0.5 and 0.8 as the means, the longer bar fills 80 percent, not the whole track.
  const greatest = (member: 'curatedVelocity' | 'curatedGroupSizeMm') =>
    Math.max(1, ...points.map((point) => point[member].mean ?? 0));
  // With means of 800 and 1000 the scale is 1000, and the first bar gets a share of 0.8. Velocity
  // and group size need separate scales, as their numbers have no unit in common.
  const velocityScale = greatest('curatedVelocity');
  const groupScale = greatest('curatedGroupSizeMm');
  return (
    <LdSection eyebrow="RAW AND CURATED SIDE BY SIDE" title="Point evidence">
      <Fold
        summary="Means, deviations and exclusions"
        title={`FIGURES OF ${counted(points.length, 'point').toUpperCase()}`}
      >
        {points.map((point) => {
          const { curatedVelocity: velocity, curatedGroupSizeMm: group, rawGroupSizeMm: rawGroup } = point;
          return (
            <LdCard key={point.testPointId}>
              <View style={[common.row, styles.ends]}>
                <Text style={[common.subheading, styles.wrapped]}>
                  {labelText(point.label, variedAt(point))}
                </Text>
                <Text style={common.text}>{nameOf(point.testPointId)}</Text>
              </View>
              <Text style={common.muted}>{countsText(point)}</Text>
              {point.functionAttemptCount > 0 && <Text style={common.text}>{cyclesText(point)}</Text>}
              <Measure
                color={chartColors.seriesBlue}
                label="VELOCITY"
                share={(velocity.mean ?? 0) / velocityScale}
                text={statisticsText(
                  velocity,
                  units,
                  (tell) =>
                    `${tell(velocity.mean)}${units.velocityUnit === 'fps' ? ' fps' : ''} · N ${velocity.n ?? '-'} · ${spreadText(velocity, tell)}`,
                )}
              />
              <Measure
                color={chartColors.seriesTeal}
                label="GROUP"
                share={(group.mean ?? 0) / groupScale}
                text={`${sizeText(group.mean, units)} curated / ${sizeText(rawGroup.mean, units)} raw`}
              />
            </LdCard>
          );
        })}
      </Fold>
    </LdSection>
  );
}

/**
 * The dash is for a missing mean alone. A measured 0 is still written out as a size.
 */
const sizeText = (mm: number | null, units: DocumentSettings): string =>
  mm === null ? '-' : onTargetText(mm, units);

interface MeasureProps {
  label: string;
  color: string;
  /** Of the track, from 0 to 1. */
  share: number;
  text: string;
}

/**
 * Draws one labelled bar with its figures below. It knows nothing of the scale, so the caller
 * divides by the greatest mean first.
 */
function Measure({ label, color, share, text }: MeasureProps) {
  // A share of 0.8 becomes a width of 80 percent. The clamp holds the width between 0 and 100 even
  // if a share falls outside 0 to 1.
  const percent = Math.min(100, Math.max(0, share * 100));
  return (
    <View style={styles.measure}>
      <Text style={common.accent}>{label}</Text>
      <View style={styles.track}>
        <View style={[styles.bar, { backgroundColor: color, width: `${percent}%` }]} />
      </View>
      <Text style={common.text}>{text}</Text>
    </View>
  );
}
