import { afterEach, expect, test, vi } from 'vitest';
import { clickRadians, wholeClicks } from '../../ballistics/angles';
import { dialText } from '../../ballistics/dial-text';
import type { Unmeasured } from '../../ballistics/environment/provenance';
import { createDefaultData } from '../../document/defaults';
import { withLifecycleOf } from '../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { ownBesideCopy } from '../../records/profiles/own-beside-copy';
import { personalProfileCopy } from '../../records/profiles/profile-copy';
import { personalProfileExport } from '../../records/profiles/profile-export';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import { MEASURED } from '../testing/measured-entries';
import { createShooter, taken } from '../testing/outing';
import { dopeRecordCard, loadOfResult, recordFacts } from './dope-record-texts';
import { saveMistake } from './entry/mistake';
import type { ResultEntries } from './entry/result-entries';
import { saveShotResult, shotOfRecord, withSavedResult } from './entry/save-result';
import { askedRad } from './learned/read-sideways';
import { toldLedger } from './put-away';
import { dopeHistory, resultCard } from './result-cards';
import { countingDope, missingDope } from './sent-dope';
import { withWordOnZero } from './zero/word-on-zero';
import { zeroToSend } from './zero/zero-texts';

afterEach(() => void vi.useRealTimers());

const document = createDefaultData();
const inMil = { clickUnit: 'mil', clickValue: 0.1 } as const;

test('a record gives clicks only where its result counts, and the zero was shot', () => {
  const shooter = createShooter();
  const { rifle } = shooter;
  const shot = shooter.fire(100);
  const finish = (impactVertical: string) =>
    taken(saveShotResult(shooter.ledger, shot.id, { ...MEASURED, impactVertical }, shooter.now()));
  const [first, second] = [finish('-2'), finish('-3')];
  const beside = {
    ...document,
    rifles: [rifle],
    calibration: joinCalibrationLedgers(second.ledger, first.ledger),
  };
  const told = (data: typeof beside) =>
    [first, second].map(({ dopeRecord }) => [
      dopeRecordCard(dopeRecord!, data, rifle).title,
      recordFacts(dopeRecord!, data).join(' · '),
    ]);
  const counts = ['100 m confirmed', expect.stringMatching(/^\d cm LOW · centred by [\d.]+ UP/)];
  const isOther = [
    '100 m doesn’t count: two phones differ',
    expect.stringMatching(/^doesn’t count: two phones differ · \d cm LOW$/),
  ];
  expect(told(beside)).toEqual([counts, isOther]);
  // The way to correct it leads to its shot.
  expect([first, second].map(({ dopeRecord }) => shotOfRecord(beside, dopeRecord!.id))).toEqual([
    shot.id,
    shot.id,
  ]);
  const dopeRecords = [first, second].map(({ dopeRecord }) => dopeRecord!);
  // Until their owner has said which is right, neither is a confirmed one elsewhere.
  const sent = { ...beside, dopeRecords, loads: [shooter.load] };
  expect([countingDope(sent, rifle, shooter.load), zeroToSend(sent, rifle, shooter.load)]).toEqual([
    [],
    undefined,
  ]);
  expect(missingDope(sent, rifle, shooter.load)).toMatch(
    /^Two phones entered different results of the shot at 100 m .* this shot is not in the file\.$/,
  );
  const corrected = first.ledger.dopeObservations[0]!.id;
  const entries = { ...MEASURED, impactVertical: '-3' };
  const said = taken(saveShotResult(beside.calibration, shot.id, entries, shooter.now(), corrected));
  const settled = {
    ...sent,
    calibration: said.ledger,
    dopeRecords: [...withSavedResult(dopeRecords, said)],
  };
  expect([
    countingDope(settled, rifle, shooter.load).length,
    missingDope(settled, rifle, shooter.load),
  ]).toEqual([1, '']);
  expect(zeroToSend(settled, rifle, shooter.load)).toBeDefined();
  const rezeroed = { ...beside, rifles: [{ ...rifle, zeroDistanceM: 200 }] };
  expect(told(rezeroed)[0]![1]).toMatch(/ UP \/ 0 at 24 °C, 900 hPa, from the 100 m zero of that day$/);
  const settings = { ...document.settings, distanceUnit: 'yd' as const };
  const inYards = { ...rezeroed, loads: [shooter.load], settings };
  const [result] = dopeHistory(second.ledger, rifle.id, shooter.load.id);
  for (const text of [
    recordFacts(first.dopeRecord!, inYards).join(),
    dopeRecordCard(first.dopeRecord!, inYards, inYards.rifles[0]!).lines.join(),
    resultCard(result!, settings, inYards.rifles[0]!).lines.join(),
  ])
    expect(text).toMatch(/from the 109\.4\syd/);

  const sheet = { targetId: shot.targetId, mode: 'scope-tracking' as const, paperSize: 'a4' as const };
  const printedTargets = [{ ...sheet, templateVersion: '1', templateChecksum: '', qrPayload: '' }];
  const tracked = { ...beside, targetPhotoWorkspace: { ...document.targetPhotoWorkspace, printedTargets } };
  expect(told(tracked)[0]).toEqual(['100 m scope tracking', 'scope tracking · 2 cm LOW']);
});

