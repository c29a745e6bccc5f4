/*
 * Drives the whole cabinet through its labels and texts, as a user or a screen reader would meet
 * it. Most tests open it with fixed data and mocked actions, and `show` redraws the same instance
 * with other data, so its filter and selection live on between the steps. The last two tests use a
 * signed-in app instead, because their answers must be written to the document and come back.
 * Steps that change the list wait until it has been drawn.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { useDocument } from '../../core/core-context';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { loadSaidBy } from '../../reloading/batch/seen-recipe';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { onceDrawn } from '../../ui/once-drawn';
import { PersonalItemCabinet } from './PersonalItemCabinet';

const names = ['Karoo', 'Ridge', 'Veld', 'Berm'];
/**
 * The id equals the name, so expectations can use one word for both. Each make ends in "Arms",
 * which lets one search hit all four rifles.
 */
const rifles = names.map((name) => ({ ...exampleRifle, id: name, name, make: `${name} Arms` }));
const record: LocalData = { ...createDefaultData(), rifles, loads: [exampleLoad] };

/**
 * The actions resolve but change no data; a test that needs a changed record passes it to `show`.
 */
function openCabinet() {
  const actions = {
    onLifecycle: vi.fn(async () => {}),
    onBulkLifecycle: vi.fn(async () => false),
    onEmptyTrash: vi.fn(async () => false),
  };
  const cabinet = (data: LocalData, shown: boolean) => (
    <PersonalItemCabinet
      data={data}
      onCreate={() => {}}
      onEdit={() => {}}
      onPermanentDelete={() => {}}
      shown={shown}
      {...actions}
    />
  );
  const { rerender } = render(cabinet(record, true));
  // `rerender` keeps the component mounted. Rendering anew would reset the state that several
  // tests look at.
  return { ...actions, show: (data: LocalData, shown = true) => rerender(cabinet(data, shown)) };
}

/** The list follows a search when its letters are on the screen. */
const listDrawn = () => act(() => new Promise<void>(onceDrawn));
/**
 * Waits after the click, since the list is drawn later than the filter; an expectation made at
 * once could read the old rows.
 */
async function press(label: string) {
  fireEvent.click(screen.getByLabelText(label));
  await listDrawn();
}
const select = (name: string) => fireEvent.click(screen.getByLabelText(`Add ${name} to selection`));
async function search(text: string) {
  fireEvent.change(screen.getByLabelText('Search personal items'), { target: { value: text } });
  await listDrawn();
}
/**
 * Takes the second word of "Add Karoo to selection", so a name of several words comes out as its
 * first.
 */
const listed = () =>
  screen.queryAllByLabelText(/^Add .* to selection$/).map((box) => box.ariaLabel?.split(' ')[1]);

test('words and kinds narrow the list, and leave the counts of the filters', async () => {
  openCabinet();
  // The leading space and the capitals must not matter, and the two words match across name and
  // make.
  await search(' ridge ARMS');
  expect(listed()).toEqual(['Ridge']);
  // What was found comes first, wherever kinds without a hit would stand.
  expect(screen.getAllByTestId(/^cabinet-section-/)).toHaveLength(1);
  expect(screen.queryByText('No matching items')).toBeNull();
  // Still 4 although one rifle is listed: the counts ignore the search.
  screen.getByLabelText('Show rifles, 4 active');
  // The search text stays in force under the new kind, hence no match until it is cleared.
  await press('Show loads, 1 active');
  screen.getByText('No matching items');
  await press('Clear workspace search');
  expect(listed()).toEqual(['Match']);
  // The kind survives the change of state, so the message speaks of loads.
  await press('Show archived items, 0 items');
  screen.getByText('No archived loads');
});

test('whoever comes back finds their records, and not the Trash that they had looked into', async () => {
  const { show } = openCabinet();
  await press('Show trash items, 0 items');
  expect(listed()).toEqual([]);
  // Hidden but not unmounted, so the return to the active records is the cabinet's own doing.
  show(record, false);
  show(record);
  await listDrawn();
  expect(listed()).toContain('Karoo');
});

