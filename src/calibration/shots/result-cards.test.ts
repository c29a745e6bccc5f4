/*
 * Plays out what shooters and their phones do with results, and checks the cards and notices that
 * follow. The history comes from dopeHistory, and resultCard turns one of its entries into text.
 * While enterResult and take keep what they save in shooter.ledger, a bare saveShotResult or
 * saveMistake hands back another ledger and leaves that one as it was. Two saves from the same
 * ledger thus stand for two phones that know nothing of each other, until joinCalibrationLedgers
 * brings them together.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../ballistics/angles';
import { dialText } from '../../ballistics/dial-text';
import { createDefaultData } from '../../document/defaults';
import type { ComponentRecord, RifleProfile } from '../../records/record-types';
import { firedAtText } from '../../records/shot-time';
import { sidedTextOf } from '../../ui/form/sides';
import { joinCalibrationLedgers } from '../ledger/ledger-merge';
import { MEASURED } from '../testing/measured-entries';
import { createShooter, taken } from '../testing/outing';
import { canBeMistake, saveMistake } from './entry/mistake';
import { noteWithResult } from './entry/noted-anew';
import type { ResultEntries } from './entry/result-entries';
import { saveShotResult } from './entry/save-result';
import { solvedAnew } from './entry/solved-anew';
import { dopeHistory, resultCard } from './result-cards';
import { dialOnTurret } from './shot-texts';
import { resultsAtZero } from './zero/zero-results';

const { settings } = createDefaultData();

test('the history tells the results of one pair, the newest first', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  const [near, far] = [shooter.fire(300), shooter.fire(400)];
  // The 400 m shot was fired last but gets its result first, and its card comes second: the newest
  // is what was entered last, not what was fired last.
  shooter.enterResult(far, { inspectionState: 'not_inspected', notes: 'Too dark' });
  // Height is entered in centimetres and spread in millimetres, with a decimal comma allowed: -2
  // is told as -20.0 mm, and 31,5 as 31.5 mm.
  shooter.enterResult(near, { impactVertical: '-2', extremeSpread: '31,5', shotCount: '5' });
  const [measured, unseen] = dopeHistory(shooter.ledger, rifle.id, load.id).map((entry) =>
    resultCard(entry, settings, rifle),
  );
  expect(measured?.title).toBe('300 m · MEASURED IMPACT');
  expect(measured?.lines).toEqual([
    'RECORD ONLY · HIGH confidence · 5 shots',
    expect.stringMatching(
      /^Observed correction: \d+ UP \/ 0 clicks · \d\.\d{3} MOA elevation · 0\.000 MOA wind$/,
    ),
    `Fired ${firedAtText(near)}`,
    `Dialled: ${near.actualInitialDial.elevationClicks} UP / 0 clicks of ¼ MOA`,
    'Shot at 24 °C, 900 hPa',
    'Group centre: V -20.0 mm · H 0.0 mm (manual)',
    'Group size: ES 31.5 mm · MR —',
  ]);
  expect(measured?.quiet?.join()).toContain(near.snapshotFingerprint);
  expect(unseen).toMatchObject({ title: '400 m · NOT INSPECTED' });
  expect(unseen?.lines[0]).toBe('RECORD ONLY · HIGH confidence');
  expect(unseen?.lines.at(-1)).toBe('Too dark');
  expect(dopeHistory(shooter.ledger, rifle.id, 'another load')).toEqual([]);
});

// Halves are where two ways of rounding part: Math.round makes 3 of 2.5 but -2 of -2.5. With both
// signs tried, rounding before or after the side is taken can't differ unseen.
test.each([-3.5, -2.5, 2.5, 3.5])(
  'a miss of %d clicks at the zero is told alike beside it and in the history',
  (low) => {
    const shooter = createShooter();
    const { rifle } = shooter;
    const shot = shooter.fire(rifle.zeroDistanceM);
    // Clicks low become centimetres high, hence the minus: 2.5 clicks of ¼ MOA at 100 m are 0.625
    // MOA, entered as about -1.818. Nine decimals keep the entry close to the half click that this
    // is about.
    const highCm = -Math.tan(low * clickRadians(rifle)) * rifle.zeroDistanceM * 100;
    shooter.enterResult(shot, { impactVertical: sidedTextOf(highCm.toFixed(9)), shotCount: '5' });
    const [result] = resultsAtZero(shooter.ledger);
    const { elevation, wind } = result!.observation.observedCorrection!;
    expect(dialOnTurret(rifle, elevation.radians, wind.radians)).toBe(
      dialText(result!.missingClicks.elevation, 0),
    );
  },
);

test('a result that another phone finished differently says so, until somebody corrects it', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  const shot = shooter.fire(300);
  const finish = (
    entries: Partial<ResultEntries>,
    correctedId: string | null = null,
    ledger = shooter.ledger,
  ) => taken(saveShotResult(ledger, shot.id, { ...MEASURED, ...entries }, shooter.now(), correctedId)).ledger;
  const half = finish({ impactVertical: '-2', shotCount: '2' });
  const whole = finish({ impactVertical: '-3', shotCount: '5' });
  // Where both ledgers have a result for the shot, the second one’s counts: the card warns of 5
  // shots and 3 cm low, which is what the first one says.
  const joined = joinCalibrationLedgers(whole, half);
  const cards = (ledger: typeof joined) =>
    dopeHistory(ledger, rifle.id, load.id).map((entry) => resultCard(entry, settings, rifle));
  expect(cards(joined)).toMatchObject([
    { warning: expect.stringMatching(/The other one says: 5 shots, 3 cm LOW\. .* press CORRECT RESULT/) },
  ]);
  // The correction names the result that it replaces and builds on the joined ledger. Both stay in
  // the history, hence two cards, and neither warns any more.
  const corrected = finish({ impactVertical: '-3' }, joined.dopeObservations[0]!.id, joined);
  expect(cards(corrected).map(({ warning }) => warning)).toEqual([undefined, undefined]);
});

test.each<[first: string, counts: RegExp]>([
  ['the mistake', /says: 5 shots, 3 cm LOW\. It counts as recorded by mistake, because that/],
  ['the result', /says that it was recorded by mistake\. This one counts, because it/],
])(
  'where another phone called a shot a mistake, %s that was first counts, and either can be said',
  (first, counts) => {
    const shooter = createShooter();
    const { rifle, load } = shooter;
    const { id } = shooter.fire(300);
    const entries = { ...MEASURED, impactVertical: '-3', shotCount: '5' };
    const result = taken(saveShotResult(shooter.ledger, id, entries, shooter.now())).ledger;
    const mistake = taken(saveMistake(shooter.ledger, id, shooter.now())).ledger;
    // What the server has comes last.
    const joined =
      first === 'the result'
        ? joinCalibrationLedgers(mistake, result)
        : joinCalibrationLedgers(result, mistake);
    const cards = dopeHistory(joined, rifle.id, load.id).map((entry) => resultCard(entry, settings, rifle));
    expect(cards).toMatchObject([{ warning: expect.stringMatching(counts) }]);
    // Either order leaves this open, even the one where the mistake counts already: saying it once
    // more settles the matter.
    expect(canBeMistake(joined, joined.shotEvents[0]!)).toBe(true);
    const said = taken(saveMistake(joined, id, shooter.now())).ledger;
    expect(canBeMistake(said, said.shotEvents[0]!)).toBe(false);
  },
);

const inMil = { clickUnit: 'mil', clickValue: 0.1 } as const;

test('a click that was measured is told as it was entered', () => {
  const shooter = createShooter();
  // The later clickValue wins over the 0.1 of inMil. Rounded to one decimal it would read 0.1
  // again, which the pattern below rejects.
  shooter.rifle = { ...shooter.rifle, ...inMil, clickValue: 0.097 };
  shooter.enterResult(shooter.fire(300), { impactVertical: '0', shotCount: '5' });
  const [entry] = dopeHistory(shooter.ledger, shooter.rifle.id, shooter.load.id);
  const { lines } = resultCard(entry!, settings, shooter.rifle);
  expect(lines.join()).toMatch(/Dialled: \d+ UP \/ 0 clicks of 0\.097 MRAD/);
});

test('what was dialled with another scope is told in clicks of the one that is mounted now', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  // A dead-centre hit asks for no other clicks, so the observed correction is what was dialled,
  // and the first clicks told can be held against the dial itself.
  shooter.enterResult(shooter.fire(600), { inspectionState: 'dead_centre' });
  const [entry] = dopeHistory(shooter.ledger, rifle.id, load.id);
  const told = (turret: object) => {
    const [, clicks, moa] =
      / (\d+) UP \/ 0 clicks · (\S+) MOA/.exec(
        resultCard(entry!, settings, { ...rifle, ...turret }).lines[1]!,
      ) ?? [];
    return [Number(clicks), Number(moa)] as const;
  };
  const [quarters, moa] = told(rifle);
  expect(quarters).toBe(entry!.shot.actualInitialDial.elevationClicks);
  // The angle stays and the clicks follow: one MOA is 0.2908882 mrad, so 15 MOA, or 60 clicks of ¼
  // MOA, would be told as 44 clicks of 0.1 mrad.
  expect(told(inMil)).toEqual([Math.round((moa * 0.2908882) / 0.1), moa]);
});

test('a result says what it was shot with, where that is no longer on the rifle, and keeps its place when it is corrected', () => {
  const shooter = createShooter();
  const barrel = (componentId: string) => ({
    componentAttachments: [{ role: 'barrel', componentId, attachedAt: '' }],
  });
  shooter.rifle = { ...shooter.rifle, scope: 'Longview', ...barrel('first') };
  const [early, late] = [shooter.fire(300), shooter.fire(400)];
  shooter.enterResult(early);
  shooter.enterResult(late);
  const correctedId = shooter.ledger.dopeObservations[0]!.id;
  const corrected = { ...MEASURED, impactVertical: '-2' };
  // Saved last, yet the correction doesn’t move to the top: it stands just above the result that
  // it replaces, and the 400 m shot stays first.
  shooter.take(saveShotResult(shooter.ledger, early.id, corrected, shooter.now(), correctedId));
  const history = dopeHistory(shooter.ledger, shooter.rifle.id, shooter.load.id);
  expect(history.map(({ shot, isCorrected }) => [shot.target.distanceM, isCorrected])).toEqual([
    [400, false],
    [300, false],
    [300, true],
  ]);
  const told = (rifle: RifleProfile) =>
    resultCard(history[0]!, settings, rifle, {
      components: [{ id: 'first', name: 'Karoo 26' } as ComponentRecord],
    }).lines;
  // On an array, toContain wants a whole line, so this also checks that nothing about scope or
  // barrel follows while both are still on the rifle.
  expect(told(shooter.rifle)).toContain(`Fired ${firedAtText(late)}`);
  const now = told({ ...shooter.rifle, ...inMil, scope: 'Hawk', ...barrel('second') });
  expect(now).toContain(`Fired ${firedAtText(late)} with scope Longview and barrel Karoo 26`);
  expect(now).toContain('Dialled in clicks of ¼ MOA; told in those of now, 0.1 MRAD');
});

test('a shot at a tracking sheet is saved and told without a correction', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  const shot = shooter.fire(100);
  const turretTests = new Set([shot.targetId]);
  const entries = { ...MEASURED, impactVertical: '+4' };
  // The set names the targets that are tracking sheets. Saving and history both get it, since the
  // notice and the card must each leave the correction out.
  const saved = taken(saveShotResult(shooter.ledger, shot.id, entries, shooter.now(), null, { turretTests }));
  const [entry] = dopeHistory(saved.ledger, rifle.id, load.id, { turretTests });
  const told = [saved.notice!.message, ...resultCard(entry!, settings, rifle).lines].join('\n');
  expect(told).toMatch(
    /hit 4 cm HIGH\.\n\nSCOPE TRACKING: .*\n\nTracking in percent: .*\n\n.*\n.*\nSCOPE TRACKING: /,
  );
  expect(told).not.toMatch(/would have centred|Observed correction/);
});

test('of two phones’ corrections of one result, the one that doesn’t count is told beside the other', () => {
  const shooter = createShooter();
  const { rifle, load } = shooter;
  const shot = shooter.fire(400);
  shooter.enterResult(shot, { impactVertical: '+5' });
  const wrongId = shooter.ledger.dopeObservations[0]!.id;
  const correct = (impactVertical: string) => {
    const entries = { ...MEASURED, impactVertical };
    return taken(saveShotResult(shooter.ledger, shot.id, entries, shooter.now(), wrongId)).ledger;
  };
  // Both correct the same wrongId from the same ledger, so neither replaces the other. The second
  // ledger’s counts, 9 cm or 90 mm, and the 4 cm of the first is kept as the other.
  const joined = joinCalibrationLedgers(correct('+4'), correct('+9'));
  const [counting] = dopeHistory(joined, rifle.id, load.id);
  expect(counting?.observation.group.centre?.verticalMm).toBe(90);
  expect(counting?.other?.group.centre?.verticalMm).toBe(40);
});

test('a result at the zero says how to zero the scope, also where the clicks that were dialled hit', () => {
  // Each by itself: groups at the zero count together.
  const told = (distanceM: number, impactVertical: string, impactHorizontal = '+2') => {
    const shooter = createShooter();
    return shooter.enterResult(shooter.fire(distanceM), { impactVertical, impactHorizontal }).notice?.message;
  };
  // 4 cm at 100 m is 1.375 MOA or 5.5 clicks of ¼ MOA, so rounding may give 5 or 6; 2 cm sideways
  // is 2.75 clicks, so 3.
  expect(told(100, '-4')).toMatch(/turn it to [56] UP \/ 3 LEFT and set the turrets’ scales to 0 there\.\n/);
  // That is no miss, however low it went.
  expect(told(100, '-4', '+1')).toMatch(/turn it to [56] UP \/ 0 and .* 1 LEFT more may be chance/);
  expect(told(100, '0', '+1')).not.toContain('scales');
  expect(told(300, '-4')).not.toContain('scales');
  // One correction at a time.
  expect(told(100, '-4')).not.toContain('would have centred');
  expect(told(300, '-4')).toContain('would have centred');
});

test('no other clicks would have centred a group that was half a click off', () => {
  const shooter = createShooter();
  const clickCm = clickRadians(shooter.rifle) * 30_000;
  const told = (clicks: number) => {
    const impactVertical = sidedTextOf(-clicks * clickCm);
    return shooter.enterResult(shooter.fire(300), { impactVertical, shotCount: '5' }).notice?.message;
  };
  // Turrets turn by whole clicks. From 0.5 off, one click leaves the group 0.5 off on the other
  // side, so nothing is gained; from 0.6 off it leaves 0.4, which is worth telling.
  expect(told(0.5)).not.toContain('would have centred');
  expect(told(0.6)).toContain('would have centred');
});

test.each([
  ['The wind came from 9 o’clock', { windFromClock: 9 }, undefined],
  ['Its rounds came from “B2”', {}, { id: 'b2', name: 'B2' }],
])('of a shot that was noted anew, the history tells what was otherwise: %s', (told, changed, fromBox) => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 10, windFromClock: 3 } });
  const { rifle, load } = shooter;
  const shot = shooter.fire(300);
  shooter.enterResult(shot, { impactVertical: '0' });
  // Copied from the shot, so that what the row changes is the one difference to tell; in the
  // second row that is the box alone.
  const environment = { ...shot.snapshot.environment, ...changed };
  const fired = solvedAnew(shot, { environment, ...(fromBox && { fromBox }) });
  const noted = taken(noteWithResult(shooter.ledger, shot.id, fired, shooter.now()));
  // The history holds the old shot beside the one noted anew. It is picked by its id, because the
  // sentence about what was otherwise is looked for on its card.
  const first = dopeHistory(noted.ledger, rifle.id, load.id).find((entry) => entry.shot.id === shot.id)!;
  expect(resultCard(first, settings, rifle).lines.join()).toContain(
    `${told}: this shot stands here once more`,
  );
});
