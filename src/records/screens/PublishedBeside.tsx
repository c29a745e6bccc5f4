import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useFormState } from '../../ui/form/Form';
import type { FormField } from '../../ui/form/fields';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import { saidOfMaximum } from '../charges/charge-doubts';
import { BookMaximum, type BookMaximumProps } from './BookMaximum';

interface PublishedBesideProps extends Pick<BookMaximumProps, 'documents' | 'dialogs' | 'warned'> {
  /** Where the charge is typed. */
  field: FormField | undefined;
  grains: number;
  known: Parameters<typeof saidOfMaximum>[1];
}

/**
 * Stands where somebody enters how much powder is loaded: a slip in a maximum shows there, and that there is none, with the way to enter
 * it.
 */
export function PublishedBeside({ field, grains, known, ...ports }: PublishedBesideProps) {
  const { leave } = useFormState();
  // Once the form is drawn with it, the charge that stands there is held to it.
  const [entered, setEntered] = useState(0);
  const judgeAnew = useEvent(() => field && leave(field));
  useEffect(() => {
    if (entered > 0) judgeAnew();
  }, [entered, judgeAnew]);
  const said = saidOfMaximum(grains, known);
  const { of } = known;
  return (
    <>
      {said !== '' && <Text style={textStyles.smallMuted}>{said}</Text>}
      {of && (
        <BookMaximum
          {...ports}
          onEntered={() => setEntered(entered + 1)}
          published={of.publishedCharges}
          rounds={of.recipe}
        />
      )}
    </>
  );
}
