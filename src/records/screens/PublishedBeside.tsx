import { Text } from 'react-native';
import { textStyles } from '../../ui/styles/text';
import { saidOfMaximum } from '../charges/charge-doubts';
import { isPerhapsOfOther } from '../charges/known-charge';
import { saidToBeOne, saidToBeOther } from '../charges/said-to-be-one';
import { BookMaximum, type BookMaximumProps } from './BookMaximum';
import { SaidBefore } from './SaidBefore';

interface PublishedBesideProps
  extends Pick<BookMaximumProps, 'editedId' | 'documents' | 'dialogs' | 'warned'> {
  grains: number;
  known: Parameters<typeof saidOfMaximum>[1];
}

/**
 * Stands where somebody enters how much powder is loaded: a slip in a maximum shows there, and that there is none, with the way to enter
 * it.
 */
export function PublishedBeside({ grains, known, ...ports }: PublishedBesideProps) {
  const said = saidOfMaximum(grains, known);
  const areOne = saidToBeOne(known);
  const { of } = known;
  return (
    <>
      {said !== '' && <Text style={textStyles.smallMuted}>{said}</Text>}
      <SaidBefore documents={ports.documents} said={[...areOne, ...saidToBeOther(grains, known)]} />
      {of && (
        <BookMaximum
          {...ports}
          isOfOther={isPerhapsOfOther(known) || areOne.length > 0}
          published={of.publishedCharges}
          rounds={of.recipe}
        />
      )}
    </>
  );
}
