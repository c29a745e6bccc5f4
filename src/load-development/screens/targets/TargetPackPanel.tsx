/*
 * Prepares the QR-linked target pack of a run, from choosing its look to printing, exporting or
 * sharing it. The choices start from the last retained pack of the run, if there is one. Each
 * render turns them into the chosen targets, which decide whether the next pack is announced as a
 * reprint and which form the entry for the output buttons. A revision blocker stops the outputs
 * but leaves the choices editable.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import type { OutputButton } from '../../../paper/output-button';
import { sentText } from '../../../platform/sent-text';
import { localTimeText } from '../../../shared/times';
import { QuietLine } from '../../../ui/QuietLine';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { HOW_GROUPS_GET_IN } from '../../capture/manual-photo';
import {
  changeLook,
  choicesOf,
  choosePreset,
  chosenTargets,
  INITIAL_TARGET_CHOICES,
  typeMeasure,
} from '../../documents/targets/choices';
import type { TargetPackEntry } from '../../documents/targets/pack';
import { untypedMarkSizeMm } from '../../documents/targets/visual-settings';
import { lastPackOf, reprintedPack, type TargetPrints } from '../../workbench/desks/targets/target-prints';
import { revisionBlocker } from '../../workflow/readiness';
import { noticeOfRun } from '../../workflow/still-published';
import { useBench, useIsLocked } from '../bench-context';
import { DocumentOutputs } from '../DocumentOutputs';
import { StandingNotice } from '../Notices';
import type { PlaceProps } from '../place-props';
import { OldSheets } from '../plans/OldSheets';
import { ChargesSince } from '../runs/ChargesSince';
import { ColorChips, ContrastChips, DensityChips, MarkChips, PRESETS, SwitchChips } from './TargetChips';

const LINKED =
  'LINKED RUN + QR TARGET SET / COPIES = 1. Every cell receives a large setting label, QR plus backup code, exact run/test-point assignment, planned shots, result blanks and a physical print-instance ID. Every reprint creates fresh instance IDs linked to the latest retained pack; no generic copies control exists for linked targets.';

/**
 * Each name serves as the key into both the typed texts and the placeholders, so a measure added
 * here needs an entry in both.
 */
const MEASURES = [
  ['aimingMarkSizeMm', 'Physical mark size (mm)'],
  ['poaToPoiOffsetXmm', 'POA→POI right (mm)'],
  ['poaToPoiOffsetYmm', 'POA→POI up (mm)'],
] as const;

/**
 * The reprint flag changes only the label of the print button; it isn't passed on to packs.
 */
const buttonsOf = ({ packs }: TargetPrints, isReprint: boolean): OutputButton<[TargetPackEntry]>[] => [
  {
    label: isReprint ? 'PRINT NEW LINKED REPRINT' : 'PRINT TARGETS',
    doing: 'Print targets',
    // Both texts keep the COPIES = 1 sentence, because two sheets printed from one PDF would carry
    // the same print-instance IDs.
    async send(entry) {
      await packs.print(entry);
      return sentText(
        'print',
        'The Android print dialog is open for the exact retained linked target PDF. COPIES = 1; create a new linked reprint for another physical copy.',
        'COPIES = 1; create a new linked reprint for another physical copy.',
      );
    },
  },
  {
    label: 'EXPORT TARGET PDF TO FILES',
    doing: 'Export target PDF',
    isPrimary: true,
    // A cancelled export is an ordinary result with its own sentence; only another status is
    // reported as exported.
    async send(entry) {
      const { status } = await packs.exportToFiles(entry);
      return status === 'cancelled'
        ? 'Export cancelled. The retained linked target PDF remains available in TallowVane.'
        : sentText(
            'export',
            'The retained linked target PDF was exported to the Files location you selected.',
          );
    },
  },
  {
    label: 'SHARE TARGET PDF',
    doing: 'Share target PDF',
    async send(entry) {
      await packs.share(entry);
      return sentText('share', 'The exact retained linked target PDF is open in the Android share sheet.');
    },
  },
];

