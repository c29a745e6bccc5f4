/*
 * Draws the top of the cabinet screen from one `Cabinet` object, which holds the filter, the
 * counts and what a search found outside the list. The parts keep only what concerns their own
 * look, such as focus or open help. A press or a typed letter goes out through `changeFilter` with
 * just the field that changed, and the new filter comes back through `cabinet` to redraw the
 * input, the chips and the Trash notice. Creating a rifle, completing a search and opening a run
 * are handed to the callbacks of the caller.
 */
import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import type { PersonalItemKind } from '../../document/items/kinds';
import { Pressable } from '../../ui/Pressable';
import { fieldStyles } from '../../ui/styles/field';
import { Title } from '../../ui/Title';
import { outdoorColors } from '../../ui/theme';
import { CABINET_KINDS } from '../cabinet-kinds';
import { ActionButton } from './ActionButton';
import { STATE_ROWS } from './cabinet-states';
import { FilterChip } from './FilterChip';
import { cabinetStyles as styles } from './styles';
import type { Cabinet } from './use-cabinet';

interface CabinetHeadProps {
  /**
   * The single source for the filter and the counts. Keeping a copy of either in a part below
   * would let the chips and the list disagree.
   */
  cabinet: Cabinet;
  /**
   * Within this header it is called with 'rifle' alone; the other kinds have no button here.
   */
  onCreate: (kind: PersonalItemKind) => void;
  /** The search text is complete. */
  onSearch: () => void;
  /**
   * Gets the id of a run in `runsFound`, not the name that its button shows.
   */
  onOpenRun: (runId: string) => void;
}

/** What stands above the records: the way to a new rifle, the search and the filters. */
export function CabinetHead({ cabinet, onCreate, onSearch, onOpenRun }: CabinetHeadProps) {
  // The search and what it found stand before the filters, so that a hit in another state is told
  // right below the words that led to it. An empty `elsewhere` draws no line at all, and the Trash
  // notice appears only while the state filter is 'trashed'.
  return (
    <View style={styles.head}>
      <View>
        <Text style={styles.eyebrow}>PERSONAL WORKSPACE</Text>
        <Title accessibilityRole="header" style={styles.heading}>
          Your rifles, loads and gear
        </Title>
      </View>
      <FirstSteps onCreate={onCreate} />
      <Search cabinet={cabinet} onSearch={onSearch} />
      {cabinet.elsewhere !== '' && (
        <Text aria-live="polite" style={styles.elsewhere} testID="cabinet-found-elsewhere">
          {cabinet.elsewhere}
        </Text>
      )}
      {cabinet.runsFound.map(({ id, name }) => (
        <ActionButton
          key={id}
          label={`OPEN ${name.toUpperCase()}`}
          onPress={() => onOpenRun(id)}
          tone="neutral"
        />
      ))}
      <StateFilter cabinet={cabinet} />
      <KindFilter cabinet={cabinet} />
      {cabinet.filter.state === 'trashed' && <TrashNotice cabinet={cabinet} />}
    </View>
  );
}

function FirstSteps({ onCreate }: Pick<CabinetHeadProps, 'onCreate'>) {
  // Lives as long as this component is mounted, so the help is closed again after a remount.
  // `showHelp` sets the value that it is given; the press passes the opposite of what is drawn.
  const [helpShown, showHelp] = useState(false);
  return (
    <>
      <View style={styles.firstSteps}>
        <ActionButton
          accessibilityHint="Opens a new rifle setup at the top of the Rifles page."
          accessibilityLabel="Add rifle"
          label="+ ADD RIFLE"
          onPress={() => onCreate('rifle')}
          style={styles.grow}
          testID="cabinet-create-rifle-primary"
          tone="primary"
        />
        <Pressable
          accessibilityLabel={helpShown ? 'Hide workspace help' : 'Show workspace help'}
          accessibilityRole="button"
          aria-expanded={helpShown}
          onPress={() => showHelp(!helpShown)}
          style={({ pressed }) => [styles.help, pressed && styles.pressed]}
          testID="cabinet-help-toggle"
        >
          <Text style={styles.toolText}>{helpShown ? 'HIDE HELP' : 'HELP'}</Text>
        </Pressable>
      </View>
      {helpShown && (
        <Text aria-live="polite" style={styles.helpText}>
          Find, edit, archive or restore anything you own. Linked records stay intact when an item is archived
          or moved to Trash.
        </Text>
      )}
    </>
  );
}

/**
 * The input is controlled: each change of its text goes to `changeFilter`, and what it shows is
 * `filter.search` coming back. The text must therefore return exactly as typed, spaces included,
 * or letters would vanish under the user's fingers. `onSearch` waits for the keyboard's search
 * key, while the filter itself follows while typing. CLEAR sets the text to '' and touches neither
 * state nor kind; it shows for a text of spaces too, since only '' counts as empty.
 */
