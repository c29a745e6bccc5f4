/*
 * Follows a profile from its sender's document through the file text into a receiver's document,
 * and checks what each side is told. The first tests work on documents in memory:
 * personalProfileExport makes the file, personalProfileCopy reads it, and its addTo goes into
 * update. Many of the later ones add a fake phone that gathers dialogs and files, and they answer
 * a question by pressing a button in it. An export that asks stays pending until then, so these
 * tests start it, wait for a dialog, press, and await it last. Within a test the documents carry
 * on from step to step, so the order of the steps matters.
 */
import { describe, expect, test, vi } from 'vitest';
import { putAway } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { printingPhone } from '../../paper/testing/printing-phone';
import type { DialogRequest } from '../../platform/dialogs';
import { nowIso, paperTime } from '../../shared/times';
import { APP_NOTES } from '../app-notes';
import { answerTo, withConfirmed } from '../called-right';
import { maximumNotice } from '../charges/charge-doubts';
import { knownCharge } from '../charges/known-charge';
import { askedAtLoad, comparisonOf, loadNotice, withCompared } from '../charges/load-notices';
import { powderQuestion } from '../charges/names/powder-question';
import type { WordsNotice } from '../charges/words';
import { barrelOf } from '../rifle/barrel';
import { memoryDocuments } from '../testing/memory-documents';
import { velocityGap } from '../velocity/measured-velocity';
import { openVelocity } from '../velocity/open-velocity';
import { muzzleVelocityProvenance } from '../velocity/provenance';
import type { VelocityGap } from '../velocity/session-beside-load';
import { temperatureOfVelocity } from '../velocity/velocity-time';
import { ownBesideCopy } from './own-beside-copy';
import { exportPersonalProfile, importPersonalProfile } from './profile-actions';
import { importedWhen, personalProfileCopy } from './profile-copy';
import { personalProfileExport } from './profile-export';

const attachment = (componentId: string) => ({ componentId, role: 'scope', attachedAt: 'then' });

/**
 * Several loose ends test the choice of what belongs to the pair: c9 is attached but has no
 * record, c3 is attached to nothing, e2 is set for the other rifle alone, and d2 names a load that
 * isn't in the list.
 */
function senderDocuments() {
  const setting = { title: 'Die', value: '1' };
  return memoryDocuments({
    activeRifleId: 'r1',
    activeLoadId: 'l1',
    rifles: [
      {
        id: 'r1',
        name: 'My 6.5 Creedmoor',
        caliber: '6.5 CM',
        componentAttachments: [attachment('c1'), attachment('c9')],
      },
      { id: 'r2', name: 'Other', caliber: '6.5 CM' },
    ],
    loads: [
      {
        id: 'l1',
        rifleId: 'r1',
        name: '140',
        cartridge: '6.5 Creedmoor',
        componentAttachments: [attachment('c2')],
      },
    ],
    components: ['c1', 'c2', 'c3'].map((id) => ({ id, name: id, categoryCode: 'scope' })),
    reloadingEquipment: ['e1', 'e2'].map((id) => ({ id, name: id })),
    equipmentSettings: [
      { ...setting, id: 's1', equipmentId: 'e1', rifleId: 'r1' },
      { ...setting, id: 's2', equipmentId: 'e1' },
      { ...setting, id: 's3', equipmentId: 'e2', rifleId: 'r2' },
    ],
    dopeRecords: [
      { id: 'd1', rifleId: 'r1', loadId: 'l1', distanceM: 600 },
      { id: 'd2', rifleId: 'r1', loadId: 'l2' },
    ],
  } as never);
}

const ids = (records: readonly { id: string }[]) => records.map(({ id }) => id);

test('the file holds the active pair with what belongs to it', () => {
  const profile = personalProfileExport(senderDocuments().latest());
  expect(profile).toMatchObject({ rifle: { id: 'r1' }, load: { id: 'l1' } });
  // s2 names neither a rifle nor a load, so it may hold for this pair and goes along with e1. c9
  // has no record to send, though r1 lists it.
  expect([profile.dope, profile.components, profile.equipment, profile.equipmentSettings].map(ids)).toEqual([
    ['d1'],
    ['c1', 'c2'],
    ['e1'],
    ['s1', 's2'],
  ]);
});

test('what a published part has put out of a rifle and its load comes back with their owner alone', () => {
  const replaced = { scope: { by: 'ridge', own: { scope: 'Old 10x' }, chosen: {} } };
  const sender = senderDocuments();
  sender.update((now) => ({
    ...now,
    rifles: now.rifles.map((rifle) => ({ ...rifle, replaced })),
    loads: now.loads.map((load) => ({ ...load, replaced })),
  }));
  // The whole text is searched, so the former scope may not turn up at any depth. It stands in
  // replaced.own of both the rifle and the load.
  expect(JSON.stringify(personalProfileExport(sender.latest()))).not.toContain('Old 10x');
});

