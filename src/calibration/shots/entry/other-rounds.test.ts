/*
 * Checks what becomes of a shot whose rounds weren't those of its load, from the first typed word
 * to what the saved result still counts for. The early tests put single entries to the doubts of
 * OTHER_ROUNDS and NOTES, against the published maxima. The later ones save results and look at
 * their effects: the told ledger, the sent DOPE, the Range Day row, the cards and the learned
 * misses. Each of those later tests builds its own shooter, so no result carries over.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { PublishedCharge } from '../../../records/charges/published/published-charges';
import { shotOfRow } from '../../ledger/standing-shots';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter, taken } from '../../testing/outing';
import { learnedMisses } from '../learned/learned-miss';
import { toldLedger } from '../put-away';
import { dopeHistory, resultCard } from '../result-cards';
import { countingDope } from '../sent-dope';
import { entriesOf } from './correction';
import { nextClicksText } from './next-steps';
import { areOthers, NOTES, OF_ITS_LOAD, OTHER_ROUNDS } from './other-rounds';
import type { ResultEntries, SeenResult } from './result-entries';
import { saveShotResult } from './save-result';

/**
 * Half a grain below the 45.5 published for its powder, but above the 43 published for the other
 * one. The cases below rely on both.
 */
const load = { ...exampleLoad, powder: 'Kestrel 7', powderChargeGrains: 45 };
/**
 * Rifle, cartridge and bullet are copied from the load, so powder and charge alone decide whether
 * a maximum applies.
 */
const most = (powder: string, mostGrains: number): PublishedCharge => ({
  ...{ planId: powder, plan: 'Book', rifleId: load.rifleId, cartridge: load.cartridge },
  ...{ bullet: load.bullet, bulletWeightGrains: load.bulletWeightGrains, powder, mostGrains },
});
const maxima = { publishedCharges: [most('Kestrel 7', 45.5), most('Harrier 9', 43)], confirmedChanges: [] };

test('what a gram scale showed of them is no charge in grains', () => {
  // Picks fields by position: the charge opens the second line, the name the first. Moving them in
  // OTHER_ROUNDS breaks these tests.
  const [, [charge]] = OTHER_ROUNDS.lines;
  // 2.98 g is about 46 gr, a plausible charge for this load read off in the wrong unit.
  const asked = charge.doubt!(2.98, { about: { load, title: '' }, maxima });
  expect(asked?.message).toMatch(/Grams\?$/);
});

// A powder and a number are recognised with or without comma and unit. 42.8 gr stays below the 43
// of its powder, and “Red box 55” names no powder with a maximum here, so neither raises a doubt.
test.each([
  ['Harrier 9, 44.2 gr', '43 gr is the most'],
  ['Kestrel 7 46.2', '45.5 gr is the most'],
  ['Harrier 9, 42.8 gr', ''],
  ['Red box 55', ''],
])('what other rounds are called may be their charge: “%s”', (otherRounds, told) => {
  const [name] = OTHER_ROUNDS.lines;
  const asked = name.doubt!(otherRounds, { about: { load, title: '' }, maxima })?.message;
  expect(asked ?? '').toContain(told);
  // Needed beside the line above, which any message would pass when the expected text is empty.
  expect(asked === undefined).toBe(told === '');
});

test('notes on a shot stand beside what its rounds count as, unless they were others of which nobody has said it', () => {
  // Starts from rounds of the load and lets `typed` override that, so a case names just what
  // differs.
  const counted = (typed = {}) =>
    NOTES.counted({ ...OF_ITS_LOAD, ...typed, about: { load, title: '' }, maxima })?.message;
  expect(counted()).toMatch(/^These rounds count as 45 gr Kestrel 7 .* 45\.5 gr is the most/);
  // Named as others but with no charge given, the rounds can't be counted as the load's 45 gr. The
  // next case adds 44 gr and gets an answer.
  expect(counted({ otherRounds: 'Hawk 55' })).toBeUndefined();
  expect(counted({ otherRounds: 'Hawk 55', heldGrains: '44' })).toContain('count as 44 gr');
});