test('clicks from before the scope was zeroed, or off, say so wherever they are told, and their day', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T12:00:00.000Z') });
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const { ledger, dopeRecord } = taken(
    saveShotResult(shooter.ledger, shot.id, { ...MEASURED, impactVertical: '-6' }, shooter.now()),
  );
  const { rifle, load } = shooter;
  const data = { ...document, rifles: [rifle], loads: [load], calibration: ledger };
  const told = ({ rifles, zeroings }: typeof data) => {
    const [now] = rifles as [typeof rifle];
    const [result] = dopeHistory(ledger, rifle.id, load.id);
    return [
      dopeRecordCard(dopeRecord!, { ...data, rifles, zeroings }, now).lines[0],
      recordFacts(dopeRecord!, { ...data, rifles, zeroings }).at(-1),
      resultCard(result!, document.settings, now, { zeroings }).lines.find((line) => /^Observed/.test(line)),
    ];
  };
  const all = (ending: RegExp) => [1, 2, 3].map(() => expect.stringMatching(ending));
  expect(told(data)).not.toContainEqual(expect.stringContaining('before'));
  expect(dopeRecordCard(dopeRecord!, data, rifle).lines[1]).toMatch(/^1 May( 2026)? \| /);

  // One out of a file has no shot here, and was stored later than it was fired.
  const copy = {
    ...dopeRecord!,
    id: 'copy',
    observedAt: '2026-04-02',
    createdAt: '2026-05-02T08:00:00.000Z',
  };
  const ofFile = {
    rifleId: rifle.id,
    loadId: '',
    zeroDistanceM: 100,
    at: '2026-05-02T08:00:01.000Z',
    isNew: true,
  };
  const { lines } = dopeRecordCard(copy, { ...data, zeroings: [ofFile] }, rifle);
  expect(lines).toEqual([expect.not.stringContaining('before'), expect.stringMatching(/^2 April/)]);

  const zeroed = withWordOnZero(data, shooter.calculate(300).solution, true);
  expect(told(zeroed)).toEqual(all(/, before the scope was zeroed on \d+ [A-Z][a-z]+( \d+)?$/));
  const remounted = { ...data, rifles: [{ ...rifle, remountedAt: '2026-05-03T08:00:00.000Z' }] };
  expect(told(remounted)).toEqual(all(/, before scope, barrel or mount was changed on 3 May( 2026)?$/));
});

test('a corrected result doesn’t count, though its record was taken out of Trash again', () => {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const enter = (ledger: typeof shooter.ledger, impactVertical: string, correctedId?: string) => {
    const entries = { ...MEASURED, impactVertical };
    return taken(saveShotResult(ledger, shot.id, entries, shooter.now(), correctedId));
  };
  const wrong = enter(shooter.ledger, '-20');
  const own = { ...wrong.dopeRecord!, notes: 'Windy', updatedAt: shooter.now() };
  const right = enter(wrong.ledger, '-2', wrong.ledger.dopeObservations[0]!.id);
  const mistake = taken(saveMistake(right.ledger, shot.id, shooter.now()));
  const counting = ({ ledger: calibration }: typeof right, records: Parameters<typeof withSavedResult>[0]) =>
    countingDope({ ...document, calibration, dopeRecords: [...records] }, shooter.rifle, shooter.load).map(
      ({ id }) => id,
    );

  const corrected = withSavedResult([own], right);
  expect(counting(right, corrected)).toEqual([right.dopeRecord!.id]);
  expect(counting(right, [right.dopeRecord!, own])).toEqual([right.dopeRecord!.id]);
  // The correction stands in the record of the wrong result.
  expect(counting(right, withSavedResult([wrong.dopeRecord!], right))).toEqual([own.id]);
  expect(counting(mistake, [right.dopeRecord!, own])).toEqual([]);
});