test('a copy is independent of the sender’s records and becomes the active pair', () => {
  const fileText = JSON.stringify(personalProfileExport(senderDocuments().latest()));
  // The receiver starts with the same ids as the sender, r1 and l1 included, so an import that
  // kept the ids of the file would clash with them.
  const receiver = senderDocuments();
  // Without parts of its own, the receiver has to get both from the file.
  receiver.update((now) => ({ ...now, components: [] }));
  receiver.update(personalProfileCopy(fileText).addTo);
  // This stays the state after the first import. Later updates go to the receiver alone, and the
  // checks further down still read this one.
  const document = receiver.latest();
  const [rifle] = document.rifles.slice(-1);
  const [load] = document.loads.slice(-1);
  expect([rifle?.name, load?.name]).toEqual(['My 6.5 Creedmoor (imported)', '140 (imported)']);
  // The two rifles that were here before have no import date; the third has the time at which it
  // was made here.
  expect(document.rifles.map(importedWhen)).toEqual(['', '', `imported ${paperTime(rifle?.createdAt)}`]);
  // Changed notes must not make a known part look like another one: the next imports still have to
  // find both.
  receiver.update(({ components, ...now }) => ({
    ...now,
    components: components.map((part) => ({ ...part, notes: 'In the safe' })),
  }));
  // The name counts the copies, “imported 2” and then “imported 3”, while the parts stay at two.
  for (const next of [2, 3]) {
    receiver.update(personalProfileCopy(fileText).addTo);
    const again = receiver.latest().rifles.at(-1);
    expect(again?.name).toBe(`My 6.5 Creedmoor (imported ${next})`);
    // The same scope is no third one.
    expect(again?.componentAttachments).toMatchObject([{ componentId: document.components[0]?.id }]);
    expect(receiver.latest().components).toHaveLength(2);
  }
  // A part in the trash that a new copy needs comes back, rather than staying put away or being
  // made a second time.
  const trash = { action: 'trash', nextState: 'trashed' } as const;
  receiver.update(({ components, ...now }) => ({
    ...now,
    components: components.map((part) => putAway(part, trash, nowIso())),
  }));
  receiver.update(personalProfileCopy(fileText).addTo);
  expect(receiver.latest().components.map(({ archivedAt }) => archivedAt)).toEqual([null, null]);
  expect([document.activeRifleId, document.activeLoadId]).toEqual([rifle?.id, load?.id]);
  expect(load?.rifleId).toBe(rifle?.id);
  // The imported DOPE record stands first in its list, whereas the rifle and load were added at
  // the end of theirs.
  expect(document.dopeRecords[0]).toMatchObject({ rifleId: rifle?.id, loadId: load?.id, distanceM: 600 });

  const newComponents = document.components;
  // One of the two attachments is left: c9 had no part in the file that it could point to.
  expect(rifle?.componentAttachments).toEqual([{ ...attachment('c1'), componentId: newComponents[0]?.id }]);
  const [newTool] = document.reloadingEquipment.slice(-1);
  // The receiver had three settings of its own, so the copies start at index 3. The rifle of s1 is
  // translated to its new id; s2 had no owner and gets null for both.
  expect(document.equipmentSettings.slice(3)).toMatchObject([
    { equipmentId: newTool?.id, rifleId: rifle?.id, loadId: null },
    { equipmentId: newTool?.id, rifleId: null, loadId: null },
  ]);
  // No id may occur twice over these four lists, with the receiver's own records and the imported
  // ones taken together.
  const all = [document.rifles, document.loads, document.components, document.dopeRecords].flatMap(ids);
  expect(new Set(all).size).toBe(all.length);
});

test('a scope out of a file is none that another rifle here has, though it is called the same', () => {
  // The time of attachment is what tells two scopes apart here: the part's id, its name and its
  // role are equal on both sides.
  const glass = { ...attachment('c1'), attachedAt: '2026-01-01T08:00:00.000Z' };
  const sender = senderDocuments();
  const withScope = (attachedAt: string) => (now: LocalData) => ({
    ...now,
    rifles: now.rifles.map((rifle) => ({ ...rifle, componentAttachments: [{ ...glass, attachedAt }] })),
  });
  sender.update(withScope(glass.attachedAt));
  const { addTo } = personalProfileCopy(JSON.stringify(personalProfileExport(sender.latest())));
  // Puts the one addTo into a fresh document each time, so the two cases don't see each other's
  // import.
  const scopeHere = (attachedAt: string) => {
    const friend = senderDocuments();
    friend.update(withScope(attachedAt));
    friend.update(addTo);
    return friend.latest().rifles.at(-1)?.componentAttachments[0]?.componentId;
  };
  // Attached on 1 March here and on 1 January in the file: that is another scope, and the copy may
  // not share c1.
  expect(scopeHere('2026-03-01T08:00:00.000Z')).not.toBe('c1');
  // The sender's own rifle, come back.
  expect(scopeHere(glass.attachedAt)).toBe('c1');
});

test('a tool goes without its settings for other loads and rifles; those of an older file say whose they are', () => {
  const sender = senderDocuments();
  const die = { equipmentId: 'e1', title: 'Seater', rifleId: null, loadId: null };
  // One setting for each case: the load that is sent, another load, another rifle, and none in
  // particular.
  const equipmentSettings = [
    { ...die, id: 's1', value: '3.10', loadId: 'l1' },
    { ...die, id: 's2', value: '4.35', loadId: 'l2' },
    { ...die, id: 's3', value: '4.15', rifleId: 'r2' },
    { ...die, id: 's4', value: '4.00' },
  ];
  const other = { ...sender.latest().loads[0]!, id: 'l2', name: 'Match C' };
  sender.update((now) => ({ ...now, loads: [...now.loads, other], equipmentSettings }) as never);
  const profile = personalProfileExport(sender.latest());
  // Reads the file into an empty document, so the titles listed are those of the import alone.
  const titles = (file: object) => {
    const friend = memoryDocuments();
    friend.update(personalProfileCopy(JSON.stringify(file)).addTo);
    return friend.latest().equipmentSettings.map(({ title, value }) => `${title}: ${value}`);
  };
  expect(titles(profile)).toEqual(['Seater: 3.10', 'Seater: 4.00']);
  // Neither the other load's name nor the other rifle's id may leave with the tool.
  expect(JSON.stringify(profile)).not.toMatch(/Match C|"r2"/);
  // Such a file still has the foreign settings in it and, under otherOwners, a name for each
  // foreign id. The import puts that name into the title; s1 and s4 need no mark.
  const older = { ...profile, equipmentSettings, otherOwners: { l2: 'Match C', r2: 'Other' } };
  expect(titles(older)).toEqual([
    'Seater: 3.10',
    'Seater (of another load: Match C): 4.35',
    'Seater (of another rifle: Other): 4.15',
    'Seater: 4.00',
  ]);
  // JSON.stringify drops an undefined member, so this file has no otherOwners. The mark stays,
  // without a name.
  expect(titles({ ...older, otherOwners: undefined })[1]).toBe('Seater (of another load): 4.35');
});