// The first note gives another charge, the second another powder. In the second the charge remains
// the load's 45 gr, which is too much against the 43 of that powder.
test.each([
  ['from the 46.4 gr box', 'THEY HOLD 46.4 GR', { heldGrains: '46.4' }, '46.4 gr exceeds the published'],
  [
    'used Harrier 9 instead',
    'THEY HOLD HARRIER 9',
    { heldPowder: 'Harrier 9' },
    '45 gr exceeds the published',
  ],
])('what a shot “%s” showed is kept, and tells nothing of its load', (notes, label, held, warning) => {
  const shooter = createShooter({ load });
  // The shot at 300 m thus belongs to a row, which lets the test see whether its result fills that
  // row.
  shooter.startDay({ 300: 'calibration_fit', 400: 'calibration_fit', 500: 'blind_holdout' });
  const shot = shooter.fire(300);
  const entries: ResultEntries = { ...MEASURED, notes };
  const asked = (typed: ResultEntries) =>
    NOTES.doubt(notes, { ...typed, about: { load, title: '' }, maxima } as SeenResult);
  const [answer] = asked(entries)!.answers!;
  expect(answer!.label).toBe(label);
  // Turns the offered answer into the entries it would fill in.
  const said = Object.fromEntries(answer!.into!.map(({ field, text }) => [field.key, text]));
  expect(said).toEqual(held);
  // With these entries made, the note raises no further doubt.
  expect(asked({ ...entries, ...said })).toBeUndefined();

  const document = { ...createDefaultData(), ...maxima, rifles: [shooter.rifle], loads: [load] };
  // Saves from the same shooter.ledger at each call and doesn't put the outcome back. The two
  // calls are therefore alternatives for one shot, not a result and its correction.
  const standing = (typed: ResultEntries) => {
    const { ledger, dopeRecord } = taken(saveShotResult(shooter.ledger, shot.id, typed, shooter.now()));
    const after = { ...document, calibration: ledger, dopeRecords: [dopeRecord!] };
    return {
      after,
      told: toldLedger(after).shotEvents.length,
      sent: countingDope(after, shooter.rifle, load).length,
      isRowFilled: shotOfRow(ledger, shot.rangeDayRowId!) !== undefined,
    };
  };
  // The note by itself changes nothing: the result counts until the entries say what the rounds
  // held.
  expect(standing(entries)).toMatchObject({ told: 1, sent: 1, isRowFilled: true });
  const { after, ...counting } = standing({ ...entries, ...said });
  // Now the shot teaches nothing, isn't sent, and leaves its row open to be shot again.
  expect(counting).toEqual({ told: 0, sent: 0, isRowFilled: false });
  expect(nextClicksText(after, shot.id)).toMatch(
    / changes none .* can be shot again\. .* exceeds the published/,
  );
  // The shot is gone from the told ledger but must still be found in the history, with the warning
  // on its card.
  const [entry] = dopeHistory(after.calibration, load.rifleId, load.id, { told: toldLedger(after) });
  const card = resultCard(entry!, document.settings, shooter.rifle, { load, maxima });
  expect(card.warning).toContain(warning);
  expect(card.lines.join()).not.toContain('put away');
  // What was said of the rounds has to come back when the result is opened again, or a later
  // correction would lose it.
  expect(entriesOf(entry!.observation)).toMatchObject(said);
});

// The last case never says that the rounds were others: a held charge is enough to make them so.
// The third shows the reverse, where naming the load's own powder doesn't make them its rounds.
test.each<[what: string, rounds: Partial<ResultEntries>, told: string]>([
  ['nothing more', { areOthers: 'yes' }, 'other rounds'],
  ['another maker’s box', { areOthers: 'yes', otherRounds: 'Red box 55' }, '“Red box 55”'],
  ['the powder of the load', { areOthers: 'yes', heldPowder: 'Kestrel 7' }, 'Kestrel 7'],
  ['only a charge', { heldGrains: '44' }, '44 gr'],
])('rounds that were others change no clicks of their load, where %s is said of them', (_, rounds, told) => {
  const shooter = createShooter({ load });
  // A function and not a constant, because shooter.ledger is replaced as results come in; `asked`
  // calls it afresh for the same reason.
  const document = () => ({
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [load],
    calibration: shooter.ledger,
  });
  const asked = () => {
    const { solution } = shooter.calculate(400);
    return learnedMisses(document(), solution);
  };
  const hit = { impactVertical: '-30', shotCount: '5' };
  const { observation } = shooter.enterResult(shooter.fire(400), { ...hit, ...rounds }).saved;
  expect(asked()).toEqual([]);
  const typed = entriesOf(observation);
  expect(areOthers(typed)).toBe(true);
  const [entry] = dopeHistory(shooter.ledger, load.rifleId, load.id);
  expect(resultCard(entry!, document().settings, shooter.rifle, { load }).lines).toContain(
    `It was shot with ${told}, and not with the rounds of its load: it changes none of that load’s clicks.`,
  );
  // Who takes that back has a result of the load again.
  const { now } = shooter;
  // OF_ITS_LOAD is spread after the typed entries, so it resets what was said of the rounds and
  // keeps the hit. The shot already has a result, hence the ID of the one being replaced at the
  // end.
  shooter.take(
    saveShotResult(
      shooter.ledger,
      observation.shotEventId,
      { ...typed, ...OF_ITS_LOAD },
      now(),
      observation.id,
    ),
  );
  // The same hit now yields one learned miss, which shows that the rounds alone had kept it out
  // before.
  expect(asked()).toHaveLength(1);
});
