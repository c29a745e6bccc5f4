import type { LocalServer } from '../../../../local-server/server';
import type { World } from '../../../account/record-sync/testing/world';
import { createBookkeeping } from './bookkeeping';
import { createLedger } from './ledger';
import { createReader } from './open-form';
import { createPhones } from './phones';

/** What the person has before them: their phones, what these show, and the ledger beside them. */
export function createDesk({ pick, chance }: World, server: LocalServer, folder: string) {
  const ledger = createLedger();
  const phones = createPhones(ledger, server, folder);
  const books = createBookkeeping(ledger, phones);
  return { pick, chance, ledger, ...phones, ...createReader(ledger, phones), ...books };
}

export type Desk = ReturnType<typeof createDesk>;
