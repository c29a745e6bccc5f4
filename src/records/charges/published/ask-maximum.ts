import { ask, type Question } from '../../../core/asking';
import type { DocumentChange, DocumentStore } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import { grouped } from '../../../shared/grouped';
import { weighed } from '../../../shared/units';
import { counted } from '../../../shared/words';
import { readBefore } from '../ended-warnings';
import { isAboveMaximum, knownCharge, type Recipe } from '../known-charge';
import { saidWords } from '../maximum-in-words';
import { noLongerWarned, publishedAfter, unwarnedBy, type WarnedRounds } from '../warned-rounds';
import { enteredMaximum, leftBehind, lowerOfOthers, maximumDoubt } from './entered-maximum';
import { leftWithout, withMaximumAsBefore, withoutMaximum } from './maximum-of-rifle';
import { type MeantMaximum, meantBesidePlans, meantByMaximum } from './meant-maximum';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// What the owner is asked who enters or deletes a maximum of their book. Each question leads on to the next one, and none back.

export interface MaximumPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Pick<Dialogs, 'show'>;
  warned: () => WarnedRounds;
}

/** A number from the book, and the rounds for which it is entered. */
export interface TypedMaximum {
  mostGrains: number;
  rounds: Recipe;
  /** The load whose recipe they are, while that is being edited. */
  editedId?: string;
  /** For which powder one was entered last while they were edited. */
  lastPowder?: string;
}

type Then<Answer> = (answer: Answer) => void;

/** Another phone may enter a maximum while a question stands open: then its answer says nothing, and the first question is asked `again`. */
function onlyIfStillSo({ documents }: MaximumPorts, again: () => void) {
  const asked = documents.latest().publishedCharges;
  return (answered: () => void) => () =>
    documents.latest().publishedCharges === asked ? answered() : again();
}

type OnlyIfStillSo = ReturnType<typeof onlyIfStillSo>;

/** Enters it once all that is doubtful about it is settled; `then` follows. */
export function enterMaximum(ports: MaximumPorts, typed: TypedMaximum, then: () => void): void {
  const ifStillSo = onlyIfStillSo(ports, () => enterMaximum(ports, typed, then));
  askWhatIsMeant(ports, typed, ifStillSo, (meant) =>
    askWhichCounts(ports, typed, meant, ifStillSo, (change) => {
      const { documents, warned } = ports;
      const left = leftByCorrection(typed, documents.latest());
      documents.update(readBefore(change, warned()));
      then();
      if (!left) return;
      const title = `Is ${weighed(typed.mostGrains)} right for ${left.powder}, too?`;
      deleteMaximum(ports, { ...typed, rounds: left }, () => {}, title);
    }),
  );
}

/** Two powders may well have one maximum: only what was entered for these rounds, until their powder was corrected, is left behind. */
function leftByCorrection(
  { mostGrains, rounds, editedId, lastPowder }: TypedMaximum,
  document: LocalData,
): Recipe | undefined {
  const left = leftBehind(mostGrains, rounds, document, editedId);
  const edited = document.loads.find(({ id }) => id === editedId);
  return left && [edited?.powder, lastPowder].includes(left.powder) ? left : undefined;
}

/** Whether it is no slip, and for which rifles it is. */
function askWhatIsMeant(
  { documents, dialogs, warned }: MaximumPorts,
  { mostGrains, rounds }: TypedMaximum,
  ifStillSo: OnlyIfStillSo,
  then: Then<MeantMaximum>,
): void {
  const document = documents.latest();
  const { ways, because } = meantByMaximum(warned(), mostGrains, rounds, document);
  const [first, last = first] = ways;
  const doubts = [maximumDoubt(mostGrains, rounds, document)?.message, because].filter(Boolean);
  if (doubts.length === 0) {
    then(first);
    return;
  }
  const unwarned = ({ enter }: MeantMaximum) => unwarnedBy(enter(), document, warned());
  const [lines, byLast] = [unwarned(first), unwarned(last)];
  const onlyByLast = byLast.filter((line) => !lines.includes(line));
  const question: Question = {
    title: 'Published maximum',
    message: [
      ...doubts,
      ...noLongerWarned(lines),
      ...noLongerWarned(onlyByLast, 'If it is for all rifles, nobody would be warned of these any more:'),
    ].join('\n'),
    confirm: last.label,
    isDestructive: byLast.length > 0,
    isCancelFirst: lines.length > 0,
    another: first === last ? undefined : { label: first.label, onPress: ifStillSo(() => then(first)) },
  };
  ask(
    dialogs,
    question,
    ifStillSo(() => then(last)),
  );
}

