import { type RefObject, useRef, useState } from 'react';
import { Text } from 'react-native';
import { ask } from '../../core/asking';
import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import { weighed } from '../../shared/units';
import { Button } from '../../ui/Button';
import { NumberField } from '../../ui/NumberField';
import { Sheet } from '../../ui/Sheet';
import { textStyles } from '../../ui/styles/text';
import { readBefore } from '../charges/ended-warnings';
import { knownCharge, type Recipe, saidWords } from '../charges/known-charge';
import {
  canHaveMaximum,
  ENTER_MAXIMUM,
  enteredMaximum,
  impossibleMaximum,
  leftBehind,
  lowerOfOthers,
  maximumDoubt,
  maximumIsFor,
  maximumOfBook,
  withMaximumOfBook,
} from '../charges/published/entered-maximum';
import type { PublishedCharge } from '../charges/published/published-charges';
import { statementOf } from '../charges/published/statement-of';
import { unwarnedBy, type WarnedRounds } from '../charges/warned-rounds';

export interface BookMaximumProps {
  rounds: Recipe;
  /** The load whose recipe they are, while that is being edited. */
  editedId?: string;
  /** What holds for them is another name's: theirs is entered by itself. */
  isOfOther: boolean;
  /** As they are drawn. */
  published: readonly PublishedCharge[];
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Pick<Dialogs, 'show'>;
  warned: () => WarnedRounds;
}

/** Where the owner enters the most that their book gives for the rounds at hand. */
export function BookMaximum({ rounds, published, isOfOther, ...ports }: BookMaximumProps) {
  const [isOpen, setOpen] = useState(false);
  const lastEntered = useRef<EnteredHere>(undefined);
  if (!canHaveMaximum(rounds)) return null;
  const before = (isOfOther ? enteredMaximum : maximumOfBook)(rounds, published);
  return (
    <>
      <Button
        compact
        label={before ? `YOUR BOOK: ${weighed(before)}` : 'ENTER THE PUBLISHED MAXIMUM'}
        onPress={() => setOpen(true)}
        variant="ghost"
      />
      {isOpen && (
        <MaximumSheet
          {...ports}
          before={enteredMaximum(rounds, published)}
          lastEntered={lastEntered}
          onClose={() => setOpen(false)}
          rounds={rounds}
        />
      )}
    </>
  );
}

/** What a question about a maximum says of those that hold more. */
const noLongerWarned = (lines: readonly string[]): string[] =>
  lines.length > 0
    ? ['These hold more, and nobody would be warned of them any more:', ...lines.map((line) => `• ${line}`)]
    : [];

/** For which powder the last maximum was entered in this form, and while which load was edited. */
type EnteredHere = Pick<BookMaximumProps, 'editedId'> & Pick<Recipe, 'powder'>;

const saidOfPlans = (rounds: Recipe, all: readonly PublishedCharge[]): string[] => {
  const said = knownCharge(
    rounds,
    all.filter(({ isOfBook }) => !isOfBook),
  ).published;
  return said ? [`${saidWords(said)} That goes on to hold: if it is wrong, too, correct it there.`] : [];
};

interface MaximumSheetProps extends Omit<BookMaximumProps, 'published' | 'isOfOther'> {
  before: number | undefined;
  lastEntered: RefObject<EnteredHere | undefined>;
  onClose: () => void;
}

