import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { conditionField } from '../../ballistics/condition-fields';
import { useDocument, useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { plausible } from '../../records/plausible/plausible';
import { Button } from '../../ui/Button';
import { DropdownField } from '../../ui/DropdownField';
import { useFormPage } from '../../ui/form/FormPage';
import { NumberField } from '../../ui/NumberField';
import { Section } from '../../ui/Section';
import { Stat, Stats } from '../../ui/Stat';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { ChronographImportDraft } from '../import/import-file';
import { importReview, type ImportReview as Review } from '../import/import-review';
import { isWritten } from '../import/written-set';
import { WHY_TEMPERATURE } from '../written-velocities';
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
  const { chooseLoad, correctWritten } = useSubject(createChronograph);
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
  return (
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
          review.destinations.length > 0 ? 'Choose the exact rifle and load' : 'Create a rifle and load first'
        }
        value={draft.targetLoadId ?? ''}
      />
      <Text style={textStyles.smallMuted}>
        DESTINATION IS EXPLICIT — the active firing profile is never treated as permission to attach or apply
        imported evidence.
      </Text>
      <StatusLines lines={[...review.destination, ...review.savedBefore, ...review.source]} />
      <Stats>
        {review.figures.map((figure) => (
          <Stat key={figure.label} {...figure} />
        ))}
      </Stats>
      <StatusLines lines={review.velocities} />
      <CountedRounds rounds={review.rounds} />
      <StatusLines lines={review.lines} />
      {review.fittedAir && (
        <View ref={g7} style={styles.card}>
          <StatusLines lines={review.apparentG7} />
          <RoundAir air={review.airToEnter ?? review.fittedAir} isDue={review.airToEnter !== null} />
        </View>
      )}
      <Decision draft={draft} {...review} />
      {review.garmin && <GarminRounds {...review.garmin} />}
      {review.report && <LabradarEvidencePanel initiallyExpanded model={review.report} />}
    </Section>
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
  const { saveChronographImport, confirmApply, sayBox, sayTemperature, discardImport } =
    useSubject(createChronograph);
  const settings = useDocument((document) => document.settings);
  return (
    <View style={styles.decision}>
      {boxes && <BoxField fromBox={draft.fromBox} onChange={sayBox} question={boxes} />}
      <StatusLines lines={ofBox} />
      {temperatureC !== undefined && (
        <NumberField
          {...conditionField('temperatureC', settings)}
          {...plausible('temperatureC')}
          hint={WHY_TEMPERATURE}
          onChangeValue={sayTemperature}
          value={temperatureC}
        />
      )}
      <RunsOfImport canSave={canSave} draft={draft} />
      <Button disabled={!canSave} label="SAVE SESSION — RECORD ONLY" onPress={saveChronographImport} />
      {offersMean && (
        <Button
          disabled={!canSave}
          label="APPLY MEAN V0 TO THIS LOAD"
          onPress={() => confirmApply('apply_mean_velocity')}
          variant="secondary"
        />
      )}
      {offersG7 && (
        <Button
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