test('a record in a list says what would have centred it on both turrets', () => {
  const { rifle } = createShooter();
  const record = {
    rifleId: rifle.id,
    elevationMoa: 0,
    windMoa: -3.4377,
    impactVerticalCm: 0,
    impactHorizontalCm: 10,
  };
  const rifles = [{ ...rifle, ...inMil }];
  expect(recordFacts(record, { ...document, rifles })).toEqual(['10 cm RIGHT', 'centred by 0 / 10 LEFT']);
  // As on its own card: nobody can dial a part of a click.
  expect(recordFacts({ ...record, elevationMoa: 2.86 }, { ...document, rifles })[1]).toBe(
    'centred by 8 UP / 10 LEFT',
  );
  const settings = { ...document.settings, distanceUnit: 'yd' as const };
  expect(recordFacts(record, { ...document, rifles, settings })[0]).toBe('3.9\u00a0in RIGHT');
});

test.each(['+', '-'])(
  'half a click to either side (%s), no other clicks would have centred a shot',
  (side) => {
    const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
    const shot = shooter.fire(100);
    const halfCm = (clickRadians(shooter.rifle) / 2) * 10_000;
    const hit = { impactVertical: `${side}${halfCm}`, impactHorizontal: `${side}${halfCm}` };
    const saved = saveShotResult(shooter.ledger, shot.id, { ...MEASURED, ...hit }, shooter.now());
    const { dopeRecord } = shooter.take(saved);
    const data = { ...document, rifles: [shooter.rifle], calibration: shooter.ledger };
    const { elevationClicks, windClicks } = shot.actualInitialDial;
    const fired = dialText(elevationClicks, windClicks);
    expect(recordFacts(dopeRecord!, data).at(-1)).toContain(`centred by ${fired}`);
    expect(dopeRecordCard(dopeRecord!, data, shooter.rifle).lines.join()).toContain(`${fired} clicks`);
  },
);

test('a hit with a former scope is told in its clicks, too', () => {
  const shooter = createShooter();
  const { actualInitialDial: dial, id } = shooter.fire(400);
  const { dopeRecord } = shooter.take(
    saveShotResult(shooter.ledger, id, { ...MEASURED, impactVertical: '0' }, shooter.now()),
  );
  const rifles = [{ ...shooter.rifle, ...inMil, remountedAt: shooter.now() }];
  expect(recordFacts(dopeRecord!, { ...document, rifles, calibration: shooter.ledger })).toEqual([
    'dead centre',
    `dialled ${dial.elevationClicks} UP / 0 clicks of ¼ MOA`,
    expect.stringMatching(/^centred by \d+ UP \/ 0 clicks of 0\.1 MRAD at 24 °C/),
  ]);
});

test('clicks dialled to the centre stand among the others, and go with their record', () => {
  const shooter = createShooter();
  const shot = shooter.fire(300, undefined, '-4');
  const dialled = {
    ...MEASURED,
    method: 'dialled',
    finalElevationDial: '+20',
    finalWindDial: '-5',
  } as const;
  const save = (entries: ResultEntries, correctedId?: string) =>
    shooter.take(saveShotResult(shooter.ledger, shot.id, entries, shooter.now(), correctedId));
  const tells = (dopeRecords: StoredRecord[]) =>
    toldLedger({ calibration: shooter.ledger, dopeRecords }).shotEvents.length > 0;
  const putAway = (record: StoredRecord) => withLifecycleOf(record, { trashedAt: shooter.now() });

  const { dopeRecord: impact } = save({ ...MEASURED, impactVertical: '-3' });
  const corrected = save(dialled, shooter.ledger.dopeObservations[0]!.id);
  const { dopeRecord: record } = corrected;
  const data = { ...document, rifles: [shooter.rifle], calibration: shooter.ledger };
  expect(recordFacts(record!, data)).toEqual(['centred by 20 UP / 5 LEFT at 24 °C, 900 hPa']);
  // Whoever has measured a click since still dials as many.
  const measured = { ...shooter.rifle, clickValue: 0.265 };
  expect(recordFacts(record!, { ...data, rifles: [measured] })[0]).toContain('centred by 20 UP / 5 LEFT');
  expect(dopeRecordCard(record!, data, shooter.rifle).lines[1]).toMatch(/ \| dialled to centre$/);
  // It has taken over the record of the impact, and counts there.
  const dopeRecords = withSavedResult([impact!], corrected);
  expect(dopeRecordCard(dopeRecords[0]!, { ...data, dopeRecords }, shooter.rifle).title).toBe(
    '300 m confirmed',
  );
  expect(tells([record!])).toBe(true);
  expect(tells([putAway(record!)])).toBe(false);
  // An earlier release left only the corrected impact, in Trash.
  expect(tells([putAway(impact!)])).toBe(true);
});

