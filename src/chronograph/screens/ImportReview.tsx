import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { ShotWithThisBarrel } from '../../records/screens/ShotWithThisBarrel';
import { Button } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { FormBody, useForm } from '../../ui/form/Form';
import { FormButton } from '../../ui/form/FormButton';
import { FormFields } from '../../ui/form/FormFields';
import { useFormPage } from '../../ui/form/FormPage';
import { Section } from '../../ui/Section';
import { Stat, Stats } from '../../ui/Stat';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { ChronographImportDraft } from '../import/import-file';
import { importReview, type ImportReview as Review } from '../import/import-review';
import { airFields, airTexts } from '../import/round-air';
import { isWritten } from '../import/written-set';
import { BoxField } from './BoxField';
import { CountedRounds } from './CountedRounds';
import { LabradarEvidencePanel } from './evidence/LabradarEvidencePanel';
import { RoundAir } from './RoundAir';
import { RunsOfImport } from './RunsOfRounds';
import { StatusLines } from './StatusLines';
import { importStyles as styles } from './styles';

interface ImportReviewProps {
  document: LocalData;
  draft: ChronographImportDraft;
}

/** What was read, what was left out, and what may become of it; every round of it stands beneath. */
export function ImportReview({ document, draft }: ImportReviewProps) {
  const { chooseLoad, correctWritten, sayAir } = useSubject(createChronograph);
  const review = importReview(document, draft);
  const section = useRef<View>(null);
  const page = useFormPage();
  // It begins beneath the fold of the page that the file was picked on.
  useEffect(() => {
    if (section.current) page?.scrollTo(section.current);
  }, [page]);
  const g7 = useRef<View>(null);
  const [firstFit] = useState(draft.apparentG7Fit);
  // The fields for the air are gone once it is fitted, and the page has moved up beneath the finger.
  useEffect(() => {
    if (draft.apparentG7Fit !== firstFit && g7.current) page?.scrollTo(g7.current);
  }, [page, draft.apparentG7Fit, firstFit]);
  const { fittedAir, airToEnter, temperatureC } = review;
  const known = fittedAir ? airTexts(airToEnter ?? fittedAir) : {};
  const texts = { ...airTexts({ temperatureC: temperatureC ?? null }), ...known, ...draft.typedAir };
  const form = useForm({
    name: 'chronograph-review',
    units: document.settings,
    lines: airFields(draft),
    texts,
    known,
    onEnter: (key, text) => sayAir({ [key]: text }),
  });
  return (
    <FormBody form={form}>
      <Section accent="orange" anchorRef={section} eyebrow="SOURCE + INTEGRITY REVIEW" title={draft.fileName}>
        <StatusLines lines={review.fired} />
        {isWritten(draft) && (
          <Button label="CORRECT DATE OR VELOCITIES" onPress={correctWritten} variant="ghost" />
        )}
        <DropdownField
          choices={review.destinations}
          label="DESTINATION RIFLE + LOAD"
          onChange={chooseLoad}
          placeholder={
            review.destinations.length > 0
              ? 'Choose the exact rifle and load'
              : 'Create a rifle and load first'
          }
          value={draft.targetLoadId ?? ''}
        />
        <Text style={textStyles.smallMuted}>
          DESTINATION IS EXPLICIT — the active firing profile is never treated as permission to attach or
          apply imported evidence.
        </Text>
        <StatusLines lines={review.destination} />
        <ShotWithThisBarrel said={review.ofThisBarrel} />
        <StatusLines lines={[...review.savedBefore, ...review.source]} />
        <Stats>
          {review.figures.map((figure) => (
            <Stat key={figure.label} {...figure} />
          ))}
        </Stats>
        <StatusLines lines={review.velocities} />
        <CountedRounds rounds={review.rounds} />
        <StatusLines lines={review.lines} />
        {fittedAir && (
          <View ref={g7} style={styles.card}>
            <StatusLines lines={review.apparentG7} />
            <RoundAir isDue={airToEnter !== null} texts={texts} />
          </View>
        )}
        <Decision draft={draft} {...review} />
        {review.garmin && <GarminRounds {...review.garmin} />}
        {review.report && <LabradarEvidencePanel initiallyExpanded model={review.report} />}
      </Section>
    </FormBody>
  );
}

function GarminRounds({ device, rounds, parser }: NonNullable<Review['garmin']>) {
  return (
    <View style={styles.card}>
      <Text style={styles.eyebrow}>{`COMPLETE ${device}ROUND TABLE`}</Text>
      {rounds.map(({ key, title, meta, lines }) => (
        <View key={key} style={styles.round}>
          <Text style={styles.roundTitle}>{title}</Text>
          <Text style={textStyles.cardMeta}>{meta}</Text>
          <StatusLines lines={lines} />
        </View>
      ))}
      <StatusLines lines={[parser]} />
    </View>
  );
}

interface DecisionProps
  extends Pick<Review, 'boxes' | 'ofBox' | 'temperatureC' | 'canSave' | 'offersMean' | 'offersG7'> {
  draft: ChronographImportDraft;
}

function Decision({ draft, boxes, ofBox, temperatureC, canSave, offersMean, offersG7 }: DecisionProps) {
  const { saveChronographImport, confirmApply, sayBox, discardImport } = useSubject(createChronograph);
  return (
    <View style={styles.decision}>
      {boxes && <BoxField fromBox={draft.fromBox} onChange={sayBox} question={boxes} />}
      <StatusLines lines={ofBox} />
      {temperatureC !== undefined && <FormFields lines={airFields(draft)} />}
      <RunsOfImport canSave={canSave} draft={draft} />
      <FormButton disabled={!canSave} label="SAVE SESSION — RECORD ONLY" onPress={saveChronographImport} />
      {offersMean && (
        <FormButton
          disabled={!canSave}
          label="APPLY MEAN V0 TO THIS LOAD"
          onPress={() => confirmApply('apply_mean_velocity')}
          variant="secondary"
        />
      )}
      {offersG7 && (
        <FormButton
          disabled={!canSave}
          label="APPLY G7 TO THIS LOAD"
          onPress={() => confirmApply('apply_apparent_g7')}
          variant="secondary"
        />
      )}
      <Button label="DISCARD" onPress={discardImport} variant="danger" />
    </View>
  );
}
