/*
 * Plays a random but seeded session against an in-memory server and compares the app with the
 * person's ledger after every move. The helpers are built on one another: the person comes first,
 * and the later ones take the person, the world and whichever earlier helpers they use. Weighted
 * moves go into a bag, one is drawn per step, and a failure is rethrown with the story so far.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createLocalServer } from '../../../local-server/server';
import { createWorld } from '../../account/record-sync/testing/world';
import { createElsewhere } from './forms/elsewhere';
import { createCabinetVisits } from './forms/in-cabinet';
import { createInvention } from './forms/invention';
import { createNewRecords } from './forms/new-records';
import { createOtherPhone } from './forms/other-phone';
import { createPerson } from './forms/person';
import { createPhotographer } from './forms/photographed-sheets';
import { createStoredRecords } from './forms/stored-records';

const STEPS = 40;

/**
 * An evening with the records, as one seed decides it: a person with two phones opens forms by every door, types, is
 * interrupted, saves, puts away and brings back. Fails as soon as a record says anything but what they typed for it.
 */
export async function simulate(seed: number, steps = STEPS) {
  const world = createWorld(seed);
  const { pick } = world;
  // A uniquely named folder for each run keeps simulations that run side by side apart.
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-forms-'));
  const server = createLocalServer({ dataFolder: ':memory:', passwordCost: 1 });
  const person = createPerson(world, server, folder);
  const invention = createInvention(person, world);
  const photographer = createPhotographer(person, world);
  const fresh = createNewRecords(person, world, invention);
  const stored = createStoredRecords(person, world, invention, photographer);
  const cabinet = createCabinetVisits(person, world, invention);
  const otherPhone = createOtherPhone(person, world, invention, stored, cabinet);
  const elsewhere = createElsewhere(person, world, stored);

  // Moves wrapped in arrow functions are called without arguments or with a fixed kind; the others
  // are passed as they are and also receive none.
  const moves: [weight: number, move: () => Promise<void>][] = [
    [10, () => fresh.add()],
    [3, fresh.addSeveral],
    [6, () => stored.correct()],
    [2, stored.renameCartridge],
    [3, otherPhone.changeBehindForm],
    [3, otherPhone.changeBehindQuestion],
    [3, otherPhone.changeBehindEditor],
    [6, () => fresh.add('reloadBatch')],
    [2, () => stored.typeOver('reloadBatch')],
    [3, () => stored.typeOver('load')],
    [2, stored.complete],
    [2, elsewhere.choose],
    [3, elsewhere.speakOrEnter],
    [4, cabinet.tidyUp],
    [2, cabinet.typeNextOver],
    [3, elsewhere.lookElsewhere],
    [2, elsewhere.develop],
    [5, photographer.photograph],
    [1, photographer.reviewAgain],
    [1, person.restart],
    [1, person.takeOtherPhone],
  ];
  // Each move is repeated as often as its weight says, so a uniform draw becomes a weighted one:
  // the weights add up to 67, and a plain `fresh.add()` comes up in about 10 of 67 steps. Changing
  // the order or a weight changes what a given seed plays.
  const bag = moves.flatMap(([weight, move]) => Array.from({ length: weight }, () => move));

  try {
    await person.begin();
    for (let step = 0; step < steps; step += 1) {
      await pick(bag)!();
      // Checking after each move ties a mismatch to the step that has just run.
      await person.check();
    }
    return { story: person.story };
  } catch (error) {
    const { message } = error as Error;
    // The seed leads the message because it is what repeats the run; the original error stays
    // attached as the cause.
    const lines = [`Seed ${seed}: ${message}`, ...person.story, ...person.phone().news()];
    throw new Error(lines.join('\n'), { cause: error });
  } finally {
    // The person is closed before the server they use, and the folder goes last. This also runs
    // when `begin` fails.
    person.close();
    await server.close();
    rmSync(folder, { recursive: true });
  }
}
