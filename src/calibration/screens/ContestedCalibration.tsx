/*
 * Shows a notice with two buttons as long as the document holds a contested calibration, and
 * nothing otherwise. One button takes the earlier values back through `decide` or, where there is
 * no `retake`, opens the load’s form; the other confirms the present answer in the document.
 */
import { View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { withConfirmed } from '../../records/called-right';
import { createFormRequests } from '../../records/form-requests';
import { ignoreSecondTap } from '../../shared/second-tap';
import { Button, buttonStyles } from '../../ui/Button';
import { TopNotice } from '../../ui/TopNotice';
import { createCalibration } from '../calibration';
import { contestedCalibration } from '../proposals/contested-calibration';

/** Two phones have decided differently on what somebody shoots with: over every page of each, until it is settled on one of them. */
export function ContestedCalibration() {
  const { documents } = useCore();
  const { decide } = useSubject(createCalibration);
  const { open } = useSubject(createFormRequests);
  const contested = useDocument(contestedCalibration);
  // The hooks stand above this return, as React needs the same ones on each render.
  if (!contested) return null;
  const { answer, text, now, before, proposal, retake } = contested;
  // The second tap is shut out before the update: once nothing is contested, the notice goes, and
  // that tap would land on what lay beneath it.
  function keep() {
    ignoreSecondTap();
    documents.update(withConfirmed([answer]));
  }
  return (
    <TopNotice text={text}>
      <View style={buttonStyles.buttonRow}>
        <Button
          label={retake ? `USE ${before}` : 'OPEN THE LOAD'}
          onPress={() =>
            retake ? decide(retake, proposal, '') : open({ kind: 'load', id: proposal.baseProfile.loadId })
          }
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        <Button label={`KEEP ${now}`} onPress={keep} style={buttonStyles.buttonGrow} variant="secondary" />
      </View>
    </TopNotice>
  );
}
