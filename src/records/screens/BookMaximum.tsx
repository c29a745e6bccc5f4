import { type RefObject, useEffect, useRef, useState } from 'react';
import { Text } from 'react-native';
import { weighed } from '../../shared/units';
import { Button } from '../../ui/Button';
import { useFormState } from '../../ui/form/Form';
import { NumberField } from '../../ui/NumberField';
import { Sheet } from '../../ui/Sheet';
import { textStyles } from '../../ui/styles/text';
import type { Recipe } from '../charges/known-charge';
import { enteredUnder, forWhichRifles } from '../charges/maximum-in-words';
import {
  deleteMaximum,
  enterMaximum,
  type MaximumPorts,
  type TypedMaximum,
} from '../charges/published/ask-maximum';
import {
  canHaveMaximum,
  ENTER_MAXIMUM,
  enteredMaximum,
  impossibleMaximum,
  maximumIsFor,
  maximumOfBook,
  PUBLISHED_MAXIMUM,
} from '../charges/published/entered-maximum';
import type { PublishedCharge } from '../charges/published/published-charges';

export interface BookMaximumProps extends MaximumPorts, Pick<TypedMaximum, 'rounds' | 'editedId'> {
  /** What holds for them is another name's: theirs is entered by itself. */
  isOfOther: boolean;
  /** As they are drawn. */
  published: readonly PublishedCharge[];
}

/** Where the owner enters the most that their book gives for the rounds at hand. */
export function BookMaximum({ rounds, published, isOfOther, ...ports }: BookMaximumProps) {
  const [isOpen, setOpen] = useState(false);
  const lastEntered = useRef<EnteredHere>(undefined);
  const { guide } = useFormState();
  const isNamed = canHaveMaximum(rounds);
  useEffect(
    () => (isNamed ? guide.place(PUBLISHED_MAXIMUM.key, () => setOpen(true)) : undefined),
    [guide, isNamed],
  );
  if (!isNamed) return null;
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

interface MaximumSheetProps extends Omit<BookMaximumProps, 'published' | 'isOfOther'> {
  before: ReturnType<typeof enteredMaximum>;
  lastEntered: RefObject<EnteredHere | undefined>;
  onClose: () => void;
}

function MaximumSheet({ rounds, editedId, before, lastEntered, onClose, ...ports }: MaximumSheetProps) {
  const [grains, setGrains] = useState(before?.mostGrains ?? null);
  const [isAsked, setAsked] = useState(false);
  const isMissing = grains === null || grains <= 0;
  const impossible = isMissing ? undefined : impossibleMaximum(grains, rounds);

  function save() {
    setAsked(true);
    if (isMissing || impossible) return;
    const here = lastEntered.current?.editedId === editedId ? lastEntered.current : undefined;
    enterMaximum(ports, { mostGrains: grains, rounds, editedId, lastPowder: here?.powder }, () => {
      lastEntered.current = { editedId, powder: rounds.powder };
      onClose();
    });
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
        <Button
          label="DELETE THE MAXIMUM"
          onPress={() => deleteMaximum(ports, { ...before, rounds }, onClose)}
          variant="ghost"
        />
      )}
    </Sheet>
  );
}
