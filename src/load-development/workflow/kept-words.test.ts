import { expect, test } from 'vitest';
import { roundCharges } from '../model/plans/round-charge';
import { bulletName } from '../model/plans/workspace';
import { createReadyPlan } from '../model/testing/plan-fixture';
import { doubtfulWords } from './kept-words';
import { knownOfRounds } from './published-by-plans';

test('all words that are saved together are asked about at once, and what the app makes of them isn’t', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const record = {
    title: 'Up to 44 gr',
    copy: 'Branch: Up to 44 gr',
    notes: 'Then 45 gr',
    qrPayload: 'LD1|0UNUU50|W3G',
    publishedDataReference: 'Kestrel Handbook 2024, s. 44',
  };
  const asked = doubtfulWords(
    [{ record }],
    [],
    () => rounds,
    {},
    () => false,
  );
  expect(asked.map(({ text }) => text)).toEqual(['Up to 44 gr', 'Then 45 gr']);
});

test('whatever is written of rounds is read alike, wherever it stands', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const [{ point }] = rounds as [(typeof rounds)[0]];
  const places: ((text: string) => object)[] = [
    (title) => ({ title }),
    (name) => ({ steps: [{ name, testPoints: [] }] }),
    (instructions) => ({ instructions }),
    (note) => ({ note }),
    (notes) => ({ results: [{ notes, testPointId: point.id }] }),
    (userInterpretation) => ({ userInterpretation }),
  ];
  const asked = (text: string) =>
    places.filter(
      (place) =>
        doubtfulWords(
          [{ record: place(text) }],
          [],
          () => rounds,
          {},
          () => false,
        ).length > 0,
    ).length;
  for (const text of [
    'Seating, all with 45',
    '45 N 150, seating',
    'N 150 44,5',
    'Sind 45 drin',
    '45,2',
    '44',
  ])
    expect([text, asked(text)]).toEqual([text, places.length]);
  for (const text of [
    'Seating 20 to 45 thou',
    '45 rounds at 24 °C',
    'Winter 24',
    '12.12.2026, 08:45',
    '168 SMK',
  ])
    expect([text, asked(text)]).toEqual([text, 0]);
});

test('a load is called after its bullet, whose maker may make powder, and is read beside its own charge alone', () => {
  const { profile: own, plan, revision } = createReadyPlan();
  const projectile = { ...own.projectile, manufacturer: 'Norvik', model: 'Target' };
  const profile = { ...own, projectile };
  const { rifle } = own;
  const said = {
    ...{ planId: 'friend', plan: 'Friend', loadId: 'theirs', rifleId: rifle.id, cartridge: rifle.calibre! },
    ...{ bullet: 'Target', bulletWeightGrains: 140, powder: 'Norvik 545', mostGrains: 41.7 },
  };
  const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], elsewhere: [said] };
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const asked = (name: string, at: number, member = 'name') =>
    doubtfulWords(
      [{ record: { [member]: name, provenance: { testPointId: rounds[at]!.point.id } } }],
      [],
      () => rounds,
      knownOfRounds(profile, snapshot, revision),
      () => false,
    )[0]?.doubt;
  expect([0, 1, 2].map((at) => asked(bulletName(projectile), at))).toEqual([undefined, undefined, undefined]);
  expect(asked('All Norvik', 2)).toBeUndefined();
  expect(asked('Filled with Norvik 545', 2, 'brass')).toContain('do not load or fire 42 gr');
});

test('digits of an id beside a powder are no charge, and those beside it are', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const asked = (text: string) =>
    doubtfulWords(
      [{ record: { overrules: [text] } }],
      [],
      () => rounds,
      {},
      () => false,
    )[0]?.text;
  const id = '379cbd48-81c9-4344-a894-9d9bc57832c6';
  expect(asked(`${id} N 150`)).toBeUndefined();
  expect(asked(`${id} N 150 48 gr`)).toBe('N 150 48 gr');
});
