import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import { normalizeComponents } from '../../../records/repair/component';
import { normalizeRifles } from '../../../records/repair/rifle';
import { drivenOf } from '../../../records/rounds/former-recipes';
import type { DevelopmentPlan, DevelopmentProjectile } from '../../model/records/plan-types';
import { createWorkspace } from '../../model/testing/plan-fixture';
import {
  developmentProjectiles,
  developmentRifles,
  loadsOfWorkspace,
  loadsWithoutWeight,
  pairInUse,
  projectileLabel,
} from './choices';

const none = { plans: [], profiles: [] };

test('a workspace waits for its rifle’s calibre, and never keeps the words for a missing one', () => {
  const rifles = normalizeRifles([{ name: 'Tikka' }, { name: 'Howa', caliber: '.308 Win' }]);
  const chosen = developmentRifles({ ...createDefaultData(), rifles });
  expect(chosen.map(({ calibre }) => calibre)).toEqual([null, '.308 Win']);
});

test('development begins with the active load’s projectile, also where that load came of a workspace', () => {
  const profile = createWorkspace();
  const plan = { id: 'plan-1', rifleProjectileProfileId: profile.id } as DevelopmentPlan;
  const accepted = { ...exampleLoad, id: 'accepted', acceptedLoadProvenance: { planId: plan.id } };
  const document = {
    ...createDefaultData(),
    rifles: [exampleRifle],
    loads: [exampleLoad, accepted],
    activeRifleId: exampleRifle.id,
  };
  const keyFor = (activeLoadId: string) =>
    pairInUse({ ...document, activeLoadId }, { plans: [plan], profiles: [profile] }).projectileKey;
  expect([exampleLoad.id, accepted.id, ''].map(keyFor)).toEqual([
    developmentProjectiles(document, none)[0]?.key,
    profile.projectile.key,
    undefined,
  ]);
});

test('what a workspace’s bullet is shot with is the load in use or the latest, also one that came of a plan, but none that has another bullet by now', () => {
  const profile = createWorkspace();
  const plan = { id: 'plan-1', rifleProjectileProfileId: profile.id } as DevelopmentPlan;
  const { key } = profile.projectile;
  const own = { ...exampleLoad, id: key, rifleId: profile.rifle.id, createdAt: '2026-05-01T08:00:00.000Z' };
  const winner = { ...own, id: 'winner', acceptedLoadProvenance: { planId: plan.id } };
  const former = { ...drivenOf(own), until: '2026-06-01T08:00:00.000Z' };
  const remade = { ...winner, id: 'remade', bullet: 'Soft point', formerRecipes: [former] };
  const idsWith = (lastLoad: string) =>
    loadsOfWorkspace(
      profile,
      {
        ...createDefaultData(),
        loads: [own, winner, remade],
        lastLoads: { [profile.rifle.id]: lastLoad },
      },
      { plans: [plan], profiles: [profile] },
    ).map(({ id }) => id);
  expect([key, 'winner', 'remade'].map(idsWith)).toEqual([
    [key, 'winner'],
    ['winner', key],
    ['winner', key],
  ]);
});

test('an accepted load that was imported with its rifle can be developed further', () => {
  const profile = createWorkspace();
  const plan = { id: 'plan-1', rifleProjectileProfileId: profile.id } as DevelopmentPlan;
  const accepted = { ...exampleLoad, acceptedLoadProvenance: { planId: plan.id } };
  const developedFor = (rifleId: string) =>
    developmentProjectiles(
      {
        ...createDefaultData(),
        rifles: [{ ...exampleRifle, id: rifleId }],
        loads: [{ ...accepted, rifleId }],
      },
      { plans: [plan], profiles: [profile] },
    );
  expect(developedFor(profile.rifle.id)).toEqual([]);
  expect(developedFor('imported')).toHaveLength(1);
});

