import { Text } from 'react-native';
import { useDocument, useSubject } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { createFormRequests } from '../../../records/form-requests';
import { knownOfBullet } from '../../../records/forms/load-form';
import { nameAmong } from '../../../records/names/name-among';
import { entriesOfMeasured } from '../../../records/velocity/retold-velocities';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { velocityAt } from '../../model/analysis/told-velocities';
import { bulletName } from '../../model/plans/workspace';
import { loadsOfWorkspace } from '../../workbench/desks/choices';
import { usePlace } from '../bench-context';
import { emptyForm, type Selection, testedValues } from './accepted-load-form';

const NO_RECIPE =
  'These rounds are factory ammunition: there is no recipe to accept. Your loads keep them by their name, bullet and velocity.';

/** Where the rounds of a choice are bought, they stand among the loads without a powder, or come there. */
export function BoughtRounds({ selection }: { selection: Selection }) {
  const { open } = useSubject(createFormRequests);
  const { snapshot } = usePlace();
  const { profile, analysis } = selection;
  const document = useDocument((latest) => latest);
  const ofBullet = loadsOfWorkspace(profile, document, snapshot);
  const bought = ofBullet.find((load) => isPersonalItemVisible(load) && !load.powderChargeGrains);
  const like = bought ?? ofBullet[0];
  const { measured } = velocityAt(testedValues(selection).point?.id ?? null, analysis, snapshot);
  const velocity = measured && entriesOfMeasured(measured);
  const known = like && knownOfBullet({ ...like, bcG7: 0, publishedBcG7: 0 }, document);
  return (
    <LdSection eyebrow="OWNER ACCEPTANCE" title="Shoot with these rounds">
      <Text style={common.text}>{NO_RECIPE}</Text>
      {bought && (
        <LdButton
          label={`OPEN ${nameAmong('load', bought, document)}`}
          onPress={() => open({ kind: 'load', id: bought.id, entries: velocity })}
          primary
        />
      )}
      <LdButton
        label="ADD THEM AS A NEW LOAD"
        onPress={() =>
          open({
            kind: 'load',
            rifleId: profile.rifle.id,
            entries: {
              ...known,
              ...velocity,
              name: emptyForm(selection, document.loads).name,
              bullet: like?.bullet ?? bulletName(profile.projectile),
              weight: String(profile.projectile.weightGrains),
            },
          })
        }
        primary={!bought}
      />
    </LdSection>
  );
}
