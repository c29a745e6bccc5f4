import type { World } from '../../../account/record-sync/testing/world';
import { COMPLETE, developLoad } from './develop-load';
import { WORDS } from './form-words';
import { nameOf, recordsIn } from './ledger';
import type { Person } from './person';
import type { StoredRecords } from './stored-records';

/** What else a person does in the app that makes, changes or chooses a record: in the solution, by voice and in load development. */
export function createElsewhere(person: Person, { pick, chance }: World, { cards, change }: StoredRecords) {
  const { ledger, phone, tell, inUse, follow, toPage, save } = person;
  /** The load that was developed last. */
  let developed = '';
  /** The load of which something was said that still has to be entered. */
  let spokenOf = '';

  /** Tells the phone that the load in use has changed, and enters later what. */
  async function speak(): Promise<void> {
    if (!(await follow('Go to Solution')) || !phone().sees(/^VOICE/)) return;
    spokenOf = ledger.pair().load;
    tell(`speaks of ${nameOf(ledger.get(spokenOf)!)}`);
    await phone().say('Save the new velocity of this load');
    await person.until('The proposal', () => phone().sees('REVIEW PROPOSAL'));
  }

  /** Without one, nobody can save the load. */
  const hasRifle = (loadId: string) => ledger.get(ledger.get(loadId)?.owner ?? '') !== undefined;

  /** Develops a load, or goes back there for what the cabinet still lacks of it. */
  async function develop(): Promise<void> {
    if (!(await follow('Open app menu', 'LOAD DEVELOPMENT'))) return;
    await person.until('Load development', () => !phone().reads(/^Opening/));
    if (await developLoad(person)) {
      const made = recordsIn(await phone().stored()).find(
        ({ kind, id }) => kind === 'load' && !ledger.get(id),
      )!;
      tell(`develops ${nameOf(made)}`);
      ledger.write(made);
      ledger.choose({ rifle: made.owner, load: made.id });
      developed = made.id;
    }
    if (!phone().sees(COMPLETE) || !hasRifle(developed)) return;
    tell('completes the load that was developed');
    if (!(await follow(COMPLETE))) return;
    const work = await change(developed, ['primer', 'notes']);
    // What was measured stands there already.
    work.typed.velocity = phone().textIn('load-velocity')!;
    if (!chance(0.6)) return;
    await save(work);
    // Only this form finds the bullet’s own record by its maker and model.
    const told = phone().textLike(/.+ was in (Trash|the archive) and is back/) ?? '';
    const back = ledger.entries().find((entry) => told.includes(`${nameOf(entry)} was in `));
    if (back) ledger.write({ ...back, state: 'active' });
  }

  async function enterSpoken(): Promise<void> {
    if (!(await toPage('loads'))) return;
    const load = ledger.get(spokenOf);
    tell(`enters what was said of ${load ? nameOf(load) : 'a load that is gone'}`);
    if (!(await follow('ENTER IT IN THE LOAD'))) return;
    if (load && hasRifle(load.id)) {
      const work = await change(load.id, ['velocity', 'notes']);
      if (chance(0.7)) await save(work);
    }
    if (await follow('DONE')) spokenOf = '';
  }

  /** Chooses what solutions are calculated for. */
  async function choose(): Promise<void> {
    const rifle = pick(inUse('rifle'));
    if (rifle && chance(0.3)) {
      const choice = `Rifle: ${nameOf(rifle)}`;
      if (!(await follow('Go to Solution')) || !phone().sees(choice)) return;
      tell(`uses ${nameOf(rifle)} for the solution`);
      await phone().press(choice);
      ledger.takeRifle(rifle.id);
      return;
    }
    const kind = pick(['rifle', 'load'] as const)!;
    if (!(await toPage(WORDS[kind].page))) return;
    const chosen = pick(cards(kind));
    if (!chosen) return;
    tell(`uses ${nameOf(chosen)}`);
    await phone().pressOnCard(nameOf(chosen), /^(USE RIFLE|USE LOAD|ACTIVE)$/);
    await person.answer();
    if (chosen.id === ledger.pair().rifle && ledger.pair().load) return;
    if (kind === 'rifle') ledger.takeRifle(chosen.id);
    else if (ledger.fits(chosen)) ledger.choose({ rifle: chosen.owner, load: chosen.id });
  }

  async function lookElsewhere(): Promise<void> {
    const way = pick(['Go to Solution', 'back', 'SETTINGS'] as const)!;
    tell(`looks elsewhere: ${way}`);
    if (way === 'SETTINGS') await phone().press('Open app menu');
    if (way === 'back') await phone().pressBack();
    else await phone().press(way);
    await person.answer();
  }

  return {
    speakOrEnter: () => (spokenOf ? enterSpoken() : speak()),
    develop,
    choose,
    lookElsewhere,
  };
}
