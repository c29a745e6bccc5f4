/*
 * Lays out the pages of the batch being edited as cards that fold open and shut, each with an
 * input for the page's reference and its rounds. How a round looks is left to the Rounds
 * component, and the heading and reference input come from headOf and inputOf, so entry and review
 * share these cards. BatchPages settles which cards start open; from then on a card keeps its own
 * state, and opens by itself when the form's guide points at a field on its page.
 */
import { type ComponentType, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { disclosureStyles } from '../../../ui/DisclosureCard';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { Pressable } from '../../../ui/Pressable';
import { textStyles } from '../../../ui/styles/text';
import type { ReloadWorksheetPage } from '../../batch/batch-types';
import { type BatchInput, isOnPage, pageInWork, type RoundPlace } from '../../editor/inputs';
import type { ReloadWorksheetField } from '../../worksheet/fields';
import { reloadingStyles as styles } from '../styles';
import { useEditedBatch } from './BatchForm';

/** A phone draws this many at once without a wait. */
const MOST_OPEN = 3;

export interface RoundsProps {
  places: readonly RoundPlace[];
  fields: readonly ReloadWorksheetField[];
}

interface BatchPagesProps {
  headOf: (page: ReloadWorksheetPage) => { title: string; note?: string };
  /** The page's reference. */
  inputOf: (page: Pick<ReloadWorksheetPage, 'pageIndex'>) => BatchInput;
  Rounds: ComponentType<RoundsProps>;
}

/** The rounds of a batch on their pages. Of a long batch only that page is open on which the work goes on. */
export function BatchPages(props: BatchPagesProps) {
  const { editor } = useEditedBatch();
  const count = useStore(editor, ({ batch }) => batch.pages.length);
  // Taken once, when the list is first drawn. With 5 pages then, a page added later has index 6,
  // which is above first.count, so it starts open although the batch is long. The page in work
  // does not move along either: cards take startsOpen only as their first state.
  const [first] = useState(() => ({ count, inWork: pageInWork(editor.getState().batch) }));
  const pages = Array.from({ length: count }, (_, i) => i + 1);
  return pages.map((pageIndex) => (
    <PageCard
      key={pageIndex}
      pageIndex={pageIndex}
      startsOpen={count <= MOST_OPEN || pageIndex === first.inWork || pageIndex > first.count}
      {...props}
    />
  ));
}

interface PageCardProps extends BatchPagesProps {
  pageIndex: number;
  startsOpen: boolean;
}

function PageCard({ pageIndex, startsOpen, headOf, inputOf, Rounds }: PageCardProps) {
  const { editor } = useEditedBatch();
  const { fields } = useStore(editor, ({ batch }) => batch.template);
  const [isOpen, setOpen] = useState(startsOpen);
  const isWanted = useStore(useFormState().guide, ({ wanted, ahead }) =>
    [wanted, ahead].some((key) => key !== null && isOnPage(key, pageIndex)),
  );
  // Set while drawing, so React draws the card again at once; the check on isOpen ends the
  // repetition. As long as the guide points here, the card cannot stay hidden.
  if (isWanted && !isOpen) setOpen(true);
  const { batch } = editor.getState();
  // Page indexes count from 1, the array from 0. The page is read without subscribing, so headOf
  // sees it as of the card's last drawing.
  const page = batch.pages[pageIndex - 1]!;
  const { title, note } = headOf(page);
  const input = useMemo(() => inputOf({ pageIndex }), [inputOf, pageIndex]);
  const rowCount = page.rows.length;
  // The places stay the same objects until the number of rows changes, which lets the rounds keep
  // what they memoize by place.
  const places = useMemo(
    () => Array.from({ length: rowCount }, (_, rowIndex) => ({ pageIndex, rowIndex })),
    [pageIndex, rowCount],
  );
  return (
    <View style={styles.sheet}>
      <Pressable
        accessibilityLabel={`${isOpen ? 'Hide' : 'Show'} ${title}`}
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={() => setOpen(!isOpen)}
        style={({ pressed }) => [styles.sheetHead, pressed && styles.sheetHeadPressed]}
      >
        <View style={styles.headingCopy}>
          <Text accessibilityRole="header" style={textStyles.cardTitle}>
            {title}
          </Text>
          {!!note && <Text style={textStyles.smallMuted}>{note}</Text>}
        </View>
        <Text style={disclosureStyles.disclosureAction}>{isOpen ? 'HIDE ▲' : 'OPEN ▼'}</Text>
      </Pressable>
      {isOpen && (
        <>
          <FormInput field={input} />
          <Rounds fields={fields} places={places} />
        </>
      )}
    </View>
  );
}