test('a bullet that was typed for two loads is told apart by their names', () => {
  const loads = [
    { ...exampleLoad, id: 'a', name: 'Spring', bullet: 'Match' },
    { ...exampleLoad, id: 'b', name: 'Autumn', bullet: 'Match' },
    { ...exampleLoad, id: 'c', name: 'Hunt', bullet: 'Soft point' },
  ].map((load) => ({ ...load, bulletWeightGrains: 140 }));
  const document = { ...createDefaultData(), rifles: [exampleRifle], loads };
  const projectiles = developmentProjectiles(document, none);
  expect(projectiles.map((projectile) => projectileLabel(projectile, projectiles, document))).toEqual([
    'Match 140 gr · Spring',
    'Match 140 gr · Autumn',
    'Soft point 140 gr',
  ]);
});

test('a load that doesn’t say what its bullet weighs is none to develop yet, and is told', () => {
  const loads = [
    { ...exampleLoad, id: 'a', bulletWeightGrains: 0 },
    { ...exampleLoad, id: 'b', bulletWeightGrains: 140 },
  ];
  const document = { ...createDefaultData(), rifles: [exampleRifle], loads };
  expect(developmentProjectiles(document, none).map(({ weightGrains }) => weightGrains)).toEqual([140]);
  expect(loadsWithoutWeight(document, none).map(({ id }) => id)).toEqual(['a']);
});

test('bullets of one name and several weights are as many projectiles', () => {
  const component = normalizeComponents([{ id: 'match', categoryCode: 'projectile', name: 'Match' }]);
  const componentAttachments = [{ role: 'projectile', componentId: 'match', attachedAt: '' }];
  const loads = [168, 175, 175, 168].map((bulletWeightGrains, i) => ({
    ...exampleLoad,
    id: `load ${i}`,
    bulletWeightGrains,
    componentAttachments,
  }));
  const document = { ...createDefaultData(), rifles: [exampleRifle], components: component, loads };
  const known = (projectiles: DevelopmentProjectile[]) =>
    projectiles.map(({ key, weightGrains }) => [key, weightGrains]);
  expect(known(developmentProjectiles(document, none))).toEqual([
    ['match', 168],
    ['load 1', 175],
  ]);
});

test('the same bullet is developed anew for another barrel', () => {
  const load = { ...exampleLoad, id: 'load' };
  const workspace = createWorkspace();
  const profile = {
    ...workspace,
    rifle: { ...workspace.rifle, id: exampleRifle.id, calibre: '.300 Blk' },
    projectile: { ...workspace.projectile, key: 'load' },
  };
  const keyWith = (isSame: boolean) => {
    const cartridgeAnswers = [{ names: ['.300 Blk', exampleRifle.caliber] as [string, string], isSame }];
    const document = {
      ...createDefaultData(),
      rifles: [{ ...exampleRifle, cartridgeAnswers }],
      loads: [load],
    };
    return developmentProjectiles(document, { plans: [], profiles: [profile] })[0]?.key;
  };
  expect([true, false].map(keyWith)).toEqual(['load', `load ${load.cartridge}`]);
});

test('a part that got the name of another one has its plans', () => {
  const workspace = createWorkspace();
  const components = normalizeComponents(
    ['theirs', 'own'].map((id) => ({ id, categoryCode: 'projectile', name: 'Match' })),
  );
  const [rifleId, weight] = [exampleRifle.id, exampleLoad.bulletWeightGrains];
  const profile = {
    ...workspace,
    rifle: { ...workspace.rifle, id: rifleId, calibre: exampleRifle.caliber },
    projectile: { ...workspace.projectile, key: 'theirs', weightGrains: weight },
  };
  const componentAttachments = [{ role: 'projectile', componentId: 'own', attachedAt: '' }];
  const keyBeside = (profiles: (typeof profile)[]) => {
    const loads = [{ ...exampleLoad, componentAttachments }];
    const document = { ...createDefaultData(), rifles: [exampleRifle], components, loads };
    return developmentProjectiles(document, { plans: [], profiles })[0]?.key;
  };
  expect(keyBeside([profile])).toBe('theirs');
  const own = { ...profile, projectile: { ...profile.projectile, key: 'own' } };
  expect(keyBeside([profile, own])).toBe('own');
});
