import type { UnsavedForms } from '../../core/unsaved-forms';
import { makeId } from '../../shared/ids';
import { membersOf, textOf } from '../../shared/stored-values';
import { type HeldRecipe, readHeldRecipe } from '../batch/seen-recipe';
import type { QuickForm } from './quick-batch';

// What was typed into quick forms and not saved: each batch that was begun is kept by itself, on this phone.

export const QUICK_FORM = 'reload-quick-batch';

export interface BegunQuickForm {
  /** Under which it is kept. */
  name: string;
  /** Whose rounds they are. */
  loadId: string;
  typed: Partial<QuickForm>;
  /** From the first key on: what stands beside the typed values must not change beneath them. */
  held?: HeldRecipe;
  /** What of it came along from another load. */
  moved?: Partial<QuickForm>;
}

/** The first one of a load is kept under that alone. */
const firstOf = (loadId: string): string => `${QUICK_FORM} ${loadId}`;

export function readQuickForm(unsaved: UnsavedForms, name: string): BegunQuickForm {
  const { loadId, held, moved, ...typed } = membersOf(unsaved.read(name));
  return {
    name,
    loadId: textOf(loadId) || name.slice(firstOf('').length),
    typed,
    held: readHeldRecipe(held),
    moved: membersOf(moved),
  };
}

/** At last the one that was worked on last. */
export const begunQuickForms = (unsaved: UnsavedForms): BegunQuickForm[] =>
  unsaved
    .begun()
    .filter((name) => name.startsWith(firstOf('')))
    .map((name) => readQuickForm(unsaved, name))
    .filter(({ typed }) => Object.values(typed).some((text) => textOf(text).trim()));

/** The form that a load's page begins with, by the name under which it is kept. */
export const lastQuickForm = (unsaved: UnsavedForms, ofLoad: string): string =>
  begunQuickForms(unsaved).findLast(({ loadId }) => loadId === ofLoad)?.name ?? firstOf(ofLoad);

/** Where the next batch is kept, beside those that were begun. */
export const nextQuickForm = (unsaved: UnsavedForms, loadId: string): string =>
  unsaved.read(firstOf(loadId)) ? `${firstOf(loadId)} ${makeId('begun')}` : firstOf(loadId);

/** Its load's page begins with this one. */
export const showQuickFormFirst = (unsaved: UnsavedForms, { name }: BegunQuickForm): void =>
  unsaved.keep(name, membersOf(unsaved.read(name)));
