/*
 * Lets the user choose the kind, paper and distance of a target sheet and then output it. The
 * component keeps no choice of its own: it reads the target in use and the state of the running
 * action from stores, and passes each choice to `sheet`. Changing the type or the paper goes
 * through newPrintableTarget, the same call as the button for a new target. While an action runs,
 * the output buttons and the one for a new target are disabled.
 */
import { memo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { recordStyles } from '../../records/screens/styles';
import { withChosenUnits } from '../../shared/units-in-text';
import type { PrintableTargetMode } from '../../targets/calibration/printable-target';
import type { TargetPaperSize } from '../../targets/page-specs';
import { createTargets } from '../../targets/targets';
import { Button, buttonStyles } from '../../ui/Button';
import { DisclosureSection } from '../../ui/DisclosureSection';
import { ChoiceGroup } from '../../ui/form/ChoiceGroup';
import { OutputButtons } from '../../ui/OutputButtons';
import { textStyles } from '../../ui/styles/text';
import { useFold } from '../../ui/use-fold';
import { createCalibration } from '../calibration';
import type { OutputKind } from '../range-day/sheet-output';
import { type SheetDistance, sheetDistanceLabel } from '../range-day/target-labels';
import { useSoughtPart } from './use-sought-part';

/**
 * The values are what the target in use holds, the labels only what is read on screen; their order
 * here is the order of the choices.
 */
const MODES: readonly { value: PrintableTargetMode; label: string }[] = [
  { value: 'zero-group', label: 'ZERO / GROUP' },
  { value: 'scope-tracking', label: 'SCOPE TRACKING' },
  { value: 'trajectory-validation', label: 'TRAJECTORY' },
];

const PAPERS: readonly { value: TargetPaperSize; label: string }[] = [
  { value: 'a4', label: 'A4' },
  { value: 'letter', label: 'LETTER' },
  { value: 'a3', label: 'A3' },
  { value: 'tabloid', label: 'TABLOID / LEDGER' },
];

/**
 * Being a Record over SheetDistance, it fails to compile when a new kind of distance is added
 * without a name.
 */
const DISTANCE_NAMES: Readonly<Record<SheetDistance, string>> = {
  zero: 'ZERO OF THE RIFLE',
  solution: 'SET ON SOLUTION',
};

/**
 * Gives undefined for a value that isn't in the list, and the summary would then print that word.
 * A mode or paper size added to its type therefore needs an entry above too, which the compiler
 * doesn't demand for these arrays.
 */
const labelOf = (choices: readonly { value: string; label: string }[], value: string) =>
  choices.find((choice) => choice.value === value)?.label;

/** Prints the sheet that the next shots are fired at, so that their photos find them. */
export const LinkedTarget = memo(function LinkedTarget({ isDue }: { isDue: boolean }) {
  const { sheet } = useSubject(createCalibration);
  const inUse = useStore(useSubject(createTargets).inUse);
  const { targetId, mode, paperSize } = inUse;
  const { targetActionBusy, targetStatusText } = useStore(sheet);
  // All that follows is worked out of it.
  const { settings } = useDocument((document) => document);
  // A plain call, like usedUpText and meantDistance below, and not a hook: the answers are
  // refreshed only when this component draws again, which the subscriptions above bring about.
  const distances = sheet.distances();
  const { isSought, place } = useSoughtPart('sheet');
  // Asks for an open fold when the sheet is the next thing to do, or when something led the user
  // to this part.
  const [isOpen, toggle] = useFold(isDue || isSought);
  // A text about a used-up sheet takes precedence over the status of the last action, which shows
  // only when there is none.
  const status = sheet.usedUpText() || withChosenUnits(targetStatusText, settings);
  // Takes the bare value of the paper, not its label: for 'tabloid' it says TABLOID, while the
  // summary of the open section says TABLOID / LEDGER.
  const sheetLine = `Target ${targetId} · ${paperSize.toUpperCase()} · ${status}`;
  const kinds = Object.keys(sheet.outputs) as OutputKind[];
  // Each button carries its kind, so that a press can tell runTargetAction what to do. The buttons
  // follow the order of the keys in sheet.outputs, and the first of them is the one passed on as
  // working while an action runs.
  const buttons = kinds.map((kind) => ({ kind, ...sheet.outputs[kind] }));
  // The choice of a distance appears only when there are at least two, so the first one, taken
  // when none was chosen yet, is sure to exist. The status line is repeated inside the section
  // because the summary drops it once the section is open.
  return (
    <View ref={place}>
      <DisclosureSection
        expanded={isOpen}
        eyebrow="CALIBRATION / RANGE DAY TARGETS"
        onToggle={toggle}
        summary={
          isOpen
            ? `${labelOf(MODES, mode)} · ${labelOf(PAPERS, paperSize)}`
            : `Print a sheet to shoot at · ${sheetLine}`
        }
        title="Generate a linked evidence target"
      >
        <Text style={textStyles.cardBody}>
          Print a sheet to shoot at: the app measures your group on a photo of it. Friends print their own:
          only you can measure a photo of yours.
        </Text>
        <Text style={textStyles.smallMuted}>
          Create an exact-size target that is linked to the calibration and target-photo evidence workflow.
          For an unlinked practice target, use the standalone Target Library. The same target ID is preserved
          when you print, share, or save this PDF.
        </Text>
        <ChoiceGroup
          label="Target type"
          onChange={(chosen) => sheet.newPrintableTarget({ mode: chosen as PrintableTargetMode })}
          options={MODES}
          value={mode}
        />
        <ChoiceGroup
          label="Paper size"
          onChange={(chosen) => sheet.newPrintableTarget({ paperSize: chosen as TargetPaperSize })}
          options={PAPERS}
          value={paperSize}
        />
        {distances.length > 1 && (
          <ChoiceGroup
            label="Distance printed on the sheet"
            onChange={(chosen) => sheet.meanDistance(chosen as SheetDistance)}
            options={distances.map(({ value, metres }) => ({
              value,
              label: `${sheetDistanceLabel(metres, settings)} · ${DISTANCE_NAMES[value]}`,
            }))}
            value={sheet.meantDistance() ?? distances[0]!.value}
          />
        )}
        <Text style={recordStyles.warning}>
          PRINT AT 100% / ACTUAL SIZE. TURN OFF FIT, SHRINK AND SCALE-TO-PAGE. MEASURE BOTH THE HORIZONTAL AND
          VERTICAL 100 mm BARS BEFORE USING THE TARGET FOR CALIBRATION.
        </Text>
        <Text aria-live="polite" style={textStyles.cardMeta}>
          {sheetLine}
        </Text>
        <OutputButtons
          buttons={buttons}
          disabled={targetActionBusy}
          onPress={({ kind }) => void sheet.runTargetAction(kind)}
          working={targetActionBusy ? buttons[0] : undefined}
        >
          <Button
            disabled={targetActionBusy}
            label="NEW TARGET / ID"
            onPress={() => sheet.newPrintableTarget()}
            style={buttonStyles.buttonGrow}
            variant="ghost"
          />
        </OutputButtons>
      </DisclosureSection>
    </View>
  );
});
