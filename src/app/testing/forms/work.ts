import type { FormKind, Texts } from './ledger';

/** What a person is at in one form. */
export interface Work {
  kind: FormKind;
  /** Null: a new record. */
  id: string | null;
  /** The rifle that a load is for, the tool of a setting, or the load of a batch. */
  owner: string;
  /** Every batch has a form of its own, with its number; the quick one has none. */
  sheet?: string;
  typed: Texts;
  /** What stood in the fields when they began. */
  found: Texts;
  /** Something else took its place in the form: from then on it comes back only by the button that names it. */
  isAside?: boolean;
  /** The form belongs to a stored record, so leaving it is asked about. */
  isGuarded: boolean;
  /** The rifle's new caliber is only another name for the former one. */
  isRenamed?: boolean;
  /** The rifle's loads had its new caliber all the time, before they were called otherwise. */
  areLoadsBack?: boolean;
  /** The stored record whose form it was, also where a new one comes of it. */
  madeOf?: string;
  /** The fields whose texts don't hold for a new record, as they have said. */
  emptied?: readonly string[];
  /** Of those, what they had typed: the form waits for what holds there. */
  toEnter?: Texts;
  /** They look through the new record before they save it. */
  isToSave?: boolean;
  /** What they had typed and emptied before they said what holds for the new record, by the question. */
  before?: { readonly [question: string]: Pick<Work, 'typed' | 'emptied'> };
  /** What a load's rifle had when they began the load, or said that it fits. */
  barrel?: string;
  /** What their load says by now is in the next rounds, and not what the former batch has. */
  ofLoad?: Texts;
  /** What stood there as the day belongs to the former batch. */
  isOfToday?: boolean;
  /** The load's record was wrong, and so is what its boxes say. */
  wasWrong?: boolean;
  /** The bullet of a load only got another name, as they have said: it has that once they save the load. */
  renamed?: readonly [former: string, name: string];
  /** They were asked for which barrel a load is. */
  isBarrelSaid?: boolean;
  /** They were asked whether the charge is right. */
  isChargeAsked?: boolean;
}

/** Forgets what doesn't hold for the new record. Gives what they had typed of it. */
export function giveUp(work: Work, keys: readonly string[]): Texts | undefined {
  const isGivenUp = ([key]: [string, string]) => keys.includes(key);
  const typed = Object.entries(work.typed);
  const givenUp = typed.filter(isGivenUp);
  work.emptied = [...(work.emptied ?? []), ...keys];
  work.typed = Object.fromEntries(typed.filter((each) => !isGivenUp(each)));
  return givenUp.length > 0 ? Object.fromEntries(givenUp) : undefined;
}

/** A save that failed asks again: then only the last answer counts. */
export function beginAnswer(work: Work, question: string): void {
  const { typed, emptied } = work.before?.[question] ?? work;
  work.typed = { ...typed, ...work.typed };
  work.emptied = emptied;
  work.before = { ...work.before, [question]: { typed: work.typed, emptied } };
}
