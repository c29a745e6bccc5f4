/*
 * Takes velocities typed by hand as far as the review that imported files also go through. What is
 * shown follows two parts of the import store: a draft that came from writing shows a note, kept
 * texts show the form, and neither shows the button that starts an entry. Each change in the form
 * goes straight to the store, so the texts outlive this component.
 */
import { useEffect, useRef } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { recordStyles } from '../../records/screens/styles';
import { Button } from '../../ui/Button';
import { Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { useFormPage } from '../../ui/form/FormPage';
import { useOpenedPart } from '../../ui/form/use-opened-part';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import { isWritten, type WrittenSet } from '../import/written-set';
import { listShownIn, listTypedIn } from '../velocity-lists';
import { type WrittenTexts, writtenLines } from '../written-velocities';
import { importStyles as styles } from './styles';

/** For velocities that no file has. */
export function WrittenVelocities() {
  const { import: store, enterWritten } = useSubject(createChronograph);
  const texts = useStore(store, ({ written }) => written);
  const isReviewed = useStore(store, ({ draft }) => isWritten(draft));
  const page = useFormPage();
  const { part: card, show } = useOpenedPart();
  // Starts at the present state, so a card that is mounted while a review is open or absent does
  // not count as a change and does not scroll.
  const wasReviewed = useRef(isReviewed);
  // Whoever goes back to what they have typed comes from far beneath it.
  useEffect(() => {
    // Scrolls only on the step from reviewed to not reviewed, and only if the texts are still
    // there. When they are gone as well, there is no form to go back to.
    if (wasReviewed.current && !isReviewed && texts && card.current) page?.scrollTo(card.current);
    wasReviewed.current = isReviewed;
  }, [page, card, isReviewed, texts]);
  function enterFirst() {
    // Even an empty entry creates the kept texts, and it is these that replace the button with the
    // form.
    enterWritten({});
    show();
  }
  return (
    <View ref={card} style={cardStyles.recordCard}>
      <Text style={styles.brand}>WRITTEN DOWN BY HAND</Text>
      <Text style={textStyles.smallMuted}>
        Velocities from a notebook, or from a chronograph that leaves no file. A load that says the same
        velocity counts as measured.
      </Text>
      {isReviewed ? (
        <Text style={textStyles.cardBody}>
          What you typed waits beneath. Save or discard it there before you enter the next.
        </Text>
      ) : texts ? (
        <WrittenForm texts={texts} />
      ) : (
        <Button label="ENTER VELOCITIES" onPress={enterFirst} variant="secondary" />
      )}
    </View>
  );
}

function WrittenForm({ texts: kept }: { texts: WrittenSet }) {
  const { enterWritten, reviewWritten, discardWritten } = useSubject(createChronograph);
  const units = useDocument(({ settings }) => settings);
  const unit = units.velocityUnit;
  const lines = writtenLines(unit);
  // Velocities are kept in a notation that remembers the unit they were typed in. After 2695 2705
  // 2701 was typed under fps and the setting changed to m/s, the field reads 2695 2705 2701 fps,
  // so the numbers never change their meaning.
  const shown = (set: WrittenTexts): WrittenTexts => ({
    ...set,
    velocities: listShownIn(set.velocities, unit),
  });
  const texts = shown(kept);
  // The set in said is converted like the texts, so both reach the form in one notation. The
  // review starts only if form.check passes.
  const form = useForm({
    name: 'written-velocities',
    units,
    lines,
    texts,
    known: kept.said && shown(kept.said),
    // The way back of shown: only the velocities depend on the unit, so the other fields are kept
    // as typed.
    onEnter: (key, text) => enterWritten({ [key]: key === 'velocities' ? listTypedIn(text, unit) : text }),
  });
  return (
    <Form
      bar={{
        save: { label: 'REVIEW VELOCITIES', onPress: () => form.check() && reviewWritten() },
        cancel: { label: 'CANCEL', onPress: discardWritten },
      }}
      form={form}
    >
      <View style={recordStyles.stack}>
        <FormFields lines={lines} />
      </View>
    </Form>
  );
}
