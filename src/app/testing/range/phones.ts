import { openNetwork } from '../../../account/record-sync/testing/network';
import { newPhone, startApp } from '../../../account/record-sync/testing/phone';
import { FAIR, OFFLINE } from '../../../account/record-sync/testing/weather';
import type { World } from '../../../account/record-sync/testing/world';
import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';

/** What the shooter has done or seen. */
export type Happening =
  | Seen
  /** What was seen before says nothing of the zero any more. */
  | { what: 'turned' }
  /** What was seen of this load before counts for another velocity. */
  | { what: 'measured'; loadId: string }
  /** A result that tells something else than was seen. */
  | Mistyped
  | { what: 'corrected'; mistyped: Mistyped };

/** A result that tells the truth of then. */
interface Seen {
  what: 'seen';
  loadId: string;
  distanceM: number;
}

interface Mistyped {
  what: 'mistyped';
  seen: Seen;
  /** Enters what is true. */
  correct(): void;
}

/** The phones of one shooter. Each knows what was entered there, and what it has heard of the others when there was reception. */
export function createPhones(world: World, first: LocalData) {
  const network = openNetwork(world);
  const history: Happening[] = [];
  const onServer = new Set<Happening>();

  function buy(name: string) {
    const phone = { ...newPhone(name, network), weather: OFFLINE };
    return { name, phone, app: startApp(world, network, phone), known: new Set<Happening>() };
  }
  type Owned = ReturnType<typeof buy>;
  const phones = [buy('A')];
  let inHand = phones[0]!;
  inHand.app.documents.update(({ settings }) => ({ ...first, settings }));

  async function meetServer({ phone, app, known }: Owned): Promise<void> {
    phone.weather = FAIR;
    do {
      const { done, message } = await world.until(app.sync.syncNow());
      if (!done) throw new Error(`${phone.name} can't synchronise: ${message}`);
    } while (app.documents.latest().pendingSync);
    phone.weather = OFFLINE;
    for (const happening of known) onServer.add(happening);
    for (const happening of onServer) known.add(happening);
  }

  return {
    name: () => inHand.name,
    document: () => inHand.app.documents.latest(),
    change: (change: DocumentChange) => inHand.app.documents.update(change),
    /** Nobody tells a phone of it. */
    happens: (happening: Happening) => void history.push(happening),
    /** The phone in hand is told of it. */
    hears(happening: Happening) {
      history.push(happening);
      inHand.known.add(happening);
    },
    /** A wrong result that it knows, and nobody has corrected as far as it has heard. */
    mistyped: () =>
      history.find(
        (each): each is Mistyped =>
          each.what === 'mistyped' &&
          inHand.known.has(each) &&
          !history.some(
            (other) => other.what === 'corrected' && other.mistyped === each && inHand.known.has(other),
          ),
      ),
    /** What was entered wrongly is told as it was seen. */
    correct(mistyped: Mistyped) {
      mistyped.correct();
      this.hears({ what: 'corrected', mistyped });
      inHand.known.add(mistyped.seen);
    },
    /** Whether it has heard of each time that the scope was turned. */
    knowsZero: () => history.every((happening) => happening.what !== 'turned' || inHand.known.has(happening)),
    /** Where the phone in hand has seen this load hit or miss as it would now. */
    seen(loadId: string): number[] {
      const last = history.findLastIndex(
        (happening) =>
          happening.what === 'turned' || (happening.what === 'measured' && happening.loadId === loadId),
      );
      return history
        .slice(last + 1)
        .flatMap((each) =>
          each.what === 'seen' && each.loadId === loadId && inHand.known.has(each) ? each.distanceM : [],
        );
    },
    async buySecond() {
      await meetServer(phones[0]!);
      phones.push(buy('B'));
      await meetServer(phones[1]!);
    },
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
