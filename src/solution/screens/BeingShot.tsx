import { Text } from 'react-native';
import { useStore } from 'zustand';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isSameDistance } from '../../calibration/ledger/distances';
import { ROLE_MEANINGS } from '../../calibration/range-day/draft';
import { effectOnLoad } from '../../calibration/shots/entry/other-rounds';
import { useDocument, useSubject } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import { withFormerRecipe } from '../../records/rounds/former-recipes';
import { nowIso } from '../../shared/times';
import { distanceText } from '../../shared/units';
import { inWords } from '../../shared/words';
import { isTrackingSheet, NO_ZERO_FROM_TRACKING } from '../../targets/calibration/tracking-sheet';
import { createTargets } from '../../targets/targets';
import { DropdownField } from '../../ui/DropdownField';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { roundsFact } from '../earlier-day';
import { firingContext } from '../firing-context';
import { createRoundsBeingShot } from '../rounds-being-shot';
import {
  type HungSheet,
  offeredSheets,
  plannedRow,
  sealedRowText,
  sheetNote,
  sheetsFor,
} from '../sheet-being-shot';
import { createSolutionCard } from '../solution-card';
import { useBoxBeingShot, useOtherBoxBeingShot } from './use-box-being-shot';
import { useCard } from './use-card';
import { useCautionsNow } from './use-cautions-now';

export function RoundsBeingShot() {
  const { roundsSaid, sayRounds, whyAskedAgain } = useSubject(createRoundsBeingShot);
  const document = useDocument((now) => now);
  const asked = whyAskedAgain(document);
  const box = useBoxBeingShot();
  const other = useOtherBoxBeingShot();
  const ofBox = useCautionsNow().find(({ batchId }) => batchId !== undefined && batchId === box?.id);
  const { calibratedRifle: rifle, calibratedLoad: load } = firingContext(document);
  if (!rifle || !load) return null;
  const said = { recipe: roundsSaid(document) };
  const [rounds] = roundsFact(document, { rifle, load }, nowIso(), said, 'Rounds being shot');
  if (!rounds) return null;
  const { key, ...field } = rounds;
  return (
    <>
      <DropdownField {...field} key={key} onChange={sayRounds} onStrong />
      {asked !== '' && <Text style={cardStyles.warning}>{asked}</Text>}
      {ofBox && <Text style={cardStyles.warning}>{ofBox.message}</Text>}
      {other && (
        <Text style={cardStyles.warning}>
          What rounds from this box hit {effectOnLoad(withFormerRecipe(load, other), load)}.
        </Text>
      )}
    </>
  );
}

const NO_SHEET = 'none';

/** The photo of the shot will be looked for on this sheet. Who has none left isn't asked. */
export function SheetBeingShot({ solution: { distanceM, loadId } }: { solution: BallisticSolution }) {
  const { sheetNow, nameSheet, shootBesidePlan } = useSubject(createSolutionCard);
  useStore(useSubject(createTargets).inUse);
  const { isBesidePlan = false } = useCard();
  const sheetId = useDocument((document) => sheetNow(document)?.targetId);
  const row = useDocument(plannedRow);
  const planned = useOtherBoxBeingShot() ? null : row;
  const isSealed = useDocument(sealedRowText) !== '';
  const calibration = useDocument((document) => document.calibration);
  const targetPhotoWorkspace = useDocument((document) => document.targetPhotoWorkspace);
  const settings = useDocument((document) => document.settings);
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const sheets = sheetsFor({ calibration, targetPhotoWorkspace }, distanceM);
  const isLeftHere = (hung: HungSheet) => hung.wasShot && isSameDistance(hung.distanceM!, distanceM);
  if (!planned && sheets.every(isLeftHere)) return null;
  const find = (id = '') => sheets.find(({ sheet }) => sheet.targetId === id)?.sheet;
  const named = find(sheetId);
  const others = offeredSheets(sheets).filter(({ sheet }) => sheet.targetId !== planned?.targetId);
  function choose(chosen: string) {
    const isPlanned = chosen === planned?.targetId;
    if (planned) shootBesidePlan(!isPlanned);
    if (!isPlanned) nameSheet(find(chosen) ?? null);
  }
  return (
    <>
      <DropdownField
        choices={[
          ...(planned
            ? [{ value: planned.targetId, label: `${planned.targetId}, as planned for this distance` }]
            : []),
          {
            value: NO_SHEET,
            label: planned ? 'No shot of the Range Day' : 'No TallowVane sheet',
          },
          ...others.map((hung) => ({
            value: hung.sheet.targetId,
            label: [sheetText(hung, settings), sheetNote({ rifles, loads }, loadId, hung)]
              .filter(Boolean)
              .join(' · '),
          })),
        ]}
        label="Sheet being shot"
        onChange={choose}
        onStrong
        value={planned && !isBesidePlan ? planned.targetId : (named?.targetId ?? NO_SHEET)}
      />
      {named && isTrackingSheet(named) && (!planned || isBesidePlan) && (
        <Text style={textStyles.smallMutedOnDark}>{NO_ZERO_FROM_TRACKING}</Text>
      )}
      {planned && (isBesidePlan || !isSealed) && (
        <Text style={textStyles.smallMutedOnDark}>
          {isBesidePlan
            ? 'The shot doesn’t count for the Range Day: its target here is still to be shot.'
            : `The shot counts as ${inWords(planned.evidenceRole)}: ${ROLE_MEANINGS[planned.evidenceRole]}.`}
        </Text>
      )}
    </>
  );
}

function sheetText(
  { sheet, printedForM, distanceM = printedForM }: HungSheet,
  settings: DocumentSettings,
): string {
  const { targetId, mode, paperSize } = sheet;
  const distance = distanceM === undefined ? [] : distanceText(distanceM, settings);
  // On a narrow screen the line breaks behind the id.
  const kind = inWords(`${mode} · ${paperSize}`).replaceAll(' ', '\u00a0');
  return [distance, targetId, kind].flat().join(' · ');
}