test('the details of a record show what its owner wrote of it', async () => {
  const { show } = openCabinet();
  show({ ...record, rifles: [{ ...rifles[0]!, notes: 'Bolt sticks in the heat' }] });
  // Checked before opening as well; otherwise notes that are always on show would pass.
  expect(screen.queryByText(/Bolt sticks/)).toBeNull();
  await press('Show details for Karoo');
  screen.getByText('Notes: Bolt sticks in the heat');
});

test('only the record in use is called active, seen and read aloud', () => {
  const { show } = openCabinet();
  show({ ...record, activeRifleId: 'Ridge' });
  const read = screen.getAllByRole('heading').map(({ ariaLabel }) => ariaLabel ?? '');
  // The match is on capitals, so the word "active" in ordinary text doesn't count. The whole array
  // is compared, which proves that no second heading has it.
  expect(read.filter((label) => /ACTIVE/.test(label))).toEqual([
    expect.stringMatching(/^Ridge\. ACTIVE RIFLE\./),
  ]);
});

test.each([
  ['archived', 'RIFLE ARCHIVED'],
  ['trashed', 'RIFLE IN TRASH'],
  [undefined, 'RIFLE DELETED'],
  ['active', undefined],
] as const)('a load says that its rifle is %s', (state, told) => {
  const lifecycle = { state, restoreTo: 'active', changedAt: '2026-05-01T00:00:00.000Z' };
  const { show } = openCabinet();
  // Without a state the rifle is left out altogether, which is the deleted case.
  show({ ...record, rifles: state ? [{ ...exampleRifle, lifecycle } as never] : [] });
  expect(screen.queryByText(/^RIFLE /)?.textContent).toBe(told);
  // With nothing to tell, the label is searched for "RIFLE " and must not contain it; otherwise it
  // must contain the same words that are seen.
  expect(screen.getByRole('heading', { name: /^Match/ }).ariaLabel?.includes(told ?? 'RIFLE ')).toBe(!!told);
});

test('a search tells what it finds in the archive and in Trash', async () => {
  const { show } = openCabinet();
  const [karoo, ridge, veld, berm] = rifles;
  const [archivedAt, trashedAt] = ['2026-05-01', '2026-05-02'];
  show({
    ...record,
    rifles: [{ ...karoo!, archivedAt }, { ...ridge!, trashedAt }, { ...veld!, trashedAt }, berm!],
  });
  await search('karoo');
  screen.getByText('Found only: 1 archived.');
  // All four makes match: Berm is listed, Karoo is archived, Ridge and Veld are in Trash. So it
  // says "Also found", whereas "karoo" has no active hit and gives "Found only".
  await search('arms');
  screen.getByText('Also found: 1 archived, 2 in Trash.');
  await search('berm');
  expect(screen.queryByText(/found/i)).toBeNull();
});

test('a record by which somebody would load too much says so in the list', () => {
  const { id: rifleId, caliber: cartridge } = exampleRifle;
  const load = { ...exampleLoad, powder: 'N 140', powderChargeGrains: 41.5 };
  const { bullet, bulletWeightGrains, powder } = load;
  // Agrees with the load in cartridge, bullet, weight and powder, so that its maximum applies.
  const plan = { planId: 'p', plan: 'Winter', rifleId, cartridge, bullet, bulletWeightGrains, powder };
  const { show } = openCabinet();
  const warnings = () => screen.queryAllByText(/(exceeds|is the most that is) .*published/);
  expect(warnings()).toEqual([]);
  const noted = { ...exampleRifle, name: 'Veld', notes: `${powder} 41.5 gr` };
  show({ ...record, rifles: [noted], loads: [load], publishedCharges: [{ ...plan, mostGrains: 41 }] });
  // One for the load's 41.5 gr and one for the 41.5 gr in the rifle's notes, both above 41.
  expect(warnings()).toHaveLength(2);
});

test('the selection follows what is listed', async () => {
  const { show } = openCabinet();
  names.forEach(select);
  screen.getByText('4 selected');
  fireEvent.click(screen.getByLabelText('Show names of all 4 selected records'));
  screen.getByText('Karoo • Ridge • Veld • Berm');
  // Karoo leaves the data and thereby the selection.
  show({ ...record, rifles: rifles.slice(1) });
  screen.getByText('3 selected');
  // Coming back isn't being selected again.
  show(record);
  screen.getByText('3 selected');
  // All four rifles match "r", Veld by its make. The selection goes although none of its rows
  // does.
  await search('r');
  expect(screen.queryByText(/ selected$/)).toBeNull();
});