// Text that is no JSON, JSON that is no profile, another format, an absent load and a load that is
// a string end in the same refusal, instead of an error from the parser.
test.each([
  ['hello'],
  ['null'],
  ['[]'],
  ['{"format":"QUENLARK_PERSONAL_PROFILE_V1","rifle":{},"load":{}}'],
  ['{"format":"QUENLARK_PERSONAL_PROFILE_V2","rifle":{}}'],
  ['{"format":"QUENLARK_PERSONAL_PROFILE_V2","rifle":{},"load":"l"}'],
])('the file %s is refused', (fileText) => {
  expect(() => personalProfileCopy(fileText)).toThrow(/not a compatible TallowVane/);
});

// A decimal comma makes the charge a string, and a minus makes it impossible. Neither is turned
// into a number that somebody might load by; the refusal quotes the value as it stands in the
// file.
test.each(['37,2', -37.2])(
  'a charge of %j in a file that somebody has changed is refused with its reason',
  (charge) => {
    const load = { powderChargeGrains: charge };
    const file = JSON.stringify({ format: 'QUENLARK_PERSONAL_PROFILE_V2', rifle: {}, load });
    expect(() => personalProfileCopy(file)).toThrow(`The load’s powder charge in this file is “${charge}”`);
  },
);

test('a file with next to nothing in it is still a profile', () => {
  // The format, a rifle and a load are enough. A number in place of the DOPE list and a null among
  // the parts count as nothing, so the summary says 0 for both.
  const fileText =
    '{"format":"QUENLARK_PERSONAL_PROFILE_V2","rifle":{},"load":{},"dope":5,"components":[null]}';
  const copy = personalProfileCopy(fileText);
  expect(copy.summary).toBe(
    'Rifle: Unnamed rifle\nLoad: Unnamed load\nComponents: 0\nEquipment: 0\nDOPE records: 0',
  );
  const documents = memoryDocuments();
  documents.update(copy.addTo);
  // The summary may say “Unnamed rifle”, but the record that is added gets a name, and the import
  // mark with it.
  expect(documents.latest().rifles[0]?.name).toBe('Imported rifle (imported)');
});

/**
 * Gives the file without the maximum that came with its load: the undefined member is gone once
 * the object is text again.
 */
const withoutMaximum = (fileText: string) => {
  const file = JSON.parse(fileText);
  return JSON.stringify({ ...file, load: { ...file.load, publishedCharge: undefined } });
};

