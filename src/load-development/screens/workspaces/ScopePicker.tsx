/*
 * Settles which rifle and bullet a workspace is opened for. The choices are worked out from the
 * document together with the plans and profiles of the workbench; what was tapped here comes
 * first, then the pair in use, then a sole candidate. The bullets follow from the rifle, and where
 * there are none the screen leads to the form that can mend it. Choosing and opening wait while
 * the bench is locked or the owner's records may still arrive.
 */
import { useMemo, useState } from 'react';
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { misfitsOfRifle } from '../../../records/active-pair';
import { createFormRequests } from '../../../records/form-requests';
import { BULLET_WEIGHT } from '../../../records/forms/needed-facts';
import { nameAmong } from '../../../records/name-among';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOneOfMany } from '../../../ui/strong/LdChoices';
import { LdEmpty, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentRifle } from '../../model/records/plan-types';
import {
  developmentProjectiles,
  developmentRifles,
  loadsWithoutWeight,
  pairInUse,
  projectileLabel,
  withWorkspaces,
} from '../../workbench/desks/choices';
import { areRecordsToCome } from '../../workbench/desks/server/owner-restore';
import { otherBarrelOf } from '../../workflow/barrels';
import { RestoreArchive } from '../archive/RestoreArchive';
import { useBench, useIsLocked, useWorkbench, useWorkbenchState } from '../bench-context';
import { Fold } from '../Fold';
import { RestoreProgress } from './RestoreProgress';

const ONE_PAIR =
  'Each workspace belongs to one exact rifle and projectile. IDs and scope checks stay attached to every saved plan, run, target, and result.';
const NO_RIFLE = 'Add a rifle in My Workspace before creating a load-development workspace.';
const NO_PROJECTILE =
  'No projectile profile is attached to this rifle. Add the exact manufacturer/model/weight under this rifle first.';

const noWeight = (load: string) =>
  `“${load}” doesn’t say what its bullet weighs. Enter that to develop a load with it.`;

/** Nobody is asked to choose where there is no choice. */
const onlyOne = <Item,>(items: readonly Item[]): Item | undefined =>
  items.length === 1 ? items[0] : undefined;

/** A workspace may outlive its rifle. */
function rifleLabel(rifle: DevelopmentRifle | undefined, document: LocalData): string {
  // The rifle's record in the document gives the name where it still exists; otherwise the name
  // kept with the workspace has to do. Missing parts are dropped, so a rifle without a calibre
  // shows no trailing dot.
  const stored = document.rifles.find(({ id }) => id === rifle?.id);
  const name = stored ? nameAmong('rifle', stored, document) : rifle?.name;
  return [name, rifle?.calibre].filter(Boolean).join(' · ');
}