function MaximumSheet(props: MaximumSheetProps) {
  const { rounds, editedId, before, lastEntered, documents, dialogs, warned, onClose } = props;
  const [grains, setGrains] = useState(before ?? null);
  const [isAsked, setAsked] = useState(false);
  const isMissing = grains === null || grains <= 0;
  const impossible = isMissing ? undefined : impossibleMaximum(grains, rounds);

  const published = () => documents.latest().publishedCharges;
  /** Two powders may well have one maximum: only what was entered for these rounds, until their powder was corrected, is left behind. */
  function leftByCorrection(mostGrains: number): Recipe | undefined {
    const other = leftBehind(mostGrains, rounds, documents.latest(), editedId);
    const stored = documents.latest().loads.find(({ id }) => id === editedId);
    const here = lastEntered.current?.editedId === editedId ? lastEntered.current : undefined;
    return [stored, here].some((former) => other && former?.powder === other.powder) ? other : undefined;
  }
  function keep(mostGrains: number, overrules?: string[]) {
    const other = leftByCorrection(mostGrains);
    lastEntered.current = { editedId, powder: rounds.powder };
    documents.update(readBefore(withMaximumOfBook(rounds, mostGrains, overrules), warned()));
    onClose();
    if (other) takeBack(mostGrains, other, `Is ${weighed(mostGrains)} right for ${other.powder}, too?`);
  }
  /** Another phone may enter a maximum while a question stands open: then there is another one to answer. */
  function ifStillSo(then: () => void, again: () => void) {
    const asked = published();
    return () => (published() === asked ? then() : again());
  }
  /** Somebody else’s lower maximum holds on, unless its owner says here that theirs counts. */
  function keepBesideOthers(mostGrains: number) {
    const lower = lowerOfOthers(mostGrains, rounds, published());
    if (lower.length === 0) {
      keep(mostGrains);
      return;
    }
    const overrules = lower.map(statementOf);
    const lines = unwarnedBy(withMaximumOfBook(rounds, mostGrains, overrules), documents.latest(), warned());
    const own = weighed(mostGrains).toUpperCase();
    const others = [...new Set(lower.map((said) => weighed(said.mostGrains).toUpperCase()))];
    ask(
      dialogs,
      {
        title: 'Which maximum counts?',
        message: [
          `${lower.map(saidWords).join(' ')} Your book gives ${weighed(mostGrains)}. Compare ${lower.length > 1 ? 'all' : 'both'} sources.`,
          ...noLongerWarned(lines),
        ].join('\n'),
        confirm: `${own} COUNTS, NOT ${others.join(' OR ')}`,
        isDestructive: true,
        // The main button: whoever presses that out of habit goes on with less powder.
        another: { label: `${others[0]} HOLDS`, onPress: ifStillSo(() => keep(mostGrains, []), save) },
      },
      ifStillSo(() => keep(mostGrains, overrules), save),
    );
  }
  function takeBack(given: number, of = rounds, title = `Is ${weighed(given)} wrong?`) {
    const lines = unwarnedBy(withMaximumOfBook(of, 0), documents.latest(), warned());
    ask(
      dialogs,
      {
        title,
        message: [
          `Without it, your book says nothing of ${maximumIsFor(of)}.`,
          // A plan may have copied it, and would go on to give it.
          ...saidOfPlans(of, published()),
          ...noLongerWarned(lines),
        ].join('\n'),
        confirm: 'DELETE THE MAXIMUM',
        cancel: `KEEP ${weighed(given).toUpperCase()}`,
        isCancelFirst: true,
        isDestructive: true,
      },
      ifStillSo(
        () => {
          documents.update(readBefore(withMaximumOfBook(of, 0), warned()));
          onClose();
        },
        () => {
          const now = enteredMaximum(of, published());
          if (now === undefined) onClose();
          else takeBack(now, of);
        },
      ),
    );
  }
  function save() {
    setAsked(true);
    if (isMissing || impossible) return;
    const doubt = maximumDoubt(grains, rounds, documents.latest());
    if (doubt) {
      const lines = unwarnedBy(withMaximumOfBook(rounds, grains), documents.latest(), warned());
      ask(
        dialogs,
        {
          title: 'Published maximum',
          message: [doubt.message, ...noLongerWarned(lines)].join('\n'),
          confirm: `IT IS ${weighed(grains)}`.toUpperCase(),
          isDestructive: lines.length > 0,
          isCancelFirst: lines.length > 0,
        },
        ifStillSo(() => keepBesideOthers(grains), save),
      );
    } else keepBesideOthers(grains);
  }

  return (
    <Sheet closeLabel="Close published maximum" onClose={onClose} title="Published maximum">
      <Text style={textStyles.cardBody}>
        The most that your book gives for {maximumIsFor(rounds)}. Every charge of these is held to it.
      </Text>
      <NumberField
        doubt={() => impossible}
        // The keyboard may still be open.
        error={isAsked ? (isMissing ? ENTER_MAXIMUM : impossible?.message) : undefined}
        label="Most powder"
        onChangeValue={setGrains}
        suffix="gr"
        value={grains}
      />
      <Button label="SAVE MAXIMUM" onPress={save} />
      <Button label="CANCEL" onPress={onClose} variant="secondary" />
      {before !== undefined && (
        <Button label="DELETE THE MAXIMUM" onPress={() => takeBack(before)} variant="ghost" />
      )}
    </Sheet>
  );
}
