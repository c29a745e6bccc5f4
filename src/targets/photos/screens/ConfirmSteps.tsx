import { useState } from 'react';
import { Text } from 'react-native';
import { useSubject } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import { ChoiceRow } from '../../../ui/ChoiceRow';
import { textStyles } from '../../../ui/styles/text';
import { plainNumber } from '../group-entries';
import type { PhotoRotation } from '../homography';
import type { TargetPhotoReviewDraft } from '../review/draft';
import { DEFAULT_PRINT_SCALE_TOLERANCE_MM } from '../review/reduce';
import { createTargetPhotos } from '../target-photos';
import { Entries } from './Entries';
import { Step } from './Step';

/** Where the paper's top then points on the photo. */
const TOP_POINTS: Readonly<Record<string, string>> = { 0: 'up', 90: 'right', 180: 'down', 270: 'left' };
const ROTATIONS = Object.keys(TOP_POINTS).map((value) => ({ value, label: `${value}°` }));

const MIRRORED = [
  { value: 'no', label: 'NOT MIRRORED' },
  { value: 'yes', label: 'MIRRORED' },
];

interface StepProps {
  draft: TargetPhotoReviewDraft;
}

export function OrientationStep({ draft: { orientation } }: StepProps) {
  const { review } = useSubject(createTargetPhotos);
  const [chosen, setChosen] = useState<{ rotation?: string; mirrored?: string }>({});
  const { rotation, mirrored } = {
    rotation: String(orientation?.rotationDeg ?? 0),
    mirrored: orientation?.mirrored ? 'yes' : 'no',
    ...chosen,
  };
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
        onChange={(choice) => setChosen({ ...chosen, rotation: choice })}
        value={rotation}
      />
      <Text style={textStyles.smallMuted}>The TOP mark points {TOP_POINTS[rotation]} on the photo.</Text>
      <ChoiceRow
        choices={MIRRORED}
        label="Mirror"
        onChange={(choice) => setChosen({ ...chosen, mirrored: choice })}
        value={mirrored}
      />
      <Button label="CONFIRM TOP / ROTATION / MIRROR" onPress={confirm} />
    </Step>
  );
}

const BARS = [
  ['horizontal', 'Horizontal bar', 'decimal-pad'],
  ['vertical', 'Vertical bar', 'decimal-pad'],
] as const;

export function PrintScaleStep({ draft: { printScale } }: StepProps) {
  const { review } = useSubject(createTargetPhotos);
  const [typed, setTyped] = useState<Partial<Record<(typeof BARS)[number][0], string>>>({});
  const texts = {
    horizontal: String(printScale?.measuredHorizontalMm ?? 100),
    vertical: String(printScale?.measuredVerticalMm ?? 100),
    ...typed,
  };
  const confirm = () =>
    review({
      type: 'confirm_print_scale',
      measuredHorizontalMm: plainNumber(texts.horizontal),
      measuredVerticalMm: plainNumber(texts.vertical),
      toleranceMm: DEFAULT_PRINT_SCALE_TOLERANCE_MM,
    });
  return (
    <Step
      confirmed={
        printScale
          ? `${printScale.measuredHorizontalMm} mm horizontal, ${printScale.measuredVerticalMm} mm vertical.`
          : undefined
      }
      title="3 · CONFIRM BOTH PHYSICAL PRINT SCALES"
    >
      <Entries
        fields={BARS}
        onEnter={(bar, text) => setTyped({ ...typed, [bar]: text })}
        textOf={(bar) => texts[bar]}
      />
      <Text style={textStyles.smallMuted}>
        Millimetres measured with a physical ruler · required tolerance ±1.0 mm.
      </Text>
      <Button label="CONFIRM H + V SCALE" onPress={confirm} />
    </Step>
  );
}
