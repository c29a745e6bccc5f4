import { View } from 'react-native';
import { useDocument, useSubject } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { createFormRequests } from '../../../records/form-requests';
import { roundTo } from '../../../shared/numbers';
import { withChosenUnits } from '../../../shared/units-in-text';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { testedLoadOf } from '../../model/accepted-load/cabinet-load';
import { confirmedLoads } from '../../model/accepted-load/same-rounds';
import { velocityAt } from '../../model/analysis/told-velocities';
import type { Places } from '../../workbench/place';
import { entriesWithLot } from '../../workflow/loaded-lots';
import { useChosenUnits } from '../chosen-units';

/** What a confirmation measured, where its load has another velocity or none, and the way to take that over. */
export function ConfirmedVelocities({ place }: { place: Places['step'] }) {
  const { analysis, revision, step, snapshot } = place;
  const loads = useDocument((document) => document.loads);
  const units = useChosenUnits();
  const { open } = useSubject(createFormRequests);
  if (!analysis) return null;
  return confirmedLoads(revision, step, snapshot).map(({ testPointId, load: accepted }) => {
    const load = testedLoadOf(accepted, loads);
    const { measured } = velocityAt(testPointId, analysis, snapshot);
    if (!measured || !load || !isPersonalItemVisible(load)) return null;
    const known = roundTo(load.muzzleVelocityFps, 1);
    if (known === measured.fps) return null;
    const before = known ? `has ${known} fps until now` : 'has no velocity yet';
    return (
      <View key={testPointId} style={{ gap: 8 }}>
        <LdNotice>
          {withChosenUnits(`“${load.name}” ${before}. These shots gave ${measured.fps} fps.`, units)}
        </LdNotice>
        <LdButton
          label="TAKE THE NEW VELOCITY"
          onPress={() =>
            open({ kind: 'load', id: load.id, entries: entriesWithLot(load, measured, snapshot) })
          }
          primary={!known}
        />
      </View>
    );
  });
}
