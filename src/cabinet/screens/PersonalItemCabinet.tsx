import { type ReactElement, useEffect, useMemo, useRef, useState } from 'react';
import { SectionList, Text, View } from 'react-native';
import { findItem } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { membersOf } from '../../shared/stored-values';
import { Title } from '../../ui/Title';
import { useEvent } from '../../ui/use-event';
import { askedWith, chargeWarning } from '../charge-limits';
import type { OtherBox } from '../other-boxes';
import type { CabinetItem } from '../view-model';
import { ActionButton } from './ActionButton';
import { CabinetCard } from './CabinetCard';
import { CabinetHead } from './CabinetHead';
import { itemKey, type ListedKind } from './cabinet-listing';
import { STATE_ROWS } from './cabinet-states';
import type { VelocityWarning } from './record-actions';
import { SelectionBar } from './SelectionBar';
import { cabinetStyles as styles } from './styles';
import { type Cabinet, type CabinetActions, useCabinet } from './use-cabinet';

/** The cards are heavy: five screens on either side are enough for a quick finger. */
const SCREENS_KEPT = 11;

const NO_BOXES = () => [];

interface PersonalItemCabinetProps extends CabinetActions, VelocityWarning {
  data: LocalData;
  /** Those of load development, which a search finds, too. */
  boxes?: () => readonly OtherBox[];
  onOpenRun?: (runId: string) => void;
  /** Every time it comes on show it starts at its top. */
  shown: boolean;
  onEdit: (ref: PersonalItemRef) => void;
  onPermanentDelete: (ref: PersonalItemRef) => void;
  onCreate: (kind: PersonalItemKind) => void;
  /** What scrolls with the records, above and below them. */
  before?: ReactElement;
  after?: ReactElement;
}

/** Every record the user owns: found by state, kind and words, and put away, brought back or thrown away. */
export function PersonalItemCabinet({
  data,
  boxes = NO_BOXES,
  onOpenRun = () => {},
  shown,
  onEdit,
  onPermanentDelete,
  onCreate,
  velocityWarning,
  before,
  after,
  ...actions
}: PersonalItemCabinetProps) {
  const cabinet = useCabinet(data, boxes, actions);
  const { listed, selection, pendingKey } = cabinet;
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const list = useRef<SectionList<CabinetItem, ListedKind>>(null);
  /** Whoever comes back to the Trash of last time believes that all else is gone. */
  const leaveTrash = useEvent(() => {
    if (cabinet.filter.state === 'trashed') cabinet.changeFilter({ state: 'active' });
  });
  useEffect(() => {
    if (shown) list.current?.getScrollResponder()?.scrollTo({ y: 0, animated: false });
    else leaveTrash();
  }, [shown, leaveTrash]);

  /** Worked out once for each card that is drawn: they are drawn anew for every key in the search. */
  const warningOf = useMemo(
    () =>
      remembered(({ ref }: CabinetItem) =>
        [chargeWarning(ref.kind, membersOf(findItem(data, ref)), data), velocityWarning?.(ref, data)]
          .filter(Boolean)
          .join(' '),
      ),
    [data, velocityWarning],
  );

  const askedOf = useMemo(
    () => remembered(({ ref }: CabinetItem) => askedWith(ref.kind, membersOf(findItem(data, ref)), data)),
    [data],
  );

  /** The records begin below the filters, where a phone's keyboard hides them. */
  function showFound() {
    const sectionIndex = listed.findIndex((section) => section.data.length > 0);
    if (sectionIndex >= 0) list.current?.scrollToLocation({ sectionIndex, itemIndex: 0 });
  }

  const card = {
    pendingKey,
    onEdit: useEvent(onEdit),
    onPermanentDelete: useEvent(onPermanentDelete),
    onRunLifecycle: useEvent(cabinet.runLifecycle),
    onToggleSelected: useEvent(cabinet.toggleSelected),
    onToggleExpanded: useEvent((key: string) => {
      const next = new Set(expanded);
      if (!next.delete(key)) next.add(key);
      setExpanded(next);
    }),
  };
  const listing = Object.values(cabinet.sought).join(' ');
  return (
    <View style={styles.cabinet} testID="personal-item-cabinet">
      <SectionList
        contentContainerStyle={styles.listContent}
        extraData={[selection, expanded, pendingKey]}
        // The list remembers where each card stood. Among others that place is wrong, and it would draw them all.
        keyExtractor={({ ref }) => `${listing} ${itemKey(ref)}`}
        keyboardShouldPersistTaps="handled"
        ListEmptyComponent={
          <Text style={styles.sectionCount}>
            <NothingFound />
          </Text>
        }
        ListFooterComponent={after}
        ListHeaderComponent={
          <View style={styles.listHead}>
            {before}
            <CabinetHead cabinet={cabinet} onCreate={onCreate} onOpenRun={onOpenRun} onSearch={showFound} />
          </View>
        }
        // Far down among sections that aren't drawn yet: the list stays where it is.
        onScrollToIndexFailed={() => {}}
        ref={list}
        renderItem={({ item }) => {
          const key = itemKey(item.ref);
          return (
            <CabinetCard
              {...card}
              asked={askedOf(item)}
              expanded={expanded.has(key)}
              item={item}
              selected={selection.includes(key)}
              warning={warningOf(item)}
            />
          );
        }}
        renderSectionHeader={({ section }) => (
          <KindHeading filter={cabinet.sought} onCreate={onCreate} section={section} />
        )}
        sections={listed}
        stickySectionHeadersEnabled={false}
        style={styles.list}
        windowSize={SCREENS_KEPT}
      />
      <SelectionBar cabinet={cabinet} />
    </View>
  );
}

interface KindHeadingProps {
  filter: Cabinet['sought'];
  section: ListedKind;
  onCreate: (kind: PersonalItemKind) => void;
}

function KindHeading({ section, filter, onCreate }: KindHeadingProps) {
  const { kind, title, createLabel, data } = section;
  const isEmpty = data.length === 0;
  return (
    <View style={[styles.sectionHeading, isEmpty && styles.sectionEmpty]} testID={`cabinet-section-${kind}`}>
      <View style={styles.sectionCopy}>
        <Title accessibilityRole="header" style={[styles.sectionTitle, isEmpty && styles.sectionTitleEmpty]}>
          {title}
        </Title>
        <Text style={styles.sectionCount}>
          <Text>{data.length} shown</Text>
          {isEmpty && <EmptyKind filter={filter} section={section} />}
        </Text>
      </View>
      <ActionButton
        accessibilityLabel={createLabel.toLowerCase()}
        label={createLabel}
        onPress={() => onCreate(kind)}
        testID={`cabinet-create-${kind}`}
        tone="neutral"
      />
    </View>
  );
}

function EmptyKind({ section: { emptyName, createLabel }, filter }: Omit<KindHeadingProps, 'onCreate'>) {
  const searching = filter.search.trim() !== '';
  const hint = STATE_ROWS.find(({ state }) => state === filter.state)?.emptyHint(createLabel);
  return (
    <>
      <Text> · </Text>
      {searching ? (
        <NothingFound />
      ) : (
        <>
          <Text>{`No ${filter.state} ${emptyName}`}</Text>
          <Text> · </Text>
          <Text>{hint}</Text>
        </>
      )}
    </>
  );
}

const NothingFound = () => (
  <>
    <Text>No matching items</Text>
    <Text> · </Text>
    <Text>Try another search term or item type.</Text>
  </>
);
