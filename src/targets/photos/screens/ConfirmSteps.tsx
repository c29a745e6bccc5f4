/*
 * Two steps of a photo review, one for how the paper lies and one for the two print bars. Each
 * shows the draft's confirmed values when there are some and falls back to local state otherwise.
 * Pressing confirm sends a review action, and the values come back through the draft as props.
 * Changing a confirmed entry first keeps the new choice locally and then clears the confirmation,
 * so the form goes on showing the change until it is confirmed again.
 */
import { useState } from 'react';
import { Keyboard, Text, View } from 'react-native';
import { useDocument, useSubject } from '../../../core/core-context';
import { isSameContent } from '../../../shared/same-content';
import { Button } from '../../../ui/Button';
import { ChoiceRow } from '../../../ui/ChoiceRow';
import { NumberField } from '../../../ui/NumberField';
import { pageStyles } from '../../../ui/styles/page';
import { textStyles } from '../../../ui/styles/text';
import { MEASURED_IN } from '../group-entries';
import type { PhotoRotation } from '../homography';
import { knownScale, type OpenReview } from '../open-review';
import { barDoubt, soundScale } from '../print-scale';
import type { TargetPhotoReviewDraft } from '../review/draft';
import { DEFAULT_PRINT_SCALE_TOLERANCE_MM } from '../review/reduce';
import { createTargetPhotos } from '../target-photos';
import { Step } from './Step';

/** Where the paper's top then points on the photo. */
const TOP_POINTS: Readonly<Record<string, string>> = { 0: 'up', 90: 'right', 180: 'down', 270: 'left' };
/**
 * Integer-like keys come out in ascending order, so the row reads 0°, 90°, 180°, 270°. The values
 * stay strings for the choice row; confirming turns them back into numbers.
 */
const ROTATIONS = Object.keys(TOP_POINTS).map((value) => ({ value, label: `${value}°` }));

const MIRRORED = [
  { value: 'no', label: 'NOT MIRRORED' },
  { value: 'yes', label: 'MIRRORED' },
];

interface StepProps {
  draft: TargetPhotoReviewDraft;
}

// Whoever changes what was confirmed ends that: else the old value would go on counting beside the new one.

export function OrientationStep({ draft: { orientation } }: StepProps) {
  const { review } = useSubject(createTargetPhotos);
  const [chosen, setChosen] = useState({ rotation: '0', mirrored: 'no' });
  // A confirmed orientation wins over the local choice: 90 degrees and mirrored in the draft gives
  // '90' and 'yes', whatever was chosen here before.
  const shown = orientation
    ? { rotation: String(orientation.rotationDeg), mirrored: orientation.mirrored ? 'yes' : 'no' }
    : chosen;
  const { rotation, mirrored } = shown;
  function choose(change: Partial<typeof shown>) {
    // Laid over what is shown, not over the local choice, which may still be '0' and 'no' when the
    // draft arrived confirmed. With '90' and 'yes' shown, picking 180 gives '180' and 'yes', so
    // the mirror answer survives.
    const next = { ...shown, ...change };
    // Picking the value that is already shown must not end its confirmation.
    if (isSameContent(next, shown)) return;
    // Once the draft has no orientation, this is what the step shows. Without it the choice would
    // fall back to an older one.
    setChosen(next);
    if (orientation) review({ type: 'clear_orientation' });
  }
  const confirm = () =>
    review({
      type: 'confirm_orientation',
      rotationDeg: Number(rotation) as PhotoRotation,
      mirrored: mirrored === 'yes',
    });
  return (
    <Step
      confirmed={
        orientation
          ? `TOP points ${TOP_POINTS[orientation.rotationDeg]}, ${orientation.mirrored ? 'mirrored' : 'not mirrored'}.`
          : undefined
      }
      text="Inspect the large BO / TOP mark. Select how the photographed paper appears; this is never inferred silently."
      title="1 · CONFIRM TOP, ROTATION AND MIRROR"
    >
      <ChoiceRow
        choices={ROTATIONS}
        label="Rotation"
        onChange={(choice) => choose({ rotation: choice })}
        value={rotation}
      />
      <Text style={textStyles.smallMuted}>
        The arrow with BO / TOP, which both mean the paper’s upper edge, points {TOP_POINTS[rotation]} on the
        photo.
      </Text>
      <ChoiceRow
        choices={MIRRORED}
        label="Mirror"
        onChange={(choice) => choose({ mirrored: choice })}
        value={mirrored}
      />
      <Button label="CONFIRM TOP / ROTATION / MIRROR" onPress={confirm} />
    </Step>
  );
}