/** Targets that know their run and their test point by the code on each. */
export function TargetPackPanel({ place }: PlaceProps<'run'>) {
  const { targetPrints } = useBench();
  // The lock alone governs the choices. The outputs add two conditions of their own: nothing is
  // running and nothing blocks the revision.
  const disabled = useIsLocked();
  const outcome = useOutcome('The linked target pack could not be prepared.');
  const { profile, revision, run, snapshot, acknowledgement: safetyAcknowledgement } = place;
  // An empty string means that the revision blocks nothing.
  const blocker = revisionBlocker({ ...place, safetyAcknowledgement });
  // A blocker takes precedence, and the notice of the run is asked for only when there is none.
  // That notice informs without disabling the outputs, since they test the blocker and not this
  // text.
  const notice = blocker || noticeOfRun(place);
  const last = lastPackOf(snapshot.artifacts, run);
  // The initializer runs on mounting only, so a pack retained later doesn't overwrite what the
  // user has chosen since. A change of run needs a fresh mount, which the export centre brings
  // about with its key.
  const [choices, setChoices] = useState(() => (last ? choicesOf(last) : INITIAL_TARGET_CHOICES));
  const { density, look, presetSizeMm, typed } = choices;
  const chips = { choices, disabled, onChange: setChoices };
  const chosen = chosenTargets(choices);
  // Null when no retained pack fits as the origin of a reprint. An earlier pack may exist all the
  // same, and the lineage line then says "first print in this look" instead of "for this run".
  const reprinted = reprintedPack(snapshot.artifacts, run, chosen);
  // Carries the chosen targets but not the reprint found above, which serves only the button label
  // and the lineage line.
  const entry = { profile, revision, run, ...chosen };
  // Placeholders for fields in which nothing is typed. The mark size follows density and preset,
  // so it changes with those chips, while both offsets show 0. None of these values is put into
  // the entry from here.
  const untyped = {
    aimingMarkSizeMm: untypedMarkSizeMm(density, presetSizeMm),
    poaToPoiOffsetXmm: 0,
    poaToPoiOffsetYmm: 0,
  };
  // The option "custom" is no key of the preset table, so it goes through changeLook with an empty
  // change instead of choosePreset. The measures are handed on as raw text, which leaves their
  // reading to typeMeasure and chosenTargets.
  return (
    <>
      <StandingNotice text={notice} />
      <ChargesSince place={place} />
      <OldSheets place={place} />
      <DensityChips {...chips} />
      <LdChoices
        caption="RETICLE-AWARE PRESET"
        disabled={disabled}
        onChoose={(preset) =>
          setChoices(preset === 'custom' ? changeLook(choices, {}) : choosePreset(choices, preset))
        }
        options={[...PRESETS, 'custom']}
        value={look.preset}
      />
      <MarkChips {...chips} />
      <ContrastChips
        {...chips}
        caption="CONTRAST AND COLOUR"
        labelOf={(contrast) => `${contrast.toUpperCase()} CONTRAST`}
      />
      <ColorChips {...chips} />
      <SwitchChips {...chips} gridLabel="CALIBRATED 10 MM GRID" />
      {MEASURES.map(([measure, label]) => (
        <LdInput
          disabled={disabled}
          key={measure}
          label={label}
          numeric
          onChangeText={(text) => setChoices(typeMeasure(choices, measure, text))}
          placeholder={String(untyped[measure])}
          value={typed[measure]}
        />
      ))}
      {last && <Text style={common.accent}>{`LAST PRINTED ${localTimeText(last.createdAt)}`}</Text>}
      <Text style={common.text}>{HOW_GROUPS_GET_IN}</Text>
      <QuietLine
        onStrong
        texts={[
          LINKED,
          `NEXT PACK LINEAGE: ${reprinted ? `reprint of ${reprinted.printBatchId}` : `first print ${last ? 'in this look' : 'for this run'}`}`,
        ]}
      />
      <DocumentOutputs
        buttons={buttonsOf(targetPrints, reprinted !== null)}
        disabled={disabled || outcome.doing !== null || blocker !== ''}
        entry={entry}
        outcome={outcome}
      />
    </>
  );
}
