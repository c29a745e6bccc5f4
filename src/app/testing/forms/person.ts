/*
 * Joins desk, typing, saving and answers into the one object that the other scripts act through.
 * Going to a page presses one control after another and awaits an answer after each, so callers
 * must heed a false result: the page was not reached.
 */
import type { LocalServer } from '../../../../local-server/server';
import type { World } from '../../../account/record-sync/testing/world';
import { type Answer, createAnswers } from './answers';
import { createDesk } from './desk';
import type { FormKind } from './ledger';
import { createSaving } from './saving';
import { createTyping } from './typing';

/** What somebody with two phones can do at their screens. */
export function createPerson(world: World, server: LocalServer, folder: string) {
  const desk = createDesk(world, server, folder);
  const { ledger, phone } = desk;
  // Saving needs this answer, and answering needs saving. The function puts off reading `saving`,
  // which has no value until its own line below has run.
  const answer: Answer = createAnswers(desk, () => saving);
  const typing = createTyping(desk, answer);
  const saving = createSaving(desk, typing, answer);

  /** Goes on only where the app lets the person go. */
  async function follow(...names: (string | RegExp)[]): Promise<boolean> {
    for (const name of names) {
      await phone().press(name);
      // A false answer after 'Open app menu' leaves 'MY WORKSPACE' unpressed.
      if (!(await answer())) return false;
    }
    return true;
  }
  // Where the cabinet's tab is on show, the menu needn't be opened.
  const toWorkspace = async () =>
    phone().sees('record-type-cabinet') || (await follow('Open app menu', 'MY WORKSPACE'));

  return {
    ...desk,
    ...typing,
    ...saving,
    answer,
    follow,
    toWorkspace,
    toPage: async (page: string) => (await toWorkspace()) && (await follow(`record-type-${page}`)),
    inUse: (kind: FormKind) =>
      ledger.entries().filter((entry) => entry.kind === kind && entry.state === 'active'),
  };
}

export type Person = ReturnType<typeof createPerson>;
