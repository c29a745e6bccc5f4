import { type ReactNode, type Ref, useMemo } from 'react';
import { Text, type View } from 'react-native';
import { useSubject } from '../../core/core-context';
import { recordStyles } from '../../records/screens/styles';
import { DropdownField } from '../../ui/DropdownField';
import { Empty } from '../../ui/Empty';
import { FORM_TOP, Form, useForm } from '../../ui/form/Form';
import { FormFields } from '../../ui/form/FormFields';
import { fieldsIn } from '../../ui/form/fields';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { createCalibration } from '../calibration';
import { type EntryBlock, entryBlocks } from '../shots/result-entries';
import { shotCard, shotLabel } from '../shots/shot-texts';
import { TextCard } from './CardList';
import type { ResultForm } from './use-result-form';

interface PendingResultsProps {
  /** Where the section begins, for whoever leads there. */
  place: Ref<View>;
  result: ResultForm;
}

/** Adds what the target showed to the solution that was fired. */
export function PendingResults({ place, result }: PendingResultsProps) {
  if (!result.shot && !result.isOrphaned) {
    return (
      <ResultSection place={place}>
        <Empty text="No used solutions are waiting. On the Solution tab, calculate and press I USED / SHOT THIS SOLUTION before changing distance." />
      </ResultSection>
    );
  }
  return <ResultEntry place={place} result={result} />;
}

const ResultSection = ({ place, children }: Pick<PendingResultsProps, 'place'> & { children: ReactNode }) => (
  <Section
    accent="blue"
    anchorRef={place}
    eyebrow="PENDING RESULTS"
    title="Link later DOPE to the historical solution"
  >
    {children}
  </Section>
);

function ResultEntry({ place, result }: PendingResultsProps) {
  const { savePendingObservation } = useSubject(createCalibration);
  const { shots, shot, entries, isOrphaned, correctedId } = result;
  const choices = useMemo(
    () => shots.map((other) => ({ value: other.id, label: shotLabel(other) })),
    [shots],
  );
  const blocks = entryBlocks(entries);
  const form = useForm({
    name: 'shot-result',
    lines: blocks.flatMap(({ lines }) => lines),
    texts: entries,
    onEnter: (key, text) => result.enter({ [key]: text }),
  });

  function save() {
    if (!shot || !form.check() || !savePendingObservation(shot.id, entries, correctedId)) return;
    result.next();
    form.guide.goTo(FORM_TOP);
  }

  const bar = {
    save: { label: 'SAVE AGAINST THIS HISTORICAL SOLUTION', disabled: !shot, onPress: save },
    cancel:
      isOrphaned || correctedId
        ? { label: correctedId ? 'CANCEL' : 'DISCARD', onPress: result.next }
        : undefined,
  };
  return (
    <Form bar={bar} form={form}>
      <ResultSection place={place}>
        {isOrphaned && (
          <Text accessibilityRole="alert" style={recordStyles.warning}>
            This shot got its result elsewhere in the meantime. What you typed is still here: choose the shot
            that it belongs to, or discard it.
          </Text>
        )}
        {correctedId && (
          <Text style={recordStyles.warning}>
            This takes the place of the result that was saved for this shot. Both stay in the history.
          </Text>
        )}
        <DropdownField
          choices={choices}
          label="Used solution"
          onChange={result.choose}
          value={shot?.id ?? ''}
        />
        {shot && <TextCard {...shotCard(shot)} style={recordStyles.partSummary} />}
        {blocks.map((block) => (
          <Block key={fieldsIn(block.lines)[0]?.key} {...block} />
        ))}
      </ResultSection>
    </Form>
  );
}

function Block({ note, lines }: EntryBlock) {
  return (
    <>
      {note && <Text style={textStyles.smallMuted}>{note}</Text>}
      <FormFields lines={lines} />
    </>
  );
}
