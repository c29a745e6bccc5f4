import { useMemo } from 'react';
import { Text } from 'react-native';
import { useCore, useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { measuredVelocityText } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { withUnconfirmed } from '../called-right';
import { createFormRequests } from '../form-requests';
import type { LoadProfile } from '../record-types';
import { checkVelocity } from '../velocity/check-velocity';
import { answersOnVelocity, openVelocity, saidOfItsBarrel } from '../velocity/open-velocity';
import { useDeveloped } from './RetoldVelocity';
import { ShotWithThisBarrel } from './ShotWithThisBarrel';
import { recordStyles } from './styles';

interface VelocityCheckProps {
  load: LoadProfile;
  /** As the page draws it: a hidden one has no need of years of sessions. */
  document: LocalData;
}

/** Why a load's velocity may not hold, where the load is shown or changed, until its owner has said that it does. */
export function VelocityCheck({ load, document }: VelocityCheckProps) {
  const core = useCore();
  const { open: openForm } = useSubject(createFormRequests);
  const developed = useDeveloped(load.id);
  const open = openVelocity(load, document, developed);
  const said = <ShotWithThisBarrel said={saidOfItsBarrel(load, document, developed)} />;
  const { measured, retold } = developed;
  const { rifles, chronographSessions, confirmedChanges, settings } = document;
  const answers = useMemo(
    () =>
      open
        ? []
        : answersOnVelocity(
            load,
            { rifles, chronographSessions, confirmedChanges, settings },
            { measured, retold },
          ),
    [open, load, rifles, chronographSessions, confirmedChanges, settings, measured, retold],
  );
  if (!open) {
    return (
      <>
        {answers.length > 0 && (
          <>
            <Text style={textStyles.smallMuted}>
              {`You were asked about this velocity, and said that ${measuredVelocityText(load.muzzleVelocityFps, settings)} is right.`}
            </Text>
            <Button
              label="SAID BY MISTAKE"
              onPress={() => core.documents.update(withUnconfirmed(answers))}
              variant="ghost"
            />
          </>
        )}
        {said}
      </>
    );
  }
  return (
    <>
      <Text style={recordStyles.warning}>{withChosenUnits(open.text, document.settings)}</Text>
      <Button
        label="CHECK ITS VELOCITY"
        onPress={() => checkVelocity(core, open, openForm)}
        variant="ghost"
      />
      {said}
    </>
  );
}
