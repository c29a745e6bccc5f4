/*
 * Lets the user choose the look of a target sheet for a plan step that has no run, then print,
 * export or share it as a PDF. The choices live in local state, and each render derives from them
 * both the targets on display and the entry that the output buttons hand to offlineSets. Plan
 * readiness, the lock and an output under way together decide whether the controls respond.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import type { OutputButton } from '../../../paper/output-button';
import { sentText } from '../../../platform/sent-text';
import { inWords } from '../../../shared/words';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { HOW_GROUPS_GET_IN } from '../../capture/manual-photo';
import { choosePreset, chosenTargets, INITIAL_TARGET_CHOICES } from '../../documents/targets/choices';
import type { OfflineSetEntry } from '../../documents/targets/offline-set';
import type { TargetPrints } from '../../workbench/desks/targets/target-prints';
import type { Places } from '../../workbench/place';
import { planRoute } from '../../workbench/route/route';
import { resolveOfflinePlanTargetsReadiness } from '../../workflow/readiness';
import { useBench, useIsLocked } from '../bench-context';
import { DocumentOutputs } from '../DocumentOutputs';
import type { PlaceProps } from '../place-props';
import { ColorChips, ContrastChips, DensityChips, MarkChips, PRESETS, SwitchChips } from './TargetChips';

const UNLINKED =
  'OFFLINE PLAN TARGET / NO RUN / NO QR / MANUAL IDENTIFICATION. Before any system dialog opens, TallowVane retains an explicit unlinked/manual artifact. It cannot create, imply, or later become a linked run record.';
const ACTUAL_SIZE =
  'Select 100% / Actual size in the Android print dialog. Never use Fit to page. Verify the printed 20 mm check bar before use.';

/**
 * The order of a step counts from zero, so a step with order 0 reads as "Step 1". The revision
 * number is shown as it is stored.
 */
const headerNote = ({ revision, step }: Places['step']) =>
  `Revision ${revision.revisionNumber} / Step ${step.order + 1}: ${step.name}. The printed header includes the plan, fixed recipe summary and revision fingerprint.`;

/**
 * Each send awaits its work before it returns the sentence to show, so a rejected call never
 * yields a success text. The entry arrives as an argument, which keeps these buttons independent
 * of the choices on the page.
 */
const buttonsOf = ({ offlineSets }: TargetPrints): OutputButton<[OfflineSetEntry]>[] => [
  {
    label: 'PRINT OFFLINE TARGET SET',
    doing: 'Open print dialog',
    isPrimary: true,
    // The second text repeats the first without the claim that the print dialog is open, and keeps
    // the warning that no linked identity was created.
    async send(entry) {
      await offlineSets.print(entry);
      return sentText(
        'print',
        'The Android print dialog is open for the retained UNLINKED / MANUAL offline plan PDF. RESULTS is ready for explicit manual entry; no linked target identity was created.',
        'RESULTS is ready for explicit manual entry; no linked target identity was created.',
      );
    },
  },
  {
    label: 'EXPORT PDF TO FILES',
    doing: 'Export PDF',
    // Cancelling arrives as a status and not as an error, so it gets its own plain sentence, which
    // tells the user that the PDF is still kept.
    async send(entry) {
      const { status } = await offlineSets.exportToFiles(entry);
      return status === 'cancelled'
        ? 'Export cancelled. The retained UNLINKED / MANUAL PDF remains available in TallowVane.'
        : sentText(
            'export',
            'The retained UNLINKED / MANUAL offline plan PDF was exported to the Files location you selected.',
          );
    },
  },
  {
    label: 'SHARE PDF',
    doing: 'Share PDF',
    // The file name is known only from the result of sharing, so both texts have to be built after
    // the await.
    async send(entry) {
      const { fileName } = await offlineSets.share(entry);
      return sentText(
        'share',
        `${fileName} was retained as UNLINKED / MANUAL and the Android share sheet is open.`,
        `${fileName} was retained as UNLINKED / MANUAL.`,
      );
    },
  },
];

/** Prints the targets of a step that has no run yet: it needs no server, and the shooter tells them apart. */
export function OfflinePlanTargetCentre({ place }: PlaceProps<'step'>) {
  const { workbench, targetPrints } = useBench();
  const isLocked = useIsLocked();
  const [choices, setChoices] = useState(INITIAL_TARGET_CHOICES);
  const outcome = useOutcome('The offline plan target set could not be prepared.');
  const { profile, plan, revision, step, acknowledgement: safetyAcknowledgement } = place;
  // The resolver wants the acknowledgement under a longer name and the step as an id, so both are
  // added to what the place already holds.
  const { ready, message } = resolveOfflinePlanTargetsReadiness({
    ...place,
    safetyAcknowledgement,
    stepId: step.id,
  });
  // The outcome names the output that is running and holds null in between. While one runs, BACK
  // is disabled as well, so that button can't leave the page halfway through.
  const isBusy = outcome.doing !== null;
  // BACK looks at isBusy alone: a lock or a plan that isn't ready stops the choices and the
  // outputs, but not the way out.
  const disabled = isLocked || !ready || isBusy;
  // Shared by all chip groups on this page. The setter replaces the whole object, so each group
  // has to hand back complete choices and not just the part it changed.
  const chips = { choices, disabled, onChange: setChoices };
  // Derived anew on each render and not stored, so the mark size shown below and the entry that
  // gets printed can't drift apart.
  const targets = chosenTargets(choices);
  // The step goes in by id, next to the revision that contains it. As the entry is rebuilt with
  // each render, a press sends the choices that are on screen at that moment.
  const entry = { profile, plan, revision, stepId: step.id, ...targets };
  return (
    <>
      <LdButton
        compact
        disabled={isBusy}
        label="< BACK TO PLAN"
        onPress={() => workbench.goTo(planRoute(revision))}
      />
      <LdSection eyebrow="COMMITTED PLAN ONLY" title="Offline Plan Target Set">
        <Text style={common.text}>
          This is a manually identified, unlinked target set for the CURRENT committed plan revision and
          selected step.
        </Text>
        <QuietLine onStrong texts={[UNLINKED, headerNote(place)]} />
        {!ready && <LdNotice warning>{message}</LdNotice>}
      </LdSection>
      <LdSection eyebrow="1 / PAGE AND MARK" title="Fixed-scale layout">
        <DensityChips {...chips} />
        <MarkChips {...chips} />
        <Text style={common.accent}>TARGET STYLE</Text>
        <View style={common.row}>
          {PRESETS.map((preset) => (
            <LdButton
              compact
              disabled={disabled}
              key={preset}
              label={inWords(preset)}
              onPress={() => setChoices(choosePreset(choices, preset))}
            />
          ))}
        </View>
        <Text style={common.muted}>{`Aiming mark size: ${targets.visualSettings.aimingMarkSizeMm} mm`}</Text>
      </LdSection>
      <LdSection eyebrow="2 / VISUAL AND GRID" title="Supported print settings">
        <ContrastChips {...chips} caption="CONTRAST" />
        <ColorChips {...chips} caption="MARK COLOUR" />
        <SwitchChips {...chips} gridLabel="10 mm CALIBRATED GRID" />
      </LdSection>
      <LdSection eyebrow="3 / PRINT, EXPORT, SHARE" title="Retained fixed-scale PDF">
        <LdNotice warning>{ACTUAL_SIZE}</LdNotice>
        <Text style={common.text}>{HOW_GROUPS_GET_IN}</Text>
        <DocumentOutputs
          buttons={buttonsOf(targetPrints)}
          disabled={disabled}
          entry={entry}
          outcome={outcome}
        />
      </LdSection>
    </>
  );
}