/**
 * The keys serve the typed values, the confirmed scale and the review action alike, so they must
 * keep the names used there.
 */
const BARS = [
  ['measuredHorizontalMm', 'Horizontal bar'],
  ['measuredVerticalMm', 'Vertical bar'],
] as const;

export function PrintScaleStep({ draft: { printScale }, original }: Pick<OpenReview, 'draft' | 'original'>) {
  const { review } = useSubject(createTargetPhotos);
  const known = useDocument(({ targetPhotoWorkspace }) => knownScale(targetPhotoWorkspace, original));
  const [typed, setTyped] = useState<Partial<Record<(typeof BARS)[number][0], number | null>>>({});
  // Later spreads win: 100 mm to begin with, then the scale already known, then what was typed,
  // then what is confirmed. A known 99.5 with 100.2 typed shows 100.2. A typed null also wins, so
  // an emptied field stays empty instead of jumping back to 100.
  const bars = { measuredHorizontalMm: 100, measuredVerticalMm: 100, ...known, ...typed, ...printScale };
  const { measuredHorizontalMm, measuredVerticalMm } = bars;
  const confirmed = soundScale(printScale);
  function enter(bar: keyof typeof typed, mm: number | null) {
    if (mm === bars[bar]) return;
    // Both bars are kept, not just the changed one, because clearing the scale takes both
    // confirmed values away. With 99.8 and 100.4 confirmed, entering 99.6 for the first keeps 99.6
    // and 100.4; otherwise the second would drop back to the known scale or to 100.
    setTyped({ measuredHorizontalMm, measuredVerticalMm, [bar]: mm });
    if (printScale) review({ type: 'clear_print_scale' });
  }
  function confirm() {
    // A field asks once it is left, and a press alone leaves none on the phone.
    Keyboard.dismiss();
    // One doubtful bar holds back both, and an empty field is judged as 0 mm.
    if (BARS.some(([bar]) => barDoubt(bars[bar] ?? 0))) return;
    review({
      type: 'confirm_print_scale',
      measuredHorizontalMm: measuredHorizontalMm ?? Number.NaN,
      measuredVerticalMm: measuredVerticalMm ?? Number.NaN,
      toleranceMm: DEFAULT_PRINT_SCALE_TOLERANCE_MM,
    });
  }
  return (
    <Step
      confirmed={
        confirmed
          ? `${confirmed.measuredHorizontalMm} mm horizontal, ${confirmed.measuredVerticalMm} mm vertical.`
          : undefined
      }
      title="3 · CONFIRM BOTH PHYSICAL PRINT SCALES"
    >
      <View style={pageStyles.twoCol}>
        {BARS.map(([bar, label]) => (
          <View key={bar} style={pageStyles.col}>
            <NumberField
              doubt={barDoubt}
              label={label}
              onChangeValue={(mm) => enter(bar, mm)}
              suffix={MEASURED_IN}
              value={bars[bar]}
            />
          </View>
        ))}
      </View>
      <Text style={textStyles.smallMuted}>
        Millimetres measured with a physical ruler · required tolerance ±1.0 mm.
      </Text>
      <Button label="CONFIRM H + V SCALE" onPress={confirm} />
    </Step>
  );
}
