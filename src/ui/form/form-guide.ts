import { createStore } from 'zustand/vanilla';
import { onceDrawn } from '../once-drawn';
import type { FieldProblem } from './fields';

interface GuideState {
  /** What is wrong with each field, told beside it until its text changes. */
  problems: Readonly<Record<string, FieldProblem>>;
  /** The field to go to as soon as it is on the screen; a closed section that has it opens. */
  wanted: string | null;
  /** Where "next" is about to lead: a closed section that has it opens, too, and the user stays where they are. */
  ahead: string | null;
}

/** All that somebody reads of it: beside what was typed since, the same question may have other answers. */
const toldOf = (problem: FieldProblem | undefined): string | undefined => JSON.stringify(problem);

/** Knows the places of a form's fields: tells beside them what is wrong, and takes the user there. */
export function createFormGuide() {
  const store = createStore<GuideState>(() => ({ problems: {}, wanted: null, ahead: null }));
  /** How to go to each field on the screen. */
  const ways = new Map<string, () => void>();
  /** The doubts that the user has answered, by field, and of which text: of one text there may be several. Without a message, it is all of them. */
  const answered = new Map<string, { text: string; message: string | undefined }[]>();
  const answersOf = (key: string) => answered.get(key) ?? [];
  /** Presses once more what was pressed last, unless something was typed since. */
  let again: (() => void) | null = null;
  /** Whether that waits for its questions to be answered. */
  let isWaiting = false;
  /** The field that somebody is typing into: a press on a button may leave the focus there. */
  let typing: string | null = null;
  /** Where the user is being taken. */
  let heading: string | null = null;

  function goTo(key: string): void {
    const go = ways.get(key);
    store.setState({ wanted: go ? null : key });
    heading = key;
    // A dialog over the form first hands the focus back, and a page that was hidden is laid out.
    if (go) onceDrawn(() => heading === key && go());
  }

  function tell(key: string, problem: FieldProblem | undefined): void {
    const { [key]: known, ...others } = store.getState().problems;
    if (toldOf(problem) === toldOf(known)) return;
    store.setState({ problems: problem ? { ...others, [key]: problem } : others });
    // The answer to another question may have settled this one, too.
    if (!problem) resume();
  }

  /** Whoever has answered the last question of a save wants it to go on. */
  function resume(): void {
    if (!isWaiting || Object.keys(store.getState().problems).length > 0) return;
    isWaiting = false;
    again?.();
  }

  return {
    ...store,
    goTo,

    /** Whether the field is on the screen. */
    has: (key: string): boolean => ways.has(key),

    /** The user touched the form. Taken elsewhere now, they would write their number into the wrong field. */
    stay(): void {
      heading = null;
      typing = null;
    },

    /** Marks the fields and goes to the first. */
    show(problems: readonly FieldProblem[]): void {
      isWaiting = problems.length > 0;
      store.setState({
        problems: Object.fromEntries(problems.map((problem) => [problem.key, problem])),
      });
      if (problems[0]) goTo(problems[0].key);
    },

    tell,

    /** Saves. Where that raises questions, be it behind a dialog, `onceMore` follows when they are answered. */
    press(save: () => void, onceMore: () => void): void {
      again = onceMore;
      isWaiting = false;
      typing = null;
      save();
    },

    /** The user goes on entering, and will press a button when that is done. */
    enter(): void {
      again = null;
    },

    beginTyping(key: string): void {
      typing = key;
    },

    endTyping(key: string): void {
      if (typing === key) typing = null;
    },

    isTyping: (): boolean => typing !== null,

    /**
     * Does what the user has answered to a question. That ends no save that waits for it, though it may change a text: it leads to the next
     * question, which may stand further down.
     */
    answer(settle: () => void): void {
      const known = again;
      typing = null;
      settle();
      again = known;
      const [next] = Object.keys(store.getState().problems);
      if (next !== undefined && isWaiting && again) goTo(next);
      resume();
    },

    /** The user says that the doubtful text is right. */
    confirm(key: string, text: string, message = store.getState().problems[key]?.message): void {
      const others = answersOf(key).filter((answer) => answer.message !== message);
      answered.set(key, [...others, { text, message }]);
      tell(key, undefined);
    },

    /** An answer elsewhere has entered this: its owner has said it, whatever there would be to ask of it. */
    entered(key: string, text: string): void {
      answered.set(key, [{ text, message: undefined }]);
    },

    /** What is left to say of a field. Judged beside another value, the same text may raise another doubt. */
    unanswered(text: string, problem: FieldProblem | undefined): FieldProblem | undefined {
      const answer = problem?.mayStand
        ? answersOf(problem.key).find(({ message }) => message === undefined || message === problem.message)
        : undefined;
      return answer?.text === text ? undefined : problem;
    },

    /** Whether the user has said so of what stands in the field. */
    isConfirmed: (key: string, text: string): boolean =>
      answersOf(key).some((answer) => answer.text === text),

    /** The field says something else now: what was said of that already goes on to count. */
    forget(key: string, text?: string): void {
      answered.set(
        key,
        answersOf(key).filter((answer) => answer.text === text),
      );
      tell(key, undefined);
    },

    /** A field is on the screen, until the function that this gives is called. */
    place(key: string, go: () => void): () => void {
      ways.set(key, go);
      const { wanted, ahead } = store.getState();
      if (wanted === key) goTo(key);
      if (ahead === key) store.setState({ ahead: null });
      return () => {
        if (ways.get(key) === go) ways.delete(key);
      };
    },

    /** Has the field after this one drawn in time: what is typed until then would still land in this one. */
    lookAhead(from: string, keys: readonly string[]): void {
      const next = keys.includes(from) ? keys[keys.indexOf(from) + 1] : undefined;
      if (next !== undefined && !ways.has(next)) store.setState({ ahead: next });
    },

    /**
     * Goes on to the next of these fields; false when none follows. One in a closed part is passed over, unless the
     * way leads into it, too.
     */
    goOn(from: string, keys: readonly string[], opensParts = false): boolean {
      const next = keys.slice(keys.indexOf(from) + 1).find((key) => opensParts || ways.has(key));
      if (next === undefined) return false;
      const go = ways.get(next);
      if (go) go();
      else goTo(next);
      return true;
    },
  };
}

export type FormGuide = ReturnType<typeof createFormGuide>;
