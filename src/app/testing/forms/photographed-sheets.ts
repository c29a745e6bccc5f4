import type { World } from '../../../account/record-sync/testing/world';
import { localDateOnly } from '../../../shared/times';
import { type Entry, inRounds, nameOf, recordsIn, type Texts } from './ledger';
import { sheetOf } from './open-form';
import type { Person } from './person';
import type { Work } from './work';

const IMPORT = 'IMPORT INTO ONE BATCH FOR REVIEW';
const CLOSE = 'CLOSE BATCH REVIEW';

/** How somebody answers who has photographed the sheet of a batch that is nowhere yet, loaded today. */
const OF_NEW_BATCH = ['NEW BATCH', 'TODAY', 'AS IT IS NOW'];

/** Batches that come from paper: their values count once somebody has compared them with the photo. */
export function createPhotographer(person: Person, { pick, between }: World) {
  const { ledger, tell, follow, toPage } = person;
  const photographed = new Set<string>();
  let count = 0;

  /** Approves what was read, says more of the batch, and leaves its photo. */
  async function review(entry: Entry, typed: Texts, approved: Texts): Promise<void> {
    const phone = person.phone();
    const { id, owner, texts: found } = entry;
    const work: Work = {
      ...{ kind: 'reloadBatch', id, owner, found, typed: {}, isGuarded: true },
      sheet: sheetOf(id),
    };
    const approve = /^APPROVE (1 CLEAR VALUE|\d+ CLEAR VALUES)$/;
    if (Object.keys(approved).length > 0) await phone.press(approve);
    await person.type(work, typed);
    work.typed = { ...work.typed, ...approved };
    await person.save(work);
    await follow(CLOSE);
  }

  return {
    isPhotographed: (id: string) => photographed.has(id),

    /** Loads a batch, writes it down on paper, and brings it in. */
    async photograph(): Promise<void> {
      const phone = person.phone();
      if (!(await toPage('reloading')) || !phone.sees('TAKE PHOTO')) return;
      const load = ledger.get(ledger.pair().load);
      if (!load) return;
      const coal = `71.${between(1, 9)}`;
      tell(`photographs a sheet of ${nameOf(load)}: ${coal}`);
      await phone.photograph({ coal });
      await person.until('The reading', () => phone.sees(IMPORT));
      await phone.press(IMPORT);
      for (let asked = phone.question(); asked; asked = phone.question()) {
        const label = OF_NEW_BATCH.find((each) => asked.buttons?.some((button) => button.label === each));
        if (!label) throw new Error(`Nobody can answer “${asked.title}” of a new sheet.`);
        tell(`${asked.title} ${label}`);
        await phone.answer(label);
      }
      const made = recordsIn(await phone.stored()).find(
        ({ kind, id }) => kind === 'reloadBatch' && !ledger.get(id),
      );
      if (!made) throw new Error('The photographed sheet has made no batch.');
      const blank = Object.fromEntries(Object.keys(made.texts).map((key) => [key, '']));
      // What is read for all rounds stands there at once; that of a single one counts once it is approved.
      const read = made.texts.coal === coal ? coal : '';
      const texts = { ...blank, ...inRounds(load), date: localDateOnly(), coal: read };
      ledger.write({ ...made, texts, owner: load.id });
      photographed.add(made.id);
      await person.check();
      count += 1;
      await review(ledger.get(made.id)!, { name: `photographed batch ${count}.` }, { coal });
    },

    /** Looks at one of them again. */
    async reviewAgain(): Promise<void> {
      const phone = person.phone();
      if (!(await toPage('reloading'))) return;
      const chosen = pick(
        person.inUse('reloadBatch').filter((each) => photographed.has(each.id) && phone.reads(nameOf(each))),
      );
      if (!chosen) return;
      tell(`reviews ${nameOf(chosen)}`);
      await phone.pressOnCard(nameOf(chosen), 'REVIEW PHOTO VALUES');
      count += 1;
      await review(chosen, { notes: `reviewed ${count}.` }, {});
    },
  };
}

export type Photographer = ReturnType<typeof createPhotographer>;
