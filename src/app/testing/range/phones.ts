/*
 * Runs one or two simulated phones on a shared network, with one of them in hand at a time;
 * reading and changing the record go to that one. A phone is offline outside meetServer, so an
 * entry reaches the other only after its own phone has met the server and the other has met it
 * afterwards. The sets of happenings follow the records along the same way.
 */
import { openNetwork } from '../../../account/record-sync/testing/network';
import { newPhone, startApp } from '../../../account/record-sync/testing/phone';
import { FAIR, OFFLINE } from '../../../account/record-sync/testing/weather';
import type { World } from '../../../account/record-sync/testing/world';
import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import type { Happening } from './memory';

/** The phones of one shooter, which hear of each other only while there is reception. */
export function createPhones(world: World, first: LocalData) {
  const network = openNetwork(world);
  const onServer = new Set<Happening>();

  function buy(name: string) {
    const phone = { ...newPhone(name, network), weather: OFFLINE };
    return { name, phone, app: startApp(world, network, phone), known: new Set<Happening>() };
  }
  type Owned = ReturnType<typeof buy>;
  const phones = [buy('A')];
  let inHand = phones[0]!;
  // The phone keeps its own settings and takes the rest from the first record.
  inHand.app.documents.update(({ settings }) => ({ ...first, settings }));

  async function meetServer({ phone, app, known }: Owned): Promise<void> {
    phone.weather = FAIR;
    // One round may leave changes waiting, so it goes on until nothing is pending.
    do {
      const { done, message } = await world.until(app.sync.syncNow());
      if (!done) throw new Error(`${phone.name} can't synchronise: ${message}`);
    } while (app.documents.latest().pendingSync);
    phone.weather = OFFLINE;
    // Sending comes before receiving, as in a synchronisation: afterwards this phone knows its own
    // happenings and those that the other one left there.
    for (const happening of known) onServer.add(happening);
    for (const happening of onServer) known.add(happening);
  }

  return {
    name: () => inHand.name,
    document: () => inHand.app.documents.latest(),
    change: (change: DocumentChange) => inHand.app.documents.update(change),
    /** What was entered there, and what it has heard of the other one. */
    known: () => inHand.known,
    // The first phone goes first, so that its record is there when the second one asks. The phone
    // in hand stays the same.
    async buySecond() {
      await meetServer(phones[0]!);
      phones.push(buy('B'));
      await meetServer(phones[1]!);
    },
    // With a single phone, that one stays in hand.
    takeOther() {
      inHand = phones.find((phone) => phone !== inHand) ?? inHand;
    },
    meetServer: () => meetServer(inHand),
    close() {
      for (const { app } of phones) app.kill();
      network.close();
    },
  };
}

export type Phones = ReturnType<typeof createPhones>;