function Search({
  cabinet: { filter, changeFilter },
  onSearch,
}: Pick<CabinetHeadProps, 'cabinet' | 'onSearch'>) {
  // Serves only the frame's look; the filter doesn't depend on focus.
  const [focused, setFocused] = useState(false);
  return (
    <View style={[fieldStyles.inputFrame, focused && fieldStyles.inputFrameFocused]}>
      <TextInput
        accessibilityLabel="Search personal items"
        autoCapitalize="none"
        autoCorrect={false}
        onBlur={() => setFocused(false)}
        onChangeText={(search) => changeFilter({ search })}
        onFocus={() => setFocused(true)}
        onSubmitEditing={onSearch}
        placeholder="Search name, make, model, caliber or notes"
        placeholderTextColor={outdoorColors.placeholderText}
        returnKeyType="search"
        style={fieldStyles.input}
        testID="cabinet-search"
        value={filter.search}
      />
      {filter.search !== '' && (
        <Pressable
          accessibilityLabel="Clear workspace search"
          accessibilityRole="button"
          hitSlop={8}
          onPress={() => changeFilter({ search: '' })}
          style={({ pressed }) => [styles.searchClear, pressed && styles.pressed]}
          testID="cabinet-search-clear"
        >
          <Text style={styles.toolText}>CLEAR</Text>
        </Pressable>
      )}
    </View>
  );
}

/**
 * One chip for each row of `STATE_ROWS`. The number is the total of that state over all kinds, so
 * it doesn't shrink when a kind is chosen: with four rifles and one load active, the active chip
 * says 5 even while only loads are listed.
 */
function StateFilter({ cabinet: { filter, changeFilter, counts } }: { cabinet: Cabinet }) {
  return (
    <View style={styles.filter}>
      <Text style={styles.filterLabel}>SHOW BY STATUS</Text>
      <View role="tablist" style={styles.stateChips}>
        {STATE_ROWS.map(({ state, chip }) => (
          <FilterChip
            accessibilityLabel={`Show ${chip.toLowerCase()} items, ${counts[state].all} items`}
            count={counts[state].all}
            key={state}
            label={chip}
            onPress={() => changeFilter({ state })}
            selected={state === filter.state}
            style={styles.stateChip}
            testID={`cabinet-state-${state}`}
          />
        ))}
      </View>
    </View>
  );
}

/**
 * The chips stand in a strip that scrolls sideways. Its `keyboardShouldPersistTaps` lets a tap on
 * a chip count while the search keyboard is open; otherwise the first tap would merely close the
 * keyboard. "All" carries no count and sets the kind to 'all', which isn't among `CABINET_KINDS`
 * here and so needs its own chip.
 */
function KindFilter({ cabinet: { filter, changeFilter, counts } }: { cabinet: Cabinet }) {
  return (
    <View style={styles.filter}>
      <Text style={styles.filterLabel}>FILTER BY ITEM TYPE</Text>
      <ScrollView
        accessibilityLabel="Item type filters"
        contentContainerStyle={styles.kindChips}
        horizontal
        keyboardShouldPersistTaps="handled"
        showsHorizontalScrollIndicator={false}
        style={styles.kindStrip}
      >
        <FilterChip
          accessibilityLabel="Show all item types"
          label="All"
          onPress={() => changeFilter({ kind: 'all' })}
          selected={filter.kind === 'all'}
          testID="cabinet-kind-all"
        />
        {CABINET_KINDS.map(({ kind, chip }) => {
          // Counted within the chosen state, unlike the state chips. A kind without an entry
          // counts as 0, so its chip stays and reads "0" instead of losing its number. Four active
          // rifles give the spoken label "Show rifles, 4 active".
          const count = counts[filter.state][kind] ?? 0;
          return (
            <FilterChip
              accessibilityLabel={`Show ${chip.toLowerCase()}, ${count} ${filter.state}`}
              count={count}
              key={kind}
              label={chip}
              onPress={() => changeFilter({ kind })}
              selected={kind === filter.kind}
              testID={`cabinet-kind-${kind}`}
            />
          );
        })}
      </ScrollView>
    </View>
  );
}

function TrashNotice({ cabinet: { counts, pendingKey, runEmptyTrash } }: { cabinet: Cabinet }) {
  // Taken from the whole Trash and not from the listed rows, because emptying isn't narrowed by
  // the search or the kind. At 0 the button is disabled, as it is while `pendingKey` is set; the
  // sentence says "record" for exactly 1 and "records" otherwise, 0 included.
  const count = counts.trashed.all;
  return (
    <View style={styles.trashNotice} testID="cabinet-trash-notice">
      <Text style={styles.trashTitle}>Trash is recoverable until you empty it</Text>
      <Text style={styles.trashText}>
        Restore returns selected records. Empty Trash permanently removes only the {count} cabinet{' '}
        {count === 1 ? 'record' : 'records'} currently in Trash; active and archived records are excluded.
        Linked history and minimal deletion tombstones remain.
      </Text>
      <ActionButton
        accessibilityHint="Reviews every cabinet record currently in Trash, then requires two explicit confirmations."
        accessibilityLabel={`Empty Trash, ${count} cabinet records`}
        disabled={pendingKey !== null || count === 0}
        label={`EMPTY TRASH (${count})`}
        onPress={runEmptyTrash}
        testID="cabinet-empty-trash"
        tone="danger"
      />
    </View>
  );
}
