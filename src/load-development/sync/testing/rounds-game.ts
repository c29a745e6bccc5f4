/*
 * Plays a random game on two phones and compares what their records tell with a ledger kept beside
 * them. The seed drives the choices; a list of doings is drawn from, each is awaited before the
 * next, and each changes the records, the ledger or both. After the last sync the sums must agree
 * unless a box is in doubt, and once the doubts are answered from the ledger they must agree
 * without exception. The story gathers what happened, for the error message and the caller.
 */
import { createWorld } from '../../../account/record-sync/testing/world';
import type { DevelopmentBatch } from '../../model/records/run-types';
import { batchesOfRun, roundsLeft } from '../../model/runs/reload-batches';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { boxesInDoubt, codeOnBox, isTakenFrom } from '../../model/runs/taken-over';
import { typedShot } from '../../model/testing/shot-fixture';
import { boxesBefore } from '../../workflow/boxes-before';
import { type OwnerPhone, openOwnerPair } from './owner-pair';

const STEPS = 25;
const LOADED = 5;

interface Shot {
  runId: string;
  testPointId: string;
  velocityFps: number;
}

/**
 * A shooter with two phones that seldom meet, who changes the plan, takes loaded rounds over, repeats runs, shoots, and notes some shots days
 * later. The ledger has what really lies in each box. What the phones tell in the end must be that, or they ask; and the true answers settle it.
 */
