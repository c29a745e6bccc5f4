import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import type { LocalData } from '../document/local-data';
import { activeLoad, roundsInUse } from '../records/active-pair';
import type { Box } from '../records/rounds/boxes';
import { isOtherRound } from '../records/rounds/former-recipes';
import { enteredAt } from '../records/shot-time';
import { asBeside, createRunBoxes, type RoundsCaution } from '../reloading/book/rounds-at-hand';
import { membersOf, textOf } from '../shared/stored-values';
import { localDateOnly, nowIso } from '../shared/times';
import { boxOfShot, cautionsOfNextShot, lastShotFrom, type NamedBox, whyNoMore } from './box-of-shot';

/** What was said outlives the app's end under this name. */
const ROUNDS_SHOT = 'rounds being shot';

/** From which box the next shot comes, as far as its shooter has said so, and what speaks against it. */
export function createRoundsBeingShot({ documents, subject }: Core) {
  const unsaved = subject(createUnsavedForms);
  const runBoxes = subject(createRunBoxes);
  /** Another one with each word, for whoever draws what follows from it. */
  const lastWord = createStore<object>(() => ({}));

  /** What was said of one load's rounds holds for no other load, and for no other day. */
  function lastSaid({ activeLoadId }: LocalData): NamedBox | undefined {
    const { loadId, day, recipe, at } = membersOf(unsaved.read(ROUNDS_SHOT));
    return loadId === activeLoadId && day === localDateOnly()
      ? { id: textOf(recipe), since: textOf(at) }
      : undefined;
  }

  function roundsSaid(document: LocalData): string | undefined {
    const [load, said] = [activeLoad(document), lastSaid(document)];
    return load && said && whyNoMore(document, load, said, nowIso()) === '' ? said.id : undefined;
  }

  /** The same for whoever records one of an earlier day: what was said of the shots before tells nothing of that day. */
  function roundsSaidSince(document: LocalData): string | undefined {
    const last = document.calibration.shotEvents.at(-1);
    const { at } = membersOf(unsaved.read(ROUNDS_SHOT));
    return last && enteredAt(last) > textOf(at) ? undefined : roundsSaid(document);
  }

  /** The box that the next shot comes from. */
  function boxNow(document: LocalData): Box | undefined {
    const load = activeLoad(document);
    return load && boxOfShot(document, { load }, nowIso(), roundsSaid(document));
  }

  /** Why its shooter is asked again which box that is; empty where nobody has to. */
  function whyAskedAgain(document: LocalData): string {
    const load = activeLoad(document);
    if (!load || boxNow(document)) return '';
    const last = lastSaid(document) ?? lastShotFrom(document, load, nowIso());
    return last ? whyNoMore(document, load, last, nowIso()) : '';
  }

  /** The same where its rounds aren't what the load has now. */
  function otherBoxNow(document: LocalData): Box | undefined {
    const [load, box] = [activeLoad(document), boxNow(document)];
    return load && box && isOtherRound(load, box) ? box : undefined;
  }

  /** What speaks against the next shot, and against boxes that lie beside its rounds. */
  function cautionsNow(document: LocalData): RoundsCaution[] {
    const said = roundsSaid(document);
    const inUse = roundsInUse(document);
    const ofRuns = inUse ? runBoxes.getState().cautionsFor(inUse) : [];
    return [...cautionsOfNextShot(document, said), ...(said === undefined ? ofRuns : ofRuns.map(asBeside))];
  }

  return {
    lastWord,
    whyAskedAgain,
    roundsSaid,
    roundsSaidSince,
    boxNow,
    otherBoxNow,
    cautionsNow,
    sayRounds(recipe: string): void {
      const word = { loadId: documents.latest().activeLoadId, day: localDateOnly(), recipe, at: nowIso() };
      unsaved.remember(ROUNDS_SHOT, word);
      lastWord.setState(word, true);
    },
  };
}