test('clicks for a slope are never told without it', () => {
  const shooter = createShooter();
  const { id } = shooter.fire(500);
  const { dopeRecord, ledger } = taken(saveShotResult(shooter.ledger, id, MEASURED, shooter.now()));
  const shotEvents = ledger.shotEvents.map((shot) => ({
    ...shot,
    snapshot: { ...shot.snapshot, environment: { ...shot.snapshot.environment, shotAngleDeg: 25 } },
  }));
  const data = { ...document, rifles: [shooter.rifle], calibration: { ...ledger, shotEvents } };
  expect(dopeRecordCard(dopeRecord!, data, shooter.rifle).title).toBe('500 m 25° up confirmed');
  // On a slope, a head wind moves hits, too.
  expect(recordFacts(dopeRecord!, data).slice(0, 2)).toEqual(['25° up', "wind 14 km/h from 12 o'clock"]);
});

test('a copy’s clicks say as much of what they were worked out for as its sender’s', () => {
  const shooter = createShooter();
  const shot = shooter.fire(380);
  const environment = { ...shot.snapshot.environment, shotAngleDeg: 35 };
  const { dopeRecord, ledger } = taken(saveShotResult(shooter.ledger, shot.id, MEASURED, shooter.now()));
  const shotEvents = ledger.shotEvents.map((each) => ({
    ...each,
    snapshot: { ...each.snapshot, environment },
  }));
  const { rifle, load } = shooter;
  const own = {
    ...document,
    rifles: [rifle],
    loads: [load],
    activeRifleId: rifle.id,
    activeLoadId: load.id,
    dopeRecords: [dopeRecord!],
    calibration: { ...ledger, shotEvents },
  };
  const fileOf = (sent: typeof own) => JSON.stringify(personalProfileExport(sent, { countingDope }));
  const copyOf = (sent: typeof own) => personalProfileCopy(fileOf(sent)).addTo(document);
  const told = (data: LocalData) => {
    const [record] = data.dopeRecords as [StoredRecord];
    const { title, lines } = dopeRecordCard(record, data, data.rifles[0]!);
    return [recordFacts(record, data), title, lines];
  };
  const withZero = <Data extends LocalData>(data: Data, zeroDistanceM: number): Data => ({
    ...data,
    rifles: data.rifles.map((each) => ({ ...each, zeroDistanceM })),
  });
  const rezeroed = withZero(own, 200);
  const remounted = { ...own, rifles: [{ ...rifle, remountedAt: '2099-05-03T08:00:00.000Z' }] };
  expect(told(own)[1]).toBe('380 m 35° up confirmed');
  for (const sent of [own, rezeroed, remounted]) {
    expect(told(copyOf(sent))).toEqual(told(sent));
    expect(ownBesideCopy(sent, personalProfileCopy(fileOf(sent))).text).not.toContain('new result');
    // Who got it may send it on.
    expect(told(copyOf(copyOf(sent) as typeof own))).toEqual(told(sent));
  }
  // Zeroed elsewhere only once it had come.
  expect(told(withZero(copyOf(own), 200))).toEqual(told(rezeroed));
});

