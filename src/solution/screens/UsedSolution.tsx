import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { createCalibration } from '../../calibration/calibration';
import type { UsedSolutionShotEvent } from '../../calibration/ledger/ledger-types';
import { effectiveObservationForShot } from '../../calibration/ledger/shot-results';
import { shotOfSolution } from '../../calibration/shots/mistake';
import { createResultRequests } from '../../calibration/shots/result-requests';
import { firedAtText } from '../../calibration/shots/shot-texts';
import { useDocument, useSubject } from '../../core/core-context';
import { inWords } from '../../shared/words';
import { sheetsAtHand } from '../../targets/calibration/last-printed';
import { createTargets } from '../../targets/targets';
import { Button, buttonStyles } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { Field } from '../../ui/Field';
import { textStyles } from '../../ui/styles/text';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { plannedSheetId, recommendedDial } from '../record-used-solution';
import { createSolution } from '../solution';
import { useCard } from './use-card';

interface UsedSolutionProps {
  solution: BallisticSolution;
  canBeUsed: boolean;
}

/** Keeps the solution as fired, once; then leads on to the result of that shot. */
export function UsedSolution({ solution, canBeUsed }: UsedSolutionProps) {
  const shot = useDocument(({ calibration }) => shotOfSolution(calibration, solution));
  return (
    <View style={styles.box}>
      <Text accessibilityRole="header" style={styles.title}>
        I USED THIS SOLUTION
      </Text>
      {shot ? <RecordedShot shot={shot} /> : <DialEntry canBeUsed={canBeUsed} solution={solution} />}
    </View>
  );
}

const DIALS = [
  ['elevation', 'Actual elevation dial'],
  ['wind', 'Actual wind dial'],
] as const;

/** Asks for the dial that was really set. */
function DialEntry({ solution, canBeUsed }: UsedSolutionProps) {
  const { enterDial, recordUsedSolution } = useSubject(createSolution);
  const dial = useCard().dial ?? recommendedDial(solution);
  return (
    <>
      <Text style={textStyles.smallMutedOnDark}>
        Enter the actual initial turret dials, then preserve this exact calculation before moving to another
        target. Positive elevation is UP; positive wind is RIGHT.
      </Text>
      {DIALS.map(([turret, label]) => (
        <Field
          isNumber
          key={turret}
          label={label}
          onChangeText={(text) => enterDial({ [turret]: text })}
          onStrong
          suffix="signed clicks"
          value={dial[turret]}
        />
      ))}
      <SheetBeingShot />
      <Button
        disabled={!canBeUsed}
        label="I USED / SHOT THIS SOLUTION"
        onPress={recordUsedSolution}
        onStrong
      />
    </>
  );
}

/** The photo of the shot will be looked for on this sheet. */
function SheetBeingShot() {
  const { inUse } = useSubject(createTargets);
  const sheet = useStore(inUse);
  const plannedId = useDocument(plannedSheetId);
  const printed = useDocument(({ targetPhotoWorkspace }) => targetPhotoWorkspace.printedTargets);
  if (plannedId) {
    return (
      <Text style={textStyles.smallMutedOnDark}>
        Sheet being shot: {plannedId}, as planned for this distance.
      </Text>
    );
  }
  if (printed.length === 0) return null;
  const atHand = sheetsAtHand(printed);
  const sheets = atHand.some(({ targetId }) => targetId === sheet.targetId) ? atHand : [sheet, ...atHand];
  return (
    <DropdownField
      choices={sheets.map(({ targetId, mode, paperSize }) => ({
        value: targetId,
        // On a narrow screen the line breaks behind the id.
        label: `${targetId} · ${inWords(`${mode} · ${paperSize}`).replaceAll(' ', '\u00a0')}`,
      }))}
      label="Sheet being shot"
      onChange={(chosen) => inUse.setState(sheets.find(({ targetId }) => targetId === chosen)!, true)}
      onStrong
      value={sheet.targetId}
    />
  );
}

function RecordedShot({ shot }: { shot: UsedSolutionShotEvent }) {
  const { recordMistake } = useSubject(createCalibration);
  const { enterResult } = useSubject(createResultRequests);
  const hasResult = useDocument(({ calibration }) => !!effectiveObservationForShot(calibration, shot.id));
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  return (
    <>
      <Text style={textStyles.smallMutedOnDark}>
        Dialled: elevation {elevationClicks} clicks · wind {windClicks} clicks. Calculate again to record
        another shot.
      </Text>
      <Button disabled label={`RECORDED ${firedAtText(shot)}`} onPress={() => {}} onStrong />
      {!hasResult && (
        <View style={buttonStyles.buttonRow}>
          <Button label="ENTER RESULT" onPress={() => enterResult(shot.id)} style={buttonStyles.buttonGrow} />
          <Button
            label="RECORDED BY MISTAKE"
            onPress={() => recordMistake(shot)}
            onStrong
            style={buttonStyles.buttonGrow}
            variant="secondary"
          />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  box: { borderColor: colors.borderOnStrong, borderRadius: 12, borderWidth: 1, gap: 12, padding: 14 },
  title: { ...strong(14, 0.8), color: colors.accentOnStrong },
});
