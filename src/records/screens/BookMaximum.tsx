import { type RefObject, useRef, useState } from 'react';
import { Text } from 'react-native';
import { ask } from '../../core/asking';
import type { DocumentChange, DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import { weighed } from '../../shared/units';
import { Button } from '../../ui/Button';
import { NumberField } from '../../ui/NumberField';
import { Sheet } from '../../ui/Sheet';
import { textStyles } from '../../ui/styles/text';
import { readBefore } from '../charges/ended-warnings';
import { knownCharge, type Recipe } from '../charges/known-charge';
import { enteredUnder, forWhichRifles, saidWords } from '../charges/maximum-in-words';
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
} from '../charges/published/entered-maximum';
import { leftWithout, withoutMaximum } from '../charges/published/maximum-of-rifle';
import { type MeantMaximum, meantBesidePlans, meantByMaximum } from '../charges/published/meant-maximum';
import type { PublishedCharge } from '../charges/published/published-charges';
import { statementOf } from '../charges/published/statement-of';
import { noLongerWarned, publishedAfter, unwarnedBy, type WarnedRounds } from '../charges/warned-rounds';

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
  const entered = () => enteredMaximum(rounds, published);
  const before = isOfOther ? entered()?.mostGrains : maximumOfBook(rounds, published);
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
          before={entered()}
          lastEntered={lastEntered}
          onClose={() => setOpen(false)}
          rounds={rounds}
        />
      )}
    </>
  );
}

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
  before: ReturnType<typeof enteredMaximum>;
  lastEntered: RefObject<EnteredHere | undefined>;
  onClose: () => void;
}

function MaximumSheet(props: MaximumSheetProps) {
  const { rounds, editedId, before, lastEntered, documents, dialogs, warned, onClose } = props;
  const [grains, setGrains] = useState(before?.mostGrains ?? null);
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
  function keep(mostGrains: number, change: DocumentChange) {
    const other = leftByCorrection(mostGrains);
    lastEntered.current = { editedId, powder: rounds.powder };
    documents.update(readBefore(change, warned()));
    onClose();
    if (other) takeBack(mostGrains, other, `Is ${weighed(mostGrains)} right for ${other.powder}, too?`);
  }
  /** Another phone may enter a maximum while a question stands open: then there is another one to answer. */
  function ifStillSo(then: () => void, again: () => void) {
    const asked = published();
    return () => (published() === asked ? then() : again());
  }
  /** Somebody else’s lower maximum holds on, unless its owner says here that theirs counts. */
  function keepBesideOthers(mostGrains: number, { enter }: Pick<MeantMaximum, 'enter'>) {
    const document = documents.latest();
    const { publishedCharges } = publishedAfter(enter(), document);
    const lower = lowerOfOthers(mostGrains, rounds, publishedCharges);
    if (lower.length === 0) {
      keep(mostGrains, enter());
      return;
    }
    const own = weighed(mostGrains).toUpperCase();
    const others = [...new Set(lower.map((said) => weighed(said.mostGrains).toUpperCase()))];
    const besidePlans = meantBesidePlans(lower, enter, mostGrains, rounds, document);
    const change = (besidePlans ?? { enter }).enter(lower.map(statementOf));
    const lines = unwarnedBy(change, document, warned());
    ask(
      dialogs,
      {
        title: 'Which maximum counts?',
        message: [
          `${lower.map(saidWords).join(' ')} Your book gives ${weighed(mostGrains)}. Compare ${lower.length > 1 ? 'all' : 'both'} sources.`,
          ...noLongerWarned(lines),
        ].join('\n'),
        confirm: besidePlans?.label ?? `${own} COUNTS, NOT ${others.join(' OR ')}`,
        isDestructive: !besidePlans || lines.length > 0,
        // The main button: whoever presses that out of habit goes on with less powder.
        another: { label: `${others[0]} HOLDS`, onPress: ifStillSo(() => keep(mostGrains, enter([])), save) },
      },
      ifStillSo(() => keep(mostGrains, change), save),
    );
  }
  function takeBack(given: number, of = rounds, title = `Is ${weighed(given)} wrong?`) {
    const lines = unwarnedBy(withoutMaximum(of), documents.latest(), warned());
    ask(
      dialogs,
      {
        title,
        message: [
          leftWithout(of, documents.latest()),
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
          documents.update(readBefore(withoutMaximum(of), warned()));
          onClose();
        },
        () => {
          const now = enteredMaximum(of, published());
          if (now === undefined) onClose();
          else takeBack(now.mostGrains, of);
        },
      ),
    );
  }
  function save() {
    setAsked(true);
    if (isMissing || impossible) return;
    const document = documents.latest();
    const { ways, because } = meantByMaximum(warned(), grains, rounds, document);
    const [first, last = first] = ways;
    const doubts = [maximumDoubt(grains, rounds, document)?.message, because].filter(Boolean);
    if (doubts.length === 0) {
      keepBesideOthers(grains, first);
      return;
    }
    const [lines, byLast] = [first, last].map(({ enter }) => unwarnedBy(enter(), document, warned())) as [
      string[],
      string[],
    ];
    const onlyByLast = byLast.filter((line) => !lines.includes(line));
    const enterBy = (way: MeantMaximum) => ifStillSo(() => keepBesideOthers(grains, way), save);
    ask(
      dialogs,
      {
        title: 'Published maximum',
        message: [
          ...doubts,
          ...noLongerWarned(lines),
          ...noLongerWarned(onlyByLast, 'If it is for all rifles, nobody would be warned of these any more:'),
        ].join('\n'),
        confirm: last.label,
        isDestructive: byLast.length > 0,
        isCancelFirst: lines.length > 0,
        another: first === last ? undefined : { label: first.label, onPress: enterBy(first) },
      },
      enterBy(last),
    );
  }

  return (
    <Sheet closeLabel="Close published maximum" onClose={onClose} title="Published maximum">
      <Text style={textStyles.cardBody}>
        The most that your book gives for {maximumIsFor(rounds)}
        {before && forWhichRifles(before)}. Every charge of these is held to it.{' '}
        {before && enteredUnder(before)}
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
        <Button label="DELETE THE MAXIMUM" onPress={() => takeBack(before.mostGrains)} variant="ghost" />
      )}
    </Sheet>
  );
}