test('a result that was shot in wind says so in every list, in the chosen unit', () => {
  const shooter = createShooter();
  const shot = shooter.fire(500);
  const { dopeRecord, ledger } = taken(saveShotResult(shooter.ledger, shot.id, MEASURED, shooter.now()));
  const wind = { windSpeedKmh: 16.0934, windFromClock: 9 };
  const shotEvents = ledger.shotEvents.map((each) => ({
    ...each,
    snapshot: { ...each.snapshot, environment: { ...each.snapshot.environment, ...wind } },
  }));
  const settings = { ...document.settings, windUnit: 'mph' as const };
  const data = { ...document, settings, rifles: [shooter.rifle], calibration: { ...ledger, shotEvents } };
  const record = { ...dopeRecord!, ...wind };
  expect(recordFacts(record, data)[0]).toBe("wind 10\u00a0mph from 9 o'clock");
  expect(dopeRecordCard(record, data, shooter.rifle).lines[1]).toContain(
    'wind 10\u00a0mph (16.1 km/h) from 9',
  );
  const [result] = dopeHistory(data.calibration, shot.snapshot.rifle.id, shot.snapshot.load.id);
  expect(resultCard(result!, settings, shooter.rifle).lines.join()).toMatch(
    /Shot at [\d.]+ °C, \d+ hPa, in wind 10\u00a0mph/,
  );
  // Nobody has found the example values of a new phone.
  const guessed = {
    ...result!.shot.snapshot,
    unmeasured: { examples: ['temperatureC'], outdated: [] },
  } as const;
  const shotInGuessed = { ...result!, shot: { ...result!.shot, snapshot: guessed } };
  expect(resultCard(shotInGuessed, settings, shooter.rifle).lines.join()).toContain(
    'Shot at 900 hPa, in wind',
  );
  // Along a level shot it moves no hit.
  expect(recordFacts({ ...record, windFromClock: 12 }, data)[0]).not.toContain('wind');
});

test('clicks that only a misjudged wind asked for are told to nobody who reads a list, here or in a file', () => {
  const conditions = { windSpeedKmh: 21.6, windFromClock: 10 };
  const told = (entries: Partial<ResultEntries>, unmeasured?: Unmeasured) => {
    const shooter = createShooter({ conditions, unmeasured });
    const { rifle, load } = shooter;
    const { solution } = shooter.calculate(800);
    const windClicks = -wholeClicks(askedRad(solution, rifle.twistDirection), rifle);
    const shot = shooter.fire(800, undefined, `-${windClicks}`);
    const { dopeRecord } = shooter.enterResult(shot, entries);
    const pair = { activeRifleId: rifle.id, activeLoadId: load.id, rifles: [rifle], loads: [load] };
    const own = { ...document, ...pair, dopeRecords: [dopeRecord!], calibration: shooter.ledger };
    const copy = personalProfileCopy(JSON.stringify(personalProfileExport(own, { countingDope }))).addTo(
      document,
    );
    const [result] = dopeHistory(shooter.ledger, rifle.id, load.id);
    const history = resultCard(result!, document.settings, rifle).lines.join();
    return [own, copy].map((data) => {
      const [record] = data.dopeRecords as [StoredRecord];
      const { title, lines } = dopeRecordCard(record, data, data.rifles[0]!);
      const asked = / (\d+) LEFT clicks/.exec(lines[0]!)?.[1];
      return {
        title,
        isOfSolution: asked && Number(asked) === windClicks,
        lines: lines.join(),
        facts: recordFacts(record, data).join(),
        history,
      };
    });
  };
  for (const card of told({ impactHorizontal: '+40', shotCount: '1' })) {
    expect(card.history).toContain('Sideways, a stronger wind than you entered');
    expect(card).toMatchObject({ title: '800 m by 1 shot', isOfSolution: true });
    expect(card.lines).toMatch(/Sideways, a stronger wind than you entered, of about \d+ km\/h, does that/);
    expect(card.facts).toMatch(/right height by \d+ UP at/);
  }
  // Nobody knows which wind these clicks would be for.
  for (const { lines } of told({ impactHorizontal: '+40' }, { examples: ['windSpeedKmh'], outdated: [] }))
    expect(lines).not.toMatch(/LEFT|RIGHT|\d MOA wind/);
  for (const { title, lines } of told({ impactHorizontal: '+2' })) {
    expect(title).toBe('800 m confirmed');
    expect(lines).not.toContain('Sideways');
  }
});

