import type { Answer } from './answers';
import type { Desk } from './desk';
import { BY_HAND, FOR_THIS_BARREL, fieldOf, PUBLISHED, SAME } from './form-words';
import { type FormKind, nameOf, type Texts } from './ledger';
import type { Work } from './work';

/** How the person fills in a form: key by key, or by what the app offers there. */
export function createTyping({ ledger, phone, tell, until, textsIn, drop, takeUp }: Desk, answer: Answer) {
  /** Lets the app fill in a form, and tells which fields it did. */
  async function fillIn(kind: FormKind, choose: () => Promise<void>): Promise<Texts> {
    const before = textsIn(kind);
    await choose();
    const filled = Object.entries(textsIn(kind)).filter(([key, text]) => text !== before[key]);
    tell(`chooses ${filled.map(([, text]) => text).join(', ')}`);
    return Object.fromEntries(filled);
  }

  return {
    /** Fills in the fields, as far as they have no text of the person's own yet or they think of another one. */
    async type(work: Work, texts: Texts): Promise<void> {
      const { kind, isGuarded } = work;
      if (kind === 'rifle' && !phone().sees('rifle-name')) await phone().press(BY_HAND);
      for (const [key, text] of Object.entries(texts)) await phone().type(fieldOf(kind, key), text);
      work.typed = { ...work.typed, ...texts };
      if (!isGuarded) work.barrel ??= ledger.barrelOf(work.owner);
      // One form holds one stored record: what was begun there before is part of this now, or gone.
      const before = phone().works.filter(
        (other) => isGuarded && other.isGuarded && other.kind === kind && other.sheet === work.sheet,
      );
      work.barrel ??= before.find(({ barrel }) => barrel)?.barrel;
      work.madeOf ??= before.find(({ madeOf }) => madeOf)?.madeOf ?? work.id ?? undefined;
      // What stood there tells it of a form that was still open.
      if (isGuarded)
        work.madeOf ??= ledger
          .entries()
          .find((stored) => stored.kind === kind && nameOf(stored) === nameOf({ texts: work.found }))?.id;
      drop(...before);
      takeUp(work);
      tell(`types ${Object.values(texts).join(', ')}`);
    },

    /** Takes what the catalogue has. */
    async choosePublished(kind: FormKind): Promise<Texts> {
      const published = PUBLISHED[kind];
      if (!published) return {};
      const { choose, words, item } = published;
      return fillIn(kind, async () => {
        await phone().press(choose);
        await phone().type('Search catalog', words);
        await until('The catalogue', () => phone().sees(item));
        await phone().press(item);
        await until('The published item', () => phone().sees('SAVE FOR OFFLINE USE'));
        await phone().press('SAVE FOR OFFLINE USE');
        await answer();
      });
    },

    /** Takes what the rifle's other load is made of, where that is offered. */
    chooseSame: async (kind: FormKind): Promise<Texts> =>
      kind === 'load' && phone().sees(SAME) ? fillIn(kind, () => phone().press(SAME)) : {},

    /** Says of the load in the form that it fits its rifle after all. */
    async claim(work: Work): Promise<void> {
      tell('says that it is for this barrel');
      await phone().press(FOR_THIS_BARREL);
      work.barrel = ledger.barrelOf(work.owner);
    },
  };
}

export type Typing = ReturnType<typeof createTyping>;