export async function simulate(seed: number) {
  const world = createWorld(seed);
  // The pair comes with one run already, before the game plans its own.
  const { here, there, settle } = await openOwnerPair();
  /** By the code that stands on a box. */
  const ledger = new Map<string, number>();
  /** How many rounds were laid out for the test point of a run, whichever phone has heard of it. */
  const laidOut = new Map<string, number>();
  // These have left the ledger but stand in no record yet, so until they are noted the phones tell
  // of more rounds than there are.
  const unnoted: Shot[] = [];
  // Its length also varies plan titles and velocities.
  const story: string[] = [];
  const tell = (phone: OwnerPhone, what: string) => story.push(`${phone === here ? 'A' : 'B'} ${what}`);

  // What the phone believes is left. It may be wrong, as it knows only the shots noted there;
  // `liesIn` gives the truth.
  const leftIn = (box: DevelopmentBatch, { runs }: ReturnType<OwnerPhone['records']>) => {
    const results = runs.find(({ id }) => id === box.runId)?.results;
    return roundsLeft(
      box,
      results?.find(({ testPointId }) => testPointId === box.testPointId),
    );
  };
  // Rounds that were taken over still lie in a box with its old code, so the ledger is asked by
  // that code and not by the id of the batch.
  const codeOf = (phone: OwnerPhone, box: DevelopmentBatch) =>
    codeOnBox(box, phone.records().developmentBatches);
  const liesIn = (phone: OwnerPhone, box: DevelopmentBatch) => ledger.get(codeOf(phone, box)) ?? 0;

  async function note(phone: OwnerPhone, { runId, testPointId, velocityFps }: Shot) {
    phone.openRun(phone.records().runs.find(({ id }) => id === runId));
    await phone.does.saveRun((run) => {
      const result = run.results.find((each) => each.testPointId === testPointId)!;
      // The list and the count grow together: after two shots the next gets number 3, and
      // `actualShotsFired` rises by one.
      const shots = [...result.shots, typedShot(result.shots.length + 1, velocityFps)];
      const change = { shots, actualShotsFired: result.actualShotsFired + 1 };
      return updateDevelopmentPointResult(run, testPointId, change);
    });
  }

  async function changePlan(phone: OwnerPhone) {
    const { revision } = phone.openPlan();
    // A letter chosen by the story's length makes the title change from one edit to the next: 27
    // entries give `b`.
    await phone.does.commitRevision(
      { title: `Ladder ${'abcdefghijklmnopqrstuvwxyz'[story.length % 26]}` },
      'Again',
    );
    tell(phone, `changes revision ${revision.revisionNumber}`);
    await planRun(phone);
  }

  async function planRun(phone: OwnerPhone) {
    await phone.does.createRun(phone.openPlan().revision.steps[0]!.id);
    // Works on the run that was just created, so the order matters.
    await phone.does.createBatches();
    tell(phone, 'plans a run');
  }

  async function repeat(phone: OwnerPhone) {
    phone.openRun(world.pick(phone.records().runs));
    await phone.does.repeatRun();
    await phone.does.createBatches();
    tell(phone, 'repeats a run');
  }

  /** Rounds that lie there from before are taken over, as the page offers it; new ones are loaded for the others. */
  async function load(phone: OwnerPhone) {
    // The newest run is loaded for. The list is copied first, because `sort` would reorder the
    // phone's own state.
    const [run] = [...phone.records().runs].sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
    const { revision, step, snapshot } = phone.openRun(run);
    const boxes = batchesOfRun(snapshot.developmentBatches, run!);
    const box = world.pick(boxes.filter(({ actualRoundsLoaded }) => actualRoundsLoaded === null));
    if (!box || !step) return;
    const before = boxesBefore({ revision, step, snapshot });
    const former = before.find((each) => each.pointId === box.testPointId);
    // Whoever looks into the box finds out that it is empty by now.
    if (former && liesIn(phone, former.box) === 0) return;
    // Set when the other phone has already loaded this box and this one hasn't heard of it. The
    // same number is then confirmed, as the box is only filled once.
    const known = laidOut.get(box.id);
    const rounds = former?.left ?? known ?? LOADED;
    await phone.does.confirmBatches([{ batchId: box.id, rounds, notes: '', formerId: former?.box.id }]);
    laidOut.set(box.id, rounds);
    // Only fresh rounds enter the ledger. If A loads 5 and B confirms the same box before a sync,
    // the ledger stays at 5; rounds taken over are already there under their former code.
    if (!former && known === undefined) ledger.set(box.batchCode, rounds);
    tell(
      phone,
      `${former ? `takes over ${rounds} from ${former.box.batchCode} for` : 'loads'} ${box.batchCode}`,
    );
  }

  async function shoot(phone: OwnerPhone) {
    const records = phone.records();
    // Both must hold: the phone believes that something is left, and something really lies there.
    const box = world.pick(
      records.developmentBatches.filter((each) => leftIn(each, records) > 0 && liesIn(phone, each) > 0),
    );
    if (!box) return;
    // The round is gone at once, whether or not the shot is noted now.
    ledger.set(codeOf(phone, box), liesIn(phone, box) - 1);
    const shot = { runId: box.runId!, testPointId: box.testPointId, velocityFps: 2700 + story.length };
    const isLate = world.chance(0.4);
    if (isLate) unnoted.push(shot);
    else await note(phone, shot);
    tell(phone, `shoots one of ${box.batchCode}${isLate ? ', and notes nothing yet' : ''}`);
  }

  async function noteLate(phone: OwnerPhone) {
    // Either phone may note a shot, but only if it knows the run; otherwise the shot stays in the
    // list.
    const place = unnoted.findIndex(({ runId }) => phone.records().runs.some(({ id }) => id === runId));
    if (place < 0) return;
    await note(phone, unnoted.splice(place, 1)[0]!);
    tell(phone, 'notes a shot late');
  }

  /** Confirms again what the phone says anyway. */
  async function confirmAgain(phone: OwnerPhone) {
    const all = phone.records().developmentBatches;
    const doubted = boxesInDoubt(phone.records()).map(({ box }) => box);
    // Left out are boxes whose rounds went elsewhere, boxes in doubt and empty ones, where
    // repeating the number could claim rounds that aren't there. The ledger doesn't change here.
    const isSure = (box: DevelopmentBatch) =>
      !isTakenFrom(box, all) && !doubted.includes(box) && liesIn(phone, box) > 0;
    const box = world.pick(all.filter((each) => each.actualRoundsLoaded && isSure(each)));
    if (!box) return;
    phone.openRun(phone.records().runs.find(({ id }) => id === box.runId));
    await phone.does.confirmBatch(box.id, box.actualRoundsLoaded!, 'Counted');
    tell(phone, `confirms ${box.actualRoundsLoaded} in ${box.batchCode} again`);
  }

  async function takeApart(phone: OwnerPhone) {
    const records = phone.records();
    const box = world.pick(records.developmentBatches.filter((each) => leftIn(each, records) > 0));
    if (!box) return;
    ledger.set(codeOf(phone, box), 0);
    phone.openRun(records.runs.find(({ id }) => id === box.runId));
    // The number loaded stays as it was; only what is left is declared to be none.
    await phone.does.confirmBatch(box.id, box.actualRoundsLoaded!, 'Taken apart', undefined, 'none left');
    tell(phone, `takes apart what is in ${box.batchCode}`);
  }

  async function synchronise(phone: OwnerPhone) {
    await phone.synchronise('keep_local');
    tell(phone, 'synchronises');
  }

  // Repeated entries are weights: loading is drawn 4 times in 11, changing the plan and shooting
  // twice each.
  const doings = [
    changePlan,
    changePlan,
    load,
    load,
    load,
    load,
    shoot,
    shoot,
    noteLate,
    confirmAgain,
    synchronise,
  ];
  // Only some seeds get these two; the list then has 13 entries.
  if (world.chance(0.3)) doings.push(repeat, takeApart);

  // Summed on one phone only, which is enough because the phones are settled before it is
  // compared.
  const told = () => {
    const records = here.records();
    return records.developmentBatches.reduce((sum, box) => sum + leftIn(box, records), 0);
  };
  const inDoubt = () => boxesInDoubt(here.records());
  const truth = () => [...ledger.values()].reduce((sum, rounds) => sum + rounds, 0);
  // The message names the seed, with which the same game can be played again, and adds the story
  // and the confirmed boxes.
  const check = (isRight: boolean, fault: string) => {
    if (!isRight) {
      const boxes = here.records().developmentBatches.filter(({ confirmations }) => confirmations.length > 0);
      const lines = boxes.map(
        (box) =>
          `${box.id} ${box.batchCode}: ${leftIn(box, here.records())} ${JSON.stringify(box.confirmations)}`,
      );
      throw new Error(`Seed ${seed}: ${fault}\n${[...story, ...lines].join('\n')}`);
    }
  };

  await here.does.createRun(here.openPlan().revision.steps[0]!.id);
  await here.does.createBatches();
  for (let left = 3; left > 0; left -= 1) await load(here);
  // Both phones start the game knowing the same boxes.
  await settle();
  for (let left = STEPS; left > 0; left -= 1) {
    await world.pick(doings)!(world.chance(0.5) ? here : there);
  }
  // Has to come before the late notes: a shot whose run is unknown here would never leave the
  // list, and the next loop wouldn't end.
  await settle();
  while (unnoted.length > 0) await noteLate(here);
  const questions = inDoubt().length;
  // A wrong sum is accepted only while the phones ask about some box; a silent difference fails.
  check(told() === truth() || questions > 0, `${told()} rounds are told of, and ${truth()} are there.`);

  // Each box is looked into once. What two runs claim counts for the first.
  const counted = new Set<string>();
  // Doubts are worked out anew after each answer, as one answer may settle or raise others. More
  // than 30 rounds count as endless.
  for (let round = 0; inDoubt().length > 0; round += 1) {
    check(round < 30, 'The questions never end.');
    const { box, fired } = inDoubt()[0]!;
    const code = codeOf(here, box);
    // Two batches can stand for one real box. If it holds 3, the first is answered with 3 and the
    // second with 0, or the rounds would be counted twice.
    const isOther = counted.has(code);
    counted.add(code);
    here.openRun(here.records().runs.find(({ id }) => id === box.runId));
    const left = isOther ? 0 : liesIn(here, box);
    // The number confirmed is what was loaded, not what is left: 2 fired and 3 still there make 5.
    await here.does.confirmBatch(box.id, fired + left, '');
    tell(here, `answers ${left} in ${box.batchCode}`);
  }
  check(told() === truth(), `After all answers ${told()} rounds are told of, and ${truth()} are there.`);
  // `questions` is the number of doubts before the first answer, not the number of answers given.
  return { story, questions };
}