test('a result names its load by what was in its rounds, and by no charge where nobody knows that', () => {
  const shooter = createShooter();
  const { load } = shooter;
  const shot = shooter.fire(300);
  const { ledger, dopeRecord } = taken(saveShotResult(shooter.ledger, shot.id, MEASURED, shooter.now()));
  const changed = { ...load, powderChargeGrains: load.powderChargeGrains + 0.3, createdAt: '2026-01-02' };
  const twin = { ...load, id: 'twin', powderChargeGrains: load.powderChargeGrains + 1 };
  const data = { ...document, rifles: [shooter.rifle], loads: [changed, twin], calibration: ledger };
  expect(loadOfResult(data, dopeRecord!)).toBe(`${load.name} (${load.powderChargeGrains}\u00a0gr)`);
  const ofFile = { ...dopeRecord!, id: 'dope-of-file', createdAt: changed.createdAt };
  expect(loadOfResult(data, ofFile)).toBe(load.name);
});

test('a result of other ammunition than its load has by now says so wherever its clicks stand', () => {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const { ledger, dopeRecord } = taken(saveShotResult(shooter.ledger, shot.id, MEASURED, shooter.now()));
  const other = { name: 'Red box 55', bullet: 'FMJ', bulletWeightGrains: 55 };
  const load = { ...shooter.load, ...other };
  const data = { ...document, rifles: [shooter.rifle], loads: [load], calibration: ledger };
  expect(loadOfResult(data, dopeRecord!)).toMatch(/^Red box 55\b.*, then with 140.gr match$/);
  const { lines } = dopeRecordCard(dopeRecord!, data, shooter.rifle);
  expect(lines.join(' ')).toMatch(/Its rounds had .*140.gr match\. The load has others/);
});

test('weather that nobody had measured is none of a result’s, also of one that an older release has saved', () => {
  const shooter = createShooter({ unmeasured: { examples: ['temperatureC', 'windSpeedKmh'], outdated: [] } });
  const shot = shooter.fire(300);
  const { ledger, dopeRecord } = taken(saveShotResult(shooter.ledger, shot.id, MEASURED, shooter.now()));
  const { pressureHpa } = shot.snapshot.environment;
  const unknown = { temperatureC: null, humidityPct: null, windSpeedKmh: null, windFromClock: null };
  const known = { ...unknown, pressureHpa };
  expect(dopeRecord).toMatchObject(known);
  const dopeRecords = [
    { ...dopeRecord!, temperatureC: 18, humidityPct: 40, windSpeedKmh: 5, windFromClock: 3 },
  ];
  expect(
    countingDope({ ...document, calibration: ledger, dopeRecords }, shooter.rifle, shooter.load),
  ).toEqual([expect.objectContaining(known)]);
});

test('an angle reads the same on the card of a result and in its history', () => {
  const shooter = createShooter();
  const settings = { ...document.settings, angularUnit: 'mil' as const };
  for (const impactVertical of ['-1.15', '-2.35', '-3.55', '-4.45']) {
    const shot = shooter.fire(100);
    const entries = { ...MEASURED, impactVertical };
    const { ledger, dopeRecord } = taken(saveShotResult(shooter.ledger, shot.id, entries, shooter.now()));
    const [result] = dopeHistory(ledger, shooter.rifle.id, shooter.load.id);
    const data = { ...document, settings, rifles: [shooter.rifle], calibration: ledger };
    const [card, history] = [
      dopeRecordCard(dopeRecord!, data, shooter.rifle),
      resultCard(result!, settings, shooter.rifle),
    ].map(({ lines }) => lines.join().match(/[\d.]+.MIL \([\d.]+ MOA\)/g));
    expect(card).toHaveLength(2);
    expect(card).toEqual(history);
  }
});

test('a record of an older release shows what it has', () => {
  const record = { id: 'dope-1', distanceM: 300, elevationMoa: 'high', windMoa: 0.5, temperatureC: 24 };
  expect(dopeRecordCard(record, document, inMil).title).toBe('300 m confirmed');
  expect(dopeRecordCard({ ...record, confirmed: false }, document, inMil).title).toBe('300 m not confirmed');
  expect(dopeRecordCard(record, document, inMil).lines).toEqual([
    '— MOA elevation | 0.500 MOA wind',
    '24 C | — hPa | impact V — cm / H — cm',
  ]);
  // Typed as 29.92 inHg and 300 yards.
  const converted = { ...record, distanceM: 274.32, pressureHpa: 1013.2078880000001, impactVerticalCm: 0.25 };
  const { title, lines } = dopeRecordCard(converted, document, inMil);
  expect([title, lines[1]]).toEqual(['274.3 m confirmed', '24 C | 1013.2 hPa | impact V 0.25 cm / H — cm']);
});