test('one action at a time; a failed one is told, and the next can follow', async () => {
  const { onLifecycle } = openCabinet();
  let fail = (_: Error) => {};
  onLifecycle.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)));
  await press('Show details for Veld');
  const archive = screen.getByLabelText('Archive Veld');
  // Both clicks fall into one `act`, with no redraw between them, so the disabled button alone
  // can't stop the second.
  act(() => {
    fireEvent.click(archive);
    fireEvent.click(archive);
  });
  expect(onLifecycle).toHaveBeenCalledExactlyOnceWith({ kind: 'rifle', id: 'Veld' }, 'archive');
  expect(archive).toHaveProperty('ariaDisabled', 'true');

  // The async `act` lets the rejection be handled and drawn before the message is looked for.
  await act(async () => fail(new Error('Veld changed meanwhile.')));
  screen.getByText(/^Veld changed meanwhile\. Check the record status/);
  await press('Archive Veld');
  expect(onLifecycle).toHaveBeenCalledTimes(2);
  // The retry uses the mock's default, which resolves, and the old message must be gone.
  expect(screen.queryByRole('alert')).toBeNull();
});

/**
 * Reads the live document, so an answer given on a card returns as new data. Fixed data would
 * leave the question standing.
 */
function CabinetOfAccount() {
  return (
    <PersonalItemCabinet
      data={useDocument((latest) => latest)}
      onBulkLifecycle={async () => false}
      onCreate={() => {}}
      onEdit={() => {}}
      onEmptyTrash={async () => false}
      onLifecycle={async () => {}}
      onPermanentDelete={() => {}}
      shown
    />
  );
}

test('whoever reads at a load’s card which powder its name may mean answers there', () => {
  const { cartridge = '', bullet, bulletWeightGrains } = exampleLoad;
  const load = { ...exampleLoad, powder: 'gold tin', powderChargeGrains: 43 };
  // Shares cartridge, bullet and weight with the load; only the powder's name differs, which is
  // what raises the question.
  const said = { cartridge, bullet, bulletWeightGrains, rifleId: 'r', planId: 'p', plan: 'Winter' };
  const publishedCharges = [{ ...said, powder: 'H4350', mostGrains: 41.5 }];
  const { core } = signedInApp({ rifles, loads: [load], publishedCharges });
  renderIn(core, <CabinetOfAccount />);
  screen.getByText(/Is “gold tin” another powder than “H4350”\?/);
  fireEvent.click(screen.getByRole('button', { name: 'NO, IT IS H4350' }));
  expect(screen.queryByText(/another powder than/)).toBeNull();
  // The answer makes both names one powder, so the maximum now applies: 43 is above 41.5.
  screen.getByText(/^43 gr exceeds the published maximum of 41\.5 gr/);
});

test('whoever reads at a batch’s card that its load says another part by now answers there what is in the rounds', async () => {
  const load = { ...exampleLoad, primer: 'BR2' };
  // What the load said when the batch was made, before its primer was changed.
  const loadSaid = loadSaidBy({ ...load, primer: 'Norvik 450' });
  const batch = {
    id: 'box',
    loadId: load.id,
    createdAt: '2026-05-01T08:00:00.000Z',
    primer: 'Norvik 450',
    loadSaid,
  };
  const { core } = signedInApp({ rifles, loads: [load], reloadBatches: [batch] });
  renderIn(core, <CabinetOfAccount />);
  // The old primer now stands only with the batch, so this search brings up the batch's card.
  await search('Norvik 450');
  screen.getByText(/their load said Norvik 450\. By now it says BR2\. Which of the two is in them\?/);
  fireEvent.click(screen.getByRole('button', { name: 'Norvik 450' }));
  expect(screen.queryByText(/Which of the two is in them/)).toBeNull();
  // Read from the stored document, not the screen: the batch keeps the primer that was chosen.
  expect(core.documents.latest().reloadBatches).toMatchObject([{ primer: 'Norvik 450' }]);
});
