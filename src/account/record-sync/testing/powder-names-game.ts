import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { knownCharge, saidBelow } from '../../../records/charges/known-charge';
import { maximumOfBook, withMaximumOfBook } from '../../../records/charges/published/entered-maximum';
import { componentSaving } from '../../../records/forms/component-form';
import { withLoadMade } from '../../../records/forms/load-parts';
import type { LoadProfile } from '../../../records/record-types';
import { household } from './household';
import { createWorld } from './world';

const POWDERS = ['Osprey', 'Harrier', 'Merlin'];
const NAMES = [...POWDERS, 'Kestrel'];
const STEPS = 12;
/** More than any maximum by so much is asked about. */
const TOO_MUCH = 0.4;

const loadOf = (id: string, powder: string): LoadProfile =>
  ({
    ...{ id, name: id, rifleId: 'ridge', cartridge: '6.5 Creedmoor', bullet: 'Fielding Match 140' },
    ...{ bulletWeightGrains: 140, powder, powderChargeGrains: 30, primer: '', brass: '', notes: '' },
    ...{ componentAttachments: [], createdAt: '2026-05-01', updatedAt: '2026-05-01' },
  }) as unknown as LoadProfile;

/** The id of the can that a load is made with. */
const canOf = ({ componentAttachments }: LoadProfile): string =>
  componentAttachments.find(({ role }) => role === 'powder')!.componentId;

interface Phone {
  name: string;
  document(): LocalData;
  edit(change: (document: LocalData) => LocalData): void;
}

function lonePhone(): Phone {
  let document = normalizeData(createDefaultData());
  const edit: Phone['edit'] = (change) => {
    document = normalizeData(change(document));
  };
  return { name: 'A', document: () => document, edit };
}

/** Two phones that meet now and then. */
function pairOfPhones() {
  const { buy, world } = household();
  const pair = ['A', 'B'].map((name) => ({ ...buy(name), name }));
  return {
    phones: pair as Phone[],
    async pass() {
      await world.pass(1000);
      // Nobody types on two phones within one millisecond.
      await new Promise((resolve) => setTimeout(resolve, 2));
    },
    async meet() {
      for (const phone of [...pair, ...pair.slice(0, 1)]) await phone.sync();
    },
  };
}

/**
 * Somebody gives their cans of powder other names, also those of each other, takes them back, and enters what their book gives for what is in
 * them. The ledger knows the last word on each can and name. Fails where a charge above it would pass without a question, and tells what happened.
 */
export async function simulate(seed: number, phoneCount: 1 | 2) {
  const { pick, chance, between } = createWorld(seed);
  const pair = phoneCount === 2 ? pairOfPhones() : undefined;
  const phones = pair?.phones ?? [lonePhone()];
  /** By can, and by name. */
  const ledger = new Map<string, { grains: number; step: number }>();
  const story: string[] = [];

  function load(phone: Phone, powder: string) {
    const id = `load ${story.length}`;
    phone.edit((document) => withLoadMade(document, loadOf(id, powder)));
    story.push(`${phone.name}: ${id} is made with ${powder}`);
  }
  function rename(phone: Phone) {
    const can = pick(phone.document().components.filter(({ categoryCode }) => categoryCode === 'powder'))!;
    const name = pick(NAMES.filter((each) => each !== can.name))!;
    phone.edit(componentSaving.change({ ...componentSaving.formOf(can), name }, can.id, () => true));
    story.push(`${phone.name}: ${can.name} (${can.id}) is called ${name}`);
  }
  /** Who enters more than before is asked, so that isn't played. */
  function enter(phone: Phone) {
    const { loads, publishedCharges } = phone.document();
    const rounds = pick(loads)!;
    const grains = (maximumOfBook(rounds, publishedCharges) ?? 45) - between(1, 3) / 2;
    phone.edit(withMaximumOfBook(rounds, grains));
    // It is read for what the rounds are called today, and so holds for all cans of that name.
    const { components } = phone.document();
    const word = { grains, step: story.length };
    for (const { id, name } of components) if (name === rounds.powder) ledger.set(id, word);
    ledger.set(rounds.powder, word);
    story.push(`${phone.name}: ${rounds.id} (${rounds.powder}) may have ${grains}`);
  }
  function check({ name, document }: Phone) {
    const { loads, publishedCharges } = document();
    for (const rounds of loads) {
      const words = [canOf(rounds), rounds.powder].flatMap((of) => ledger.get(of) ?? []);
      const [last] = words.sort((one, other) => other.step - one.step);
      if (!last) continue;
      const powderChargeGrains = last.grains + TOO_MUCH;
      if (saidBelow(powderChargeGrains, knownCharge({ ...rounds, powderChargeGrains }, publishedCharges)))
        continue;
      const problem = `${name}: nothing is said of ${powderChargeGrains} in ${rounds.id} (${rounds.powder}).`;
      throw new Error([`Seed ${seed}, phones: ${phoneCount}`, ...story, problem].join('\n'));
    }
  }

  for (const powder of POWDERS) load(phones[0]!, powder);
  await pair?.meet();
  for (let step = 0; step < STEPS; step += 1) {
    const phone = pick(phones)!;
    if (chance(0.6)) rename(phone);
    else if (chance(0.8)) enter(phone);
    else load(phone, pick(phone.document().loads)!.powder);
    await pair?.pass();
    if (pair && chance(0.7)) continue;
    await pair?.meet();
    phones.forEach(check);
  }
}