/** Chooses the rifle and the bullet that a load is developed for. It begins with what is shot at present. */
export function ScopePicker() {
  const { do: bench } = useWorkbench();
  const { open } = useSubject(createFormRequests);
  // What the owner has developed already may be on its way.
  const isFetching = useStore(useBench().ownerRestore, areRecordsToCome);
  // Records still on their way could change the choices, so they lock the picker just as the
  // bench's own lock does. The archive fold at the end is left out for that time too.
  const isLocked = useIsLocked() || isFetching;
  const profiles = useWorkbenchState(({ snapshot }) => snapshot.profiles);
  const plans = useWorkbenchState(({ snapshot }) => snapshot.plans);
  const document = useDocument((latest) => latest);
  const { rifles, projectiles } = useMemo(
    () =>
      withWorkspaces(
        developmentRifles(document),
        developmentProjectiles(document, { plans, profiles }),
        profiles,
      ),
    [document, plans, profiles],
  );
  // Empty means that nothing was tapped yet. The pair in use is therefore not copied into the
  // state, and the selection follows it until somebody chooses.
  const [rifleId, setRifleId] = useState('');
  const [projectileKey, setProjectileKey] = useState('');

  const inUse = useMemo(() => pairInUse(document, { plans, profiles }), [document, plans, profiles]);
  // A tapped rifle wins over the one in use. If neither is among the choices, a single rifle is
  // taken by itself, but with two or more none is selected and the last button stays disabled.
  const rifle = rifles.find(({ id }) => id === (rifleId || inUse.rifleId)) ?? onlyOne(rifles);
  const fitting = projectiles.filter((projectile) => projectile.rifleId === rifle?.id);
  // The bullet in use counts only for the rifle in use. For another rifle with three bullets this
  // is false, no key matches and nothing is selected; with one bullet, that one is taken.
  const wantedKey = projectileKey || (rifle?.id === inUse.rifleId && inUse.projectileKey);
  const projectile = fitting.find(({ key }) => key === wantedKey) ?? onlyOne(fitting);
  // The first load of this rifle whose bullet has no weight. It is told even where other bullets
  // fit, but its button is the primary one only when none do.
  const unweighed = useMemo(
    () => loadsWithoutWeight(document, { plans, profiles }).find((load) => load.rifleId === rifle?.id),
    [document, plans, profiles, rifle?.id],
  );
  // Looked up only when no bullet fits, and only the first misfit is told. Its toMend is the form
  // request itself, so the button leads to the rifle or the load that needs mending.
  const [misfit] = rifle && fitting.length === 0 ? misfitsOfRifle(document, rifle.id) : [];
  // Changes only the label: a known and a new pair are both handed to openWorkspace.
  const isKnown = profiles.some(
    (profile) => profile.rifle.id === rifle?.id && profile.projectile.key === projectile?.key,
  );

  // Gives an empty text for a key that is not among the bullets of the selected rifle. If the pair
  // has a workspace that otherBarrelOf finds a barrel for, that barrel's first name is added after
  // the bullet.
  function labelOf(wanted: string): string {
    const each = fitting.find(({ key }) => key === wanted);
    if (!each) return '';
    const workspace = profiles.find(
      ({ rifle: { id }, projectile }) => id === each.rifleId && projectile.key === wanted,
    );
    const barrel = workspace && otherBarrelOf(workspace, document);
    return [projectileLabel(each, fitting, document), barrel?.names[0]].filter(Boolean).join(' · ');
  }

  function chooseRifle(id: string) {
    setRifleId(id);
    // The key was chosen for the rifle before. If it stayed, going back to the rifle in use would
    // look for the other rifle's bullet instead of the one in use.
    setProjectileKey('');
  }

  // A load without a bullet weight is told in place of a misfit, never beside it. The list of
  // bullets is keyed by the rifle, so it is built anew when the rifle changes.
  return (
    <>
      <LdSection eyebrow="WORKSPACE SCOPE" title="Choose rifle and projectile">
        <RestoreProgress />
        <QuietLine onStrong texts={[ONE_PAIR]} />
        <Text style={common.subheading}>1. RIFLE</Text>
        {rifles.length === 0 ? (
          <>
            <LdEmpty>{NO_RIFLE}</LdEmpty>
            <LdButton label="GO TO MY RIFLES" onPress={() => open({ kind: 'rifle' })} primary />
          </>
        ) : (
          <LdOneOfMany
            disabled={isLocked}
            labelOf={(id) =>
              rifleLabel(
                rifles.find((each) => each.id === id),
                document,
              )
            }
            onChoose={chooseRifle}
            options={rifles.map(({ id }) => id)}
            value={rifle?.id ?? ''}
          />
        )}
        <Text style={common.subheading}>2. PROJECTILE FOR THIS RIFLE</Text>
        {!rifle && (
          <Text style={common.muted}>
            Select a rifle first. Projectiles from other rifles are never shown here.
          </Text>
        )}
        {unweighed && (
          <>
            <LdEmpty>{noWeight(nameAmong('load', unweighed, document))}</LdEmpty>
            <LdButton
              label="ENTER ITS BULLET"
              onPress={() => open({ kind: 'load', id: unweighed.id, missingFact: BULLET_WEIGHT })}
              primary={fitting.length === 0}
            />
          </>
        )}
        {rifle && fitting.length === 0 && !unweighed && (
          <>
            <LdEmpty>{misfit ? `${misfit.title}. ${misfit.message}` : NO_PROJECTILE}</LdEmpty>
            <LdButton
              label={misfit && misfit.toMend.kind === 'rifle' ? 'GO TO MY RIFLES' : 'GO TO MY LOADS'}
              onPress={() => open(misfit ? misfit.toMend : { kind: 'load', rifleId: rifle.id })}
              primary
            />
          </>
        )}
        <LdOneOfMany
          disabled={isLocked}
          key={rifle?.id}
          labelOf={labelOf}
          onChoose={setProjectileKey}
          options={fitting.map(({ key }) => key)}
          value={projectile?.key ?? ''}
        />
        {rifle && fitting.length > 0 && (
          <LdButton
            compact
            label="ADD ANOTHER BULLET"
            onPress={() => open({ kind: 'load', rifleId: rifle.id })}
          />
        )}
        <LdButton
          disabled={isLocked || !rifle || !projectile}
          label={isKnown ? 'OPEN THIS WORKSPACE' : 'START THIS WORKSPACE'}
          onPress={() => rifle && projectile && bench.openWorkspace(rifle, projectile)}
          primary
        />
      </LdSection>
      {!isFetching && (
        <Fold summary="From a .quenload.zip file of this account" title="BRING IN A WORKSPACE">
          <RestoreArchive profile={null} />
        </Fold>
      )}
    </>
  );
}