/** Many plans may have taken one number from a load: it is told once. */
const toldOnce = (lower: readonly PublishedCharge[]): string =>
  [...grouped(lower, ({ mostGrains }) => mostGrains).values()]
    .map(([first, ...others]) => {
      const more = counted(others.length, 'other source');
      return `${saidWords(first!)}${others.length > 0 ? ` The same number stands in ${more}.` : ''}`;
    })
    .join(' ');

/** Somebody else’s lower maximum holds on, unless its owner says here that theirs counts. */
function askWhichCounts(
  { documents, dialogs, warned }: MaximumPorts,
  { mostGrains, rounds }: TypedMaximum,
  { enter }: MeantMaximum,
  ifStillSo: OnlyIfStillSo,
  then: Then<DocumentChange>,
): void {
  const document = documents.latest();
  const lower = lowerOfOthers(mostGrains, rounds, publishedAfter(enter(), document).publishedCharges);
  if (lower.length === 0) {
    then(enter());
    return;
  }
  const others = [...new Set(lower.map((said) => weighed(said.mostGrains)))];
  const besidePlans = meantBesidePlans(lower, enter, mostGrains, rounds, document);
  const change = (besidePlans ?? { enter }).enter(lower.map(statementOf));
  const lines = unwarnedBy(change, document, warned());
  const before = enteredMaximum(rounds, document.publishedCharges);
  // Less than their book gave until now goes on to count once nobody else gives even less.
  const isLess = before !== undefined && isAboveMaximum(before.mostGrains, mostGrains);
  const question: Question = {
    title: 'Which maximum counts?',
    message: [
      `${toldOnce(lower)} Your book gives ${weighed(mostGrains)}. Compare ${lower.length > 1 ? 'all' : 'both'} sources.`,
      ...noLongerWarned(lines),
    ].join('\n'),
    confirm: besidePlans?.label ?? `${weighed(mostGrains)} counts, not ${others.join(' or ')}`.toUpperCase(),
    isDestructive: !besidePlans || lines.length > 0,
    // The main button: whoever presses that out of habit goes on with less powder.
    another: {
      label: `${others[0]} holds`.toUpperCase(),
      onPress: ifStillSo(() => then(isLess ? enter([]) : withMaximumAsBefore(rounds))),
    },
  };
  ask(
    dialogs,
    question,
    ifStillSo(() => then(change)),
  );
}

const saidOfPlans = (rounds: Recipe, all: readonly PublishedCharge[]): string[] => {
  const ofPlans = all.filter(({ isOfBook }) => !isOfBook);
  const said = knownCharge(rounds, ofPlans).published;
  return said ? [`${saidWords(said)} That goes on to hold: if it is wrong, too, correct it there.`] : [];
};

/** Takes back what was entered for these rounds, once its owner has read what follows from that; `then` follows. */
export function deleteMaximum(
  ports: MaximumPorts,
  { mostGrains, rounds }: Pick<TypedMaximum, 'mostGrains' | 'rounds'>,
  then: () => void,
  title = `Is ${weighed(mostGrains)} wrong?`,
): void {
  const { documents, dialogs, warned } = ports;
  const document = documents.latest();
  const lines = unwarnedBy(withoutMaximum(rounds), document, warned());
  const ifStillSo = onlyIfStillSo(ports, () => {
    const now = enteredMaximum(rounds, documents.latest().publishedCharges);
    if (now) deleteMaximum(ports, { ...now, rounds }, then);
    else then();
  });
  const question: Question = {
    title,
    message: [
      leftWithout(rounds, document),
      // A plan may have copied it, and would go on to give it.
      ...saidOfPlans(rounds, document.publishedCharges),
      ...noLongerWarned(lines),
    ].join('\n'),
    confirm: 'DELETE THE MAXIMUM',
    cancel: `KEEP ${weighed(mostGrains).toUpperCase()}`,
    isCancelFirst: true,
    isDestructive: true,
  };
  ask(
    dialogs,
    question,
    ifStillSo(() => {
      documents.update(readBefore(withoutMaximum(rounds), warned()));
      then();
    }),
  );
}