describe('on the way out and in', () => {
  // Dialogs are just gathered here; nothing is answered until a test calls onPress of one of their
  // buttons.
  function phone() {
    const shown: DialogRequest[] = [];
    return {
      ...printingPhone(),
      shown,
      // Resolves at once, so an export goes straight on to read the document.
      hearFirst: async () => {},
      dialogs: { show: (request: DialogRequest) => void shown.push(request) },
    };
  }

  // The texts of several files would run together with a comma between them, so whoever parses the
  // result needs a single file in the phone.
  const textOf = ({ files }: Pick<ReturnType<typeof phone>, 'files'>) =>
    [...files.contents.values()].map((bytes) => new TextDecoder().decode(bytes)).join();

  test('the file is named after the rifle and shared, or shown where sharing is impossible', async () => {
    const { shown, sent, phone: device, ...ports } = phone();
    const documents = senderDocuments();
    // The dot and the spaces in “My 6.5 Creedmoor” become hyphens in the file name.
    const address = 'file:///cache/TallowVane-My-6-5-Creedmoor.json';
    await exportPersonalProfile({ ...ports, documents });
    expect([...ports.files.contents.keys()]).toEqual([address]);
    expect(sent).toEqual([address]);

    device.canShare = false;
    await exportPersonalProfile({ ...ports, documents });
    await exportPersonalProfile({ ...ports, documents: memoryDocuments() });
    // Of three exports two show a dialog: the first was shared and says nothing, the second tells
    // the address, and the third has no rifle to export.
    expect(shown.map(({ title, message }) => `${title}: ${message}`)).toEqual([
      `Profile exported: ${address}`,
      expect.stringMatching(/^Export failed: Select or create a rifle/),
    ]);
  });

  test('the copy of a calibrated load has the coefficient that its sender’s clicks are made with, and both sides hear of it', async () => {
    const { shown, phone: _, ...ports } = phone();
    const sender = senderDocuments();
    // The load itself has 30 °C for a velocity of 2500 fps. velocityAtC below says 12, and 12 is
    // what has to arrive in the copy.
    const former = { muzzleVelocityTemperatureC: 30, temperatureOfFps: 2500 };
    sender.update((now) => ({
      ...now,
      loads: now.loads.map((load) => ({ ...load, ...former, bcG7: 0.225 })),
    }));
    const calibrationDoubt = () => 'It rests on a slip.';
    const told = { calibratedBcG7: () => 0.2046, calibrationDoubt, velocityAtC: () => 12 };
    await exportPersonalProfile({ ...ports, told, documents: sender });
    // Read before the picked file is written further down, while the exported one is the only file
    // in the phone.
    const fileText = textOf(ports);
    // The sender reads it in the dialog after the export, the receiver in the summary of the copy.
    for (const text of [shown[0]?.message, personalProfileCopy(fileText).summary]) {
      expect(text).toMatch(
        /solutions use the calibrated G7 0\.2046 in place of 0\.225\. .* It rests on a slip\./,
      );
    }
    const friend = memoryDocuments();
    friend.update(personalProfileCopy(fileText).addTo);
    const [copy] = friend.latest().loads;
    // The copy has the calibrated value as its own coefficient, not the 0.225 that the sender's
    // load holds.
    expect(copy?.bcG7).toBe(0.2046);
    expect(temperatureOfVelocity(copy!)).toBe(12);

    // Its sender has the same, in other places.
    const uri = 'file:///cache/picked/p.json';
    await ports.files.writeText(uri, fileText);
    const pick = async () => [{ uri, name: 'p.json', mediaType: null, size: null }];
    // told is passed on the way in as well: the load here holds 0.225 and the file 0.2046, and the
    // two agree once the load is taken as it would be copied.
    await importPersonalProfile({ ...ports, told, documents: sender, documentPicker: { pick } });
    expect(shown.at(-1)?.message).toContain('The copy says the same as your “My 6.5 Creedmoor” and “140”.');
  });

  // velocityOfShots counts while its fps equals the velocity of the load: 2695.2 on both sides is
  // measured, whereas 2600 beside 2695.2 means that another value was typed since.
  test.each<[string, object, VelocityGap | undefined]>([
    [
      'measured in load development',
      { velocityOfShots: { fps: 2695.2, analysisId: 'analysis of the ladder' } },
      undefined,
    ],
    ['typed', {}, 'never measured'],
    [
      'typed since it was measured',
      { velocityOfShots: { fps: 2600, analysisId: 'analysis of the ladder' } },
      'never measured',
    ],
  ])('the copy of a load knows that its velocity was %s, also once it is sent on', (_, members, gap) => {
    const sender = senderDocuments();
    const load = { ...sender.latest().loads[0]!, muzzleVelocityFps: 2695.2, ...members };
    const gapIn = (document: LocalData) =>
      velocityGap(document.loads.at(-1)!, document, document.rifles.at(-1)!);
    let document: LocalData = { ...sender.latest(), loads: [load] };
    // Each round sends the copy of the round before, so the second shows that the knowledge
    // survives in a copy of a copy.
    for (const _ of ['friend', 'friend of that one']) {
      const file = JSON.stringify(personalProfileExport(document));
      // That the velocity was measured goes along, without the id of an analysis that the receiver
      // hasn't got.
      expect(file).not.toContain('analysis of the ladder');
      document = personalProfileCopy(file).addTo(memoryDocuments().latest());
      expect(gapIn(document)).toBe(gap);
    }
    const own = { ...sender.latest(), loads: [load] };
    const back = personalProfileCopy(JSON.stringify(personalProfileExport(own)));
    // Back with its owner the copy still counts as the same load, though the id of the analysis is
    // gone from it.
    expect(ownBesideCopy(own, back).isSame).toBe(true);
  });

  test('a velocity that its sender keeps beside what they have measured holds in the copy, and isn’t called measured', () => {
    const sender = senderDocuments().latest();
    const load = { ...sender.loads[0]!, muzzleVelocityFps: 2750 };
    // The shots give 2690 fps and the load says 2750: this gap is what the sender can settle.
    const session = {
      id: 'session-1',
      loadId: load.id,
      meanFps: 2690,
      createdAt: '2099-01-01T08:00:00.000Z',
    };
    const measured = { ...sender, loads: [load], chronographSessions: [session] } as LocalData;
    // Confirms the answers that the open question brings with it, after which the 2750 fps stand
    // as settled.
    const kept = withConfirmed(openVelocity(load, measured)!.answers)(measured);
    // The copy goes into an empty document without sessions, so the gap and the badge can come
    // from the file alone.
    const toldOf = (own: LocalData) => {
      const copy = personalProfileCopy(JSON.stringify(personalProfileExport(own))).addTo(
        memoryDocuments().latest(),
      );
      const { badge } = muzzleVelocityProvenance(copy.loads[0]!, copy, copy.rifles[0], undefined);
      return [velocityGap(copy.loads[0]!, copy, copy.rifles[0]), badge];
    };
    const bySender = expect.objectContaining({ by: 'its sender', fps: 2690 });
    // Unsettled, the gap goes along and names the sender as its source. Settled, the gap is gone,
    // and the badge tells who decided instead of speaking of a measurement.
    expect(toldOf(measured)).toEqual([bySender, 'USER ENTERED · EDITABLE']);
    expect(toldOf(kept)).toEqual([undefined, 'SETTLED BY ITS SENDER']);
  });

  test('the copy of a load says that its velocity was measured with another barrel, until somebody has said that it holds', () => {
    const sender = senderDocuments().latest();
    const fps = 2720.7;
    const session = {
      id: 's',
      loadId: sender.loads[0]!.id,
      meanFps: fps,
      createdAt: '2026-04-01T08:00:00.000Z',
    };
    // The session of 1 April lies before 1 May, until when the 600 mm barrel was on the rifle. Its
    // 2720.7 fps therefore belong to that barrel and not to the present one of 700 mm.
    const formerBarrels = [
      { ...barrelOf(sender.rifles[0]!), barrelLengthMm: 600, until: '2026-05-01T08:00:00.000Z' },
    ];
    let document = {
      ...sender,
      rifles: [{ ...sender.rifles[0]!, formerBarrels, barrelLengthMm: 700 }],
      loads: [{ ...sender.loads[0]!, muzzleVelocityFps: fps, velocityOfShots: { fps, sessionId: 's' } }],
      chronographSessions: [session],
    } as unknown as LocalData;
    // Reads the variable at each call, because send and the confirmation below put another
    // document into it.
    const open = () => openVelocity(document.loads[0]!, document);
    const send = () => {
      const file = JSON.stringify(personalProfileExport(document));
      document = personalProfileCopy(file).addTo(memoryDocuments().latest());
    };
    // The doubt has to outlast a second sending, and still be told as the word of the sender.
    for (const _ of ['friend', 'friend of that one']) {
      send();
      // The space between number and unit is a no-break one, which a plain space in this text
      // would not match.
      expect(open()).toMatchObject({
        text: 'This load’s 2720.7\u00a0fps was measured with another barrel, says its sender.',
        aloud: { doubt: 'former barrel' },
      });
    }
    document = withConfirmed(open()!.answers)(document);
    expect(open()).toBeNull();
    // The confirmation travels, too: the next receiver isn't asked again about what was settled
    // before.
    send();
    expect(open()).toBeNull();
  });

  test('a load above its published maximum is given away only on purpose, and says so there, too', async () => {
    const { shown, sent, phone: _, ...ports } = phone();
    const sender = senderDocuments();
    // Both tools get a serial number, but e2 stays at home, so the question speaks of one.
    const tools = sender.latest().reloadingEquipment.map((tool) => ({ ...tool, serialNumber: 'S/N 7' }));
    sender.update((now) => ({ ...now, reloadingEquipment: tools }));
    // 42 gr is half a grain above the plan's 41.5 gr. The 43 gr in the rifle's notes are a second
    // finding, which the summary has to tell separately.
    const recipe = { bullet: 'Match 140', bulletWeightGrains: 140, powder: 'N 150', powderChargeGrains: 42 };
    const plan = { planId: 'plan-1', plan: 'Ladder', rifleId: 'r1', cartridge: '6.5 Creedmoor' };
    sender.update((now) => ({
      ...now,
      loads: now.loads.map((load) => ({ ...load, ...recipe })),
      publishedCharges: [{ ...plan, ...recipe, mostGrains: 41.5 }],
      rifles: now.rifles.map((rifle) => ({ ...rifle, notes: 'N150 43 gr' })),
    }));
    const exceeds = '42 gr exceeds the published maximum of 41.5 gr that the plan “Ladder”';
    // Not awaited yet: the promise stays open until a button is pressed, so waiting for it here
    // would never end.
    const exported = exportPersonalProfile({ ...ports, documents: sender });
    await vi.waitUntil(() => shown.length > 0);
    // The empty list shows that nothing has left while the question is open.
    expect([sent, shown.at(-1)?.message]).toEqual([[], expect.stringContaining(`${exceeds} gives`)]);
    // One question tells of both.
    expect(shown).toHaveLength(1);
    expect(shown[0]?.message).toContain('1 serial number');
    // The last button is the one that exports; cancelling comes first in this question.
    shown.at(-1)?.buttons?.at(-1)?.onPress?.();
    await exported;
    expect(sent).toHaveLength(1);

    const fileText = textOf(ports);
    const copy = personalProfileCopy(fileText);
    expect(copy.summary).toContain(`${exceeds} that came with a load gives`);
    expect(copy.summary).toMatch(/“43 gr” is written here.* NOTED: “N150 43 gr”/);
    // The receiver knows 40.9 gr for the same recipe, while the file says 41.5 gr. The lower of
    // the two has to be told.
    const lowered = { ...plan, ...recipe, mostGrains: 40.9 };
    expect(personalProfileCopy(fileText, { publishedCharges: [lowered] }).summary).toMatch(
      /maximum of 40\.9 gr/,
    );
    // With its own maximum taken out of the file, the load meets a plan for another bullet of 139
    // gr. That is something to compare 42 gr with, not a maximum for this recipe.
    const ownPlan = { ...lowered, planId: 'own', bullet: 'Hunter', bulletWeightGrains: 139 };
    expect(personalProfileCopy(withoutMaximum(fileText), { publishedCharges: [ownPlan] }).summary).toMatch(
      /Compare 42 gr/,
    );
    const friend = memoryDocuments();
    friend.update(copy.addTo);
    const { loads, publishedCharges } = friend.latest();
    // A second load of the same recipe without a maximum of its own. It has to find the one that
    // the import added to publishedCharges.
    const typed = { ...loads[0]!, id: 'typed', publishedCharge: undefined };
    for (const load of [loads[0], typed]) {
      expect(maximumNotice(42, knownCharge(load, publishedCharges))).toMatch(exceeds);
    }
  });

  test('what is written on its powder is held to the rifle that comes along, though a larger case takes more', () => {
    const sender = senderDocuments();
    const components = [{ id: 'c2', name: 'N 150', categoryCode: 'powder', notes: 'Match 43 gr' }] as never;
    sender.update((now) => ({ ...now, components }));
    // The cartridge also serves as the id of plan and rifle, since the two entries need to differ
    // in nothing but case and maximum.
    const most = (cartridge: string, mostGrains: number) => ({
      ...{ planId: cartridge, plan: 'Ladder', rifleId: cartridge, cartridge, mostGrains },
      ...{ bullet: 'Match 140', bulletWeightGrains: 140, powder: 'N 150' },
    });
    // The 43 gr on the powder lie between the two: above the 41.5 gr for the case of this rifle
    // and below the 50 gr of the larger one. Held to the 50 gr, they would pass unnoticed.
    const publishedCharges = [most('6.5 Creedmoor', 41.5), most('6.5 PRC', 50)];
    const fileText = JSON.stringify(personalProfileExport(sender.latest()));
    expect(personalProfileCopy(fileText, { publishedCharges }).summary).toContain(
      'N 150: “43 gr” is written here, and 41.5 gr is the most that is published',
    );
  });

  test('a recipe that stands only in a load’s notes is held to its maximum at both ends, too', async () => {
    const { shown, phone: _, ...ports } = phone();
    const sender = senderDocuments();
    // The fields for powder and charge are as good as empty, so the 43 gr of N 150 can be had from
    // the notes alone.
    const recipe = { bullet: 'Match 140', bulletWeightGrains: 140, powder: '', powderChargeGrains: 0 };
    const ofPlan = { planId: 'plan-1', plan: 'Ladder', rifleId: 'r1', cartridge: '6.5 Creedmoor' };
    // In the plan the powder has to follow the spread recipe, or the empty one from there would
    // replace it.
    sender.update((now) => ({
      ...now,
      loads: now.loads.map((load) => ({ ...load, ...recipe, notes: 'N 150, 43 gr, CCI 200' })),
      publishedCharges: [{ ...ofPlan, ...recipe, powder: 'N 150', mostGrains: 41.5 }],
    }));
    const told = '“43 gr” is written here, and 41.5 gr is the most that is published for N 150 by now.';
    // This question is never answered, so no file comes of it. The copy below is made from an
    // export of its own.
    void exportPersonalProfile({ ...ports, documents: sender });
    await vi.waitUntil(() => shown.length > 0);
    expect(shown[0]?.message).toContain(told);
    const copy = personalProfileCopy(JSON.stringify(personalProfileExport(sender.latest())));
    expect(copy.summary).toContain(told);
    const friend = memoryDocuments();
    friend.update(copy.addTo);
    const { loads, publishedCharges } = friend.latest();
    // The third place that has to tell it is the load itself, once it is in the friend's document.
    expect(loadNotice(loads[0]!, publishedCharges)).toContain(told);
  });

  test('that a nickname means a powder of the book holds for a load on its friend’s phone, too', () => {
    const sender = senderDocuments();
    const ofBook = { rifleId: 'r1', cartridge: '6.5 Creedmoor', bullet: 'Stag', bulletWeightGrains: 140 };
    // “red tin” is no name that the book has. Its 45.8 gr are 0.8 above the book's 45 gr, which
    // shows once the nickname is tied to Rothwild R3.
    const recipe = { bullet: 'Stag', bulletWeightGrains: 140, powder: 'red tin', powderChargeGrains: 45.8 };
    const stated = { ...ofBook, id: 'book', powder: 'Rothwild R3', mostGrains: 45, updatedAt: nowIso() };
    sender.update((now) => ({
      ...now,
      loads: now.loads.map((load) => ({ ...load, ...recipe })),
      statedMaxima: [stated],
    }));
    // Keeps the first answer to the question, which ties the nickname to the powder of the book.
    sender.update(withConfirmed(powderQuestion('red tin', [{ powder: 'Rothwild R3' }]).answers[0]!.keeps));
    const copy = personalProfileCopy(JSON.stringify(personalProfileExport(sender.latest())));
    const exceeds = /^45\.8 gr exceeds the published maximum of 45 gr that the book of whoever sent a load/;
    // Other lines come before the notice in the summary, so the leading ^ is cut off here; the
    // notice by itself is held to it below.
    expect(copy.summary).toMatch(new RegExp(exceeds.source.slice(1)));
    // This document is empty and has no answer about the nickname, so what it means has to come
    // with the file.
    const friend = memoryDocuments();
    friend.update(copy.addTo);
    const { loads, publishedCharges } = friend.latest();
    expect(maximumNotice(45.8, knownCharge(loads[0], publishedCharges))).toMatch(exceeds);
    // With a maximum that applies to the load, there is nothing left to compare.
    expect(comparisonOf(loads[0]!, publishedCharges)).toBeUndefined();
  });

  test('what a charge is to be compared with goes along, though its owner has compared the two', async () => {
    const { shown, sent, phone: _, ...ports } = phone();
    const sender = senderDocuments();
    const plan = { planId: 'plan-1', plan: 'Ladder', rifleId: 'r1', cartridge: '6.5 Creedmoor' };
    const known = {
      ...plan,
      bullet: 'Match 140',
      bulletWeightGrains: 140,
      powder: 'N 150',
      mostGrains: 41.5,
    };
    // Powder and weight are those of the plan, but the bullet is another. The 41.5 gr are
    // therefore no maximum for this load, and its 43 gr have to be compared with them.
    const recipe = { bullet: 'Hunter', bulletWeightGrains: 140, powder: 'N 150', powderChargeGrains: 43 };
    sender.update((now) => ({
      ...now,
      loads: now.loads.map((load) => ({ ...load, ...recipe })),
      publishedCharges: [known],
    }));
    // The sender has compared the two, which settles it for their own load. The export still has
    // to ask, and the friend still has to compare.
    sender.update((now) => withCompared(now.loads[0]!.id)(now));
    const exported = exportPersonalProfile({ ...ports, documents: sender });
    await vi.waitUntil(() => shown.length > 0);
    shown.at(-1)?.buttons?.at(-1)?.onPress?.();
    await exported;
    const copy = personalProfileCopy(textOf(ports));
    expect(copy.summary).toMatch(/Compare 43 gr/);
    const friend = memoryDocuments();
    friend.update(copy.addTo);
    const { loads, publishedCharges } = friend.latest();
    expect(comparisonOf(loads[0]!, publishedCharges)?.message).toMatch(/Compare 43 gr/);
  });

  // A gram is about 15.43 grains, so 2.85 g would be some 44 gr, a charge of quite another size
  // than 2.85 gr.
  test('a charge in grams that a file calls grains is asked about as a typed one is, until its owner has answered', async () => {
    const sender = senderDocuments();
    sender.update(({ loads: [load], ...document }) => ({
      ...document,
      loads: [{ ...load!, bullet: 'Match', bulletWeightGrains: 140, powderChargeGrains: 2.85 }],
    }));
    const { addTo, summary } = personalProfileCopy(JSON.stringify(personalProfileExport(sender.latest())));
    const asked = '2.85 gr of powder is too little for 2600 fps. Grams?';
    expect(summary).toContain(asked);
    const friend = memoryDocuments();
    friend.update(addTo);
    // Looks into the latest document at each call, since the confirmation below changes it.
    const told = () => askedAtLoad(friend.latest().loads[0]!, friend.latest());
    const [{ words, message, answers }] = told() as [WordsNotice];
    expect([message, answers?.[0]?.label]).toEqual([asked, 'NO, IT IS 2.85 GRAINS']);
    // The answer is kept under the question and the words that it was about, as a press of the
    // button would have it.
    friend.update(withConfirmed([answerTo(message, words)]));
    expect(told()).toEqual([]);
  });

  test('private notes and serial numbers leave only with the sender’s word; what warns of the load always does', async () => {
    const { shown, phone: _, ...ports } = phone();
    const sender = senderDocuments();
    // The note on the parts is one that the app writes itself and doesn't count as private; the
    // texts of the rifle and the tools do.
    const written = {
      rifles: { notes: 'Safe behind the stairs' },
      reloadingEquipment: { serialNumber: 'S/N 4711', notes: 'Second hand from Piet' },
      components: { notes: APP_NOTES.partOfRifle },
    };
    // Runs an export up to its question, presses the button of the given label and returns what
    // was asked and what was written. A label that isn't there would press nothing, and the wait
    // for the export would never end.
    async function exported(answer: string, missing = '') {
      const told = { missingDope: () => missing };
      const leaving = exportPersonalProfile({ ...ports, documents: sender, told });
      await vi.waitUntil(() => shown.length > 0);
      // Taking the dialog out empties the list again; otherwise the next call would stop waiting
      // at an old one.
      const { message, buttons } = shown.pop()!;
      buttons?.find(({ label }) => label === answer)?.onPress?.();
      await leaving;
      return { message, file: textOf(ports) };
    }
    const note = <Item extends object>(items: readonly Item[], words: object) =>
      items.map((item) => ({ ...item, ...words }));

    sender.update((now) => ({ ...now, components: note(now.components, written.components) }));
    // With nothing but the app's own notes there is no question, so this export can be awaited
    // straight away.
    await exportPersonalProfile({ ...ports, documents: sender });
    expect(shown).toEqual([]);

    // Whoever has to say first which of two results is right reads it before the file leaves.
    expect((await exported('EXPORT WITHOUT THEM', 'Two phones differ.')).message).toBe('Two phones differ.');

    sender.update((now) => ({ ...now, loads: note(now.loads, { notes: 'Sticky bolt in the heat' }) }));
    // Nothing could be left out, so there is no “all” to choose.
    expect((await exported('EXPORT')).file).toContain('Sticky bolt');

    // fieldTimes has a string under the name notes as well, and private texts are looked for by
    // member name at every depth. That this time is none of them shows in the count of two notes
    // below.
    sender.update((now) => ({
      ...now,
      rifles: note(now.rifles, {
        ...written.rifles,
        fieldTimes: { editedAt: '', others: '', fields: { notes: '2026-05-01T08:00:00.000Z' } },
      }),
      reloadingEquipment: note(now.reloadingEquipment, written.reloadingEquipment),
    }));
    // This is the file of the run before, at the same address. A cancelled export must not write
    // over it.
    const before = textOf(ports);
    expect((await exported('CANCEL')).file).toBe(before);
    const all = await exported('EXPORT ALL');
    // The two notes are the rifle's and that of e1. e2 has one as well but doesn't go along, and
    // neither do the app's notes on the two parts count.
    expect(all.message).toMatch(/ 1 tool, 2 parts and 1 DOPE record\. 2 notes and 1 serial number of yours/);
    expect(all.file).toMatch(/stairs.*4711.*Piet/s);
    const { file } = await exported('LEAVE NOTES AND SERIALS OUT');
    expect(file).not.toMatch(/stairs|4711|Piet/);
    expect(file).toContain('Sticky bolt');
    const friend = memoryDocuments();
    friend.update(personalProfileCopy(file).addTo);
    // What was left out arrives as an empty text, and the file can still be imported with its
    // rifle and tool.
    expect(friend.latest()).toMatchObject({ rifles: [{ notes: '' }], reloadingEquipment: [{ name: 'e1' }] });
  });

  test('a newer file says what is new in it, and its maximum holds for what is here also where it isn’t imported', async () => {
    const { shown, files, dialogs } = phone();
    const recipe = {
      bullet: 'Match 140',
      bulletWeightGrains: 140,
      powder: 'Harrier',
      powderChargeGrains: 43.5,
    };
    const sender = senderDocuments();
    sender.update((now) => ({ ...now, loads: now.loads.map((load) => ({ ...load, ...recipe })) }));
    const friend = memoryDocuments();
    // Writes the sender's present state to the same address each time and returns the question
    // that the import shows to the friend.
    async function receive(): Promise<DialogRequest> {
      const uri = 'file:///cache/picked/p.json';
      await files.writeText(uri, JSON.stringify(personalProfileExport(sender.latest())));
      const pick = async () => [{ uri, name: 'p.json', mediaType: null, size: null }];
      await importPersonalProfile({ files, dialogs, documents: friend, documentPicker: { pick } });
      return shown.at(-1)!;
    }
    const noticeHere = () => {
      const { loads, publishedCharges } = friend.latest();
      return maximumNotice(43.5, knownCharge(loads[0], publishedCharges));
    };
    // The friend has no active load yet, so there is no button to keep one, and the last button
    // imports.
    (await receive()).buttons?.at(-1)?.onPress?.();
    // No maximum has been sent so far, so the 43.5 gr pass without a word.
    expect(noticeHere()).toBe('');

    const plan = { planId: 'plan-1', plan: 'Ladder', rifleId: 'r1', cartridge: '6.5 Creedmoor' };
    // The plan gets stricter twice, to 43 and then to 42.5 gr, and each file brings news for the
    // load that was imported before.
    for (const mostGrains of [43, 42.5]) {
      sender.update((now) => ({ ...now, publishedCharges: [{ ...plan, ...recipe, mostGrains }] }));
      const { message, buttons } = await receive();
      expect(message).toContain(`43.5 gr exceeds the published maximum of ${mostGrains} gr`);
      expect(message).toContain(
        `NEW MAXIMUM: the plan “Ladder” gives ${mostGrains} gr as the most for Harrier. It holds for your “140 (imported)” from now on`,
      );
      expect(message).toContain('Otherwise the copy says the same as your “My 6.5 Creedmoor (imported)”');
      expect(buttons?.[0]).toMatchObject({ label: 'DON’T IMPORT', look: undefined });
      // This declines the import. The maximum holds all the same, because it was committed before
      // the question was shown.
      buttons?.[0]?.onPress?.();
      expect(noticeHere()).toContain(`published maximum of ${mostGrains} gr`);
    }
    // Once it is known, it is no news.
    expect((await receive()).message).not.toContain('NEW MAXIMUM');

    // d1 came with the first import, so d3 at 300 m is the one result that counts as new.
    const shot = { ...sender.latest().dopeRecords[0]!, id: 'd3', distanceM: 300 };
    sender.update((now) => ({ ...now, dopeRecords: [...now.dopeRecords, shot] }));
    const { message, buttons } = await receive();
    expect(message).toMatch(/The copy differs from your .*:\n1 new result\.\n/);
    // Now that the copy brings something, its import is no longer advised against, and the first
    // button is a plain CANCEL again.
    expect(buttons?.[0]).toMatchObject({ label: 'CANCEL' });
  });

  test('nothing is added before the user agrees, and a refused change isn’t called an import', async () => {
    const { shown, files, dialogs } = phone();
    const documents = memoryDocuments();
    let content = JSON.stringify(personalProfileExport(senderDocuments().latest()));
    // Writes what content holds at that moment, so assigning another text changes the file that is
    // picked next.
    async function pick() {
      const uri = 'file:///cache/picked/p.json';
      await files.writeText(uri, content);
      return [{ uri, name: 'p.json', mediaType: null, size: null }];
    }
    const ports = { files, dialogs, documents, documentPicker: { pick } };
    // The second of two buttons agrees. Once a load is active there is a third, which is why a
    // later step looks for its label.
    const agree = () => shown.at(-1)?.buttons?.[1]?.onPress?.();

    // This commit refuses each change: the question appears, but no “Profile imported” may follow
    // on agreeing.
    await importPersonalProfile({ ...ports, documents: { ...documents, commit: () => false } });
    agree();
    expect(shown.map(({ title }) => title)).toEqual(['Import personal profile copy?']);

    await importPersonalProfile(ports);
    expect(documents.latest().rifles).toHaveLength(0);
    agree();
    expect(documents.latest().rifles).toHaveLength(1);
    expect(shown.at(-1)?.title).toBe('Profile imported');

    // Sent back, with one value changed.
    const { name } = documents.latest().rifles[0]!;
    // Exported from the imported copy, so its records still share their origin with those that are
    // here.
    const back = personalProfileExport(documents.latest());
    content = JSON.stringify({ ...back, load: { ...back.load, muzzleVelocityFps: 2790 } });
    const active = documents.latest().activeRifleId;
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.message).toMatch(
      /The copy differs from your “My 6\.5 Creedmoor \(imported\)” and “140 \(imported\)”:\nMuzzle velocity: 2790.fps, yours says \d+.fps\.\n\nNothing has been imported yet/,
    );
    shown
      .at(-1)
      ?.buttons?.find(({ label }) => label === 'IMPORT, KEEP MINE ACTIVE')
      ?.onPress?.();
    // The second copy has arrived under the next number, while the rifle from before is still the
    // active one.
    const { rifles, activeRifleId } = documents.latest();
    expect([rifles.at(-1)?.name, activeRifleId]).toEqual([name.replace(')', ' 2)'), active]);

    // Nobody gets twice what they have, unless they ask for it. A hit at the zero is told with another day each time.
    for (const zero of [undefined, { text: '140 hit on 1 May 2026, at 100 m.', round: {} }]) {
      content = JSON.stringify({ ...back, zero });
      await importPersonalProfile(ports);
      expect(shown.at(-1)?.message).toContain(
        'The copy says the same as your “My 6.5 Creedmoor (imported)” and “140 (imported)”.',
      );
      expect(shown.at(-1)?.buttons?.[0]).toMatchObject({ label: 'DON’T IMPORT', look: undefined });
    }

    // Its sender has zeroed the scope otherwise since: the copy that is here doesn’t hear of that.
    const zero = { text: 'On 1 May, 0 clicks hit 4 cm low.', missingRad: { elevation: 0.0004, wind: 0 } };
    content = JSON.stringify({ ...back, zero });
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.message).toMatch(/The copy differs from your .*:\nWhere it hits at its zero/);

    // Another load of the same rifle is none that they have seen.
    const other = { ...back.load, id: 'l7', cameFrom: undefined, name: '130 fast' };
    content = JSON.stringify({ ...back, load: other });
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.message).toContain(
      'The rifle says the same as your “My 6.5 Creedmoor (imported 2)”.\nNone of your loads for it is called “130 fast”.',
    );

    // Its name was corrected here since, and the load still tells which rifle it is.
    documents.commit((data) => ({
      ...data,
      rifles: data.rifles.map((rifle) => ({ ...rifle, name: 'Corrected' })),
    }));
    content = JSON.stringify({ ...back, load: { ...back.load, muzzleVelocityFps: 2780 } });
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.message).toContain('The copy differs from your “Corrected” and “140 (imported)”:');

    // Each of them may call it otherwise by now.
    documents.commit((data) => ({
      ...data,
      loads: data.loads.map((load) => ({ ...load, name: 'House load' })),
    }));
    // Now neither name in the file occurs here, and the common origin alone has to lead to the
    // pair.
    const renamed = { ...back.rifle, name: 'Old Faithful' };
    content = JSON.stringify({
      ...back,
      rifle: renamed,
      load: { ...back.load, name: 'Summer', notes: 'Stuck bolt' },
    });
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.message).toContain(
      'The copy differs from your “Corrected” and “House load”:\nNotes: “Stuck bolt”, yours says nothing.',
    );

    content = 'not json';
    await importPersonalProfile(ports);
    expect(shown.at(-1)?.title).toBe('Import failed');
    // The picked files are gone after each import, the refused one included, so none of them piles
    // up in the cache.
    expect(files.contents.size).toBe(0);
  });
});
