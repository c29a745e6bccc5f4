/*
 * Draws the catalogue search from one store: the text field and connection line on top, then a
 * list with filters at its head and paging at its foot. What the user does goes to the store's
 * actions, and the changed state comes back through the subscription. The one thing kept here is
 * which filter list is open. The parts of the list get the same state object, so results, messages
 * and spinners come from one snapshot.
 */
import { useState } from 'react';
import { ActivityIndicator, FlatList, Text, TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { FieldLabel } from '../../ui/FieldLabel';
import { MakesRoom } from '../../ui/MakesRoom';
import { Pressable } from '../../ui/Pressable';
import { StatusDot } from '../../ui/StatusDot';
import { cardStyles } from '../../ui/styles/card';
import { pageStyles } from '../../ui/styles/page';
import { Title } from '../../ui/Title';
import { outdoorColors } from '../../ui/theme';
import type { CatalogSearch, CatalogSearchState } from './catalog-search';
import { FacetSheet } from './FacetSheet';
import { FilterSelect } from './FilterSelect';
import { ItemCard } from './ItemCard';
import { pickerStyles } from './styles';

interface SearchViewProps {
  /**
   * Both the zustand store and the holder of its actions. Some actions are passed on as bare
   * functions, so they must work without `this`.
   */
  search: CatalogSearch;
  title: string;
  onDismiss: () => void;
}

/** Finds published items by words, maker and model. */
export function SearchView({ search, title, onDismiss }: SearchViewProps) {
  // Subscribes to the whole state without a selector, so each change of it renders the view again.
  // The memoised cards can sit this out as long as their props stay the same.
  const state = useStore(search);
  // The name of the open list, or null when none is open. It is also the field of the state that
  // holds the choice: 'model' makes state.model the chosen value of the sheet.
  const [openList, setOpenList] = useState<'manufacturer' | 'model' | null>(null);
  // While loadingKey isn't empty an item is being opened: all cards are disabled, and the one with
  // this key shows that it loads.
  const { query, manufacturer, model, manufacturers, models, items, loadingKey } = state;
  // Decides whether CLEAR is shown. Blanks alone don't count as a search, so typing two spaces
  // brings up no button, though they stay in the field.
  const isFiltered = query.trim() !== '' || manufacturer !== '' || model !== '';
  // loadMore is wrapped in an arrow function because onEndReached passes an object with the
  // distance from the end. Handed over directly, loadMore would get that object in place of its
  // own options, such as { again: true }.
  return (
    <View style={pageStyles.flex}>
      <View style={pickerStyles.head}>
        <View style={pickerStyles.titleRow}>
          <Title accessibilityRole="header" style={pickerStyles.title}>
            {title}
          </Title>
          {isFiltered && (
            <Pressable
              accessibilityLabel="Clear catalog search filters"
              accessibilityRole="button"
              onPress={search.clearFilters}
              style={pickerStyles.clear}
            >
              <Text style={pickerStyles.clearText}>CLEAR</Text>
            </Pressable>
          )}
        </View>
        <MakesRoom>
          <ConnectionLine state={state} />
        </MakesRoom>
        <View style={pickerStyles.searchLabel}>
          <FieldLabel text="SEARCH CATALOG" />
          {(manufacturers.isLoading || models.isLoading) && (
            <ActivityIndicator
              accessibilityLabel="Loading catalog filters"
              color={outdoorColors.primary}
              size="small"
            />
          )}
        </View>
        <TextInput
          accessibilityHint="Searches partial names, make, model, SKU, and catalog keywords"
          accessibilityLabel="Search catalog"
          autoCapitalize="words"
          autoCorrect={false}
          onChangeText={search.typeQuery}
          placeholder="Make, model, SKU or keyword"
          placeholderTextColor={outdoorColors.placeholderText}
          returnKeyType="search"
          style={pickerStyles.input}
          value={query}
        />
      </View>
      <FlatList
        accessibilityLabel="Catalog search results"
        contentContainerStyle={pickerStyles.listContent}
        data={items}
        initialNumToRender={12}
        keyboardDismissMode="on-drag"
        keyboardShouldPersistTaps="handled"
        keyExtractor={({ key }) => key}
        ListEmptyComponent={<NothingFound search={search} state={state} />}
        ListFooterComponent={<ListFoot search={search} state={state} />}
        ListHeaderComponent={<Filters onOpen={setOpenList} state={state} />}
        onEndReached={() => search.loadMore()}
        onEndReachedThreshold={0.35}
        // Three screens each way: with the usual ten a fast scroll through thousands of items stutters.
        windowSize={7}
        renderItem={({ item }) => (
          <ItemCard
            disabled={loadingKey !== ''}
            isLoading={item.key === loadingKey}
            item={item}
            onOpen={search.openItem}
          />
        )}
        style={pickerStyles.list}
      />
      {/* In sight wherever in the list the item was pressed. */}
      {state.detailMessage !== '' && (
        <Text aria-live="assertive" style={[cardStyles.rejected, pickerStyles.news]}>
          {state.detailMessage}
        </Text>
      )}
      <MakesRoom>
        <View style={pickerStyles.bar}>
          <Button label="CANCEL" onPress={onDismiss} variant="ghost" />
        </View>
      </MakesRoom>
      {openList && (
        <FacetSheet
          chosen={state[openList]}
          list={openList === 'model' ? state.models : state.manufacturers}
          name={openList}
          onChoose={openList === 'model' ? search.chooseModel : search.chooseManufacturer}
          onClose={() => setOpenList(null)}
        />
      )}
    </View>
  );
}

/**
 * Keyed by the connection value of the state. A value without an entry here would leave
 * ConnectionLine nothing to take its status and text from.
 */
const CONNECTIONS = {
  online: { status: 'online', text: 'Online catalog · applied items stay available offline' },
  error: { status: 'failed', text: 'Catalog unavailable · check sign-in and connection' },
  connecting: { status: 'connecting', text: 'Connecting to catalog…' },
} as const;

function ConnectionLine({ state }: { state: CatalogSearchState }) {
  const { status, text } = CONNECTIONS[state.connection];
  return (
    <View aria-live="polite" style={pickerStyles.connection}>
      <StatusDot status={status} />
      <Text style={pickerStyles.connectionText}>{text}</Text>
    </View>
  );
}

interface FiltersProps {
  state: CatalogSearchState;
  /**
   * The view passes its state setter here directly, so a call with a name opens that list at once.
   */
  onOpen: (list: 'manufacturer' | 'model') => void;
}

/**
 * Head of the result list, which scrolls away with the items. The model filter stays disabled
 * until a maker is chosen. A failed filter list has its message here, apart from that of a failed
 * search.
 */
function Filters({ state, onOpen }: FiltersProps) {
  // A null totalCount means that the total isn't known: 30 items then read "30 loaded", while a
  // total of 412 gives "30 of 412 results".
  const { manufacturer, model, items, totalCount } = state;
  return (
    <View style={pickerStyles.listHead}>
      <View style={pickerStyles.filters}>
        <FilterSelect label="1 · MANUFACTURER" onPress={() => onOpen('manufacturer')} value={manufacturer} />
        <FilterSelect
          disabled={!manufacturer}
          label="2 · MODEL"
          onPress={() => onOpen('model')}
          value={model}
        />
      </View>
      <MakesRoom>
        {!manufacturer && (
          <Text style={pickerStyles.cardLine}>Choose a manufacturer to narrow the available models.</Text>
        )}
        <Text style={pickerStyles.cardLine}>
          Counts describe catalog records; they do not claim component compatibility.
        </Text>
      </MakesRoom>
      {state.facetMessage !== '' && (
        <Text aria-live="polite" style={cardStyles.rejected}>
          {state.facetMessage}
        </Text>
      )}
      <View style={pickerStyles.resultLine}>
        <Text style={pickerStyles.resultCount}>
          {totalCount === null ? `${items.length} loaded` : `${items.length} of ${totalCount} results`}
        </Text>
        {state.isSearching && (
          <ActivityIndicator
            accessibilityLabel="Searching catalog"
            color={outdoorColors.primary}
            size="small"
          />
        )}
      </View>
    </View>
  );
}

interface ListEndProps {
  search: CatalogSearch;
  state: CatalogSearchState;
}

/**
 * Stands in for the list while it has no items, and tells a search without matches from one that
 * failed.
 */
function NothingFound({ search, state }: ListEndProps) {
  // As long as the answer is awaited, an empty list proves nothing, so no text claims that there
  // are no matches.
  if (state.isSearching) return null;
  // Without a message the search went through and found nothing.
  if (!state.searchMessage) {
    return <Empty text="No matching published items were found. Clear filters or create a custom part." />;
  }
  // The search itself failed, so trying again is offered instead of advice on the filters.
  return (
    <View style={pickerStyles.listHead}>
      <Text style={cardStyles.rejected}>{state.searchMessage}</Text>
      <Button label="TRY AGAIN" onPress={search.tryAgain} variant="ghost" />
    </View>
  );
}

/**
 * Tells how paging stands, with the first case that fits: a page under way, then a failed one,
 * then the plain text for more or the end.
 */
function ListFoot({ search, state }: ListEndProps) {
  if (state.isLoadingPage) {
    return (
      <View style={pickerStyles.foot}>
        <ActivityIndicator accessibilityLabel="Loading more catalog results" color={outdoorColors.primary} />
      </View>
    );
  }
  // After a failure, scrolling to the end sends no further request. The press passes `again` to
  // get past that stop.
  if (state.hasPageFailed) {
    return (
      <Pressable
        accessibilityHint="Retries the failed next page request"
        accessibilityLabel="Retry loading more catalog results"
        accessibilityRole="button"
        onPress={() => search.loadMore({ again: true })}
        style={pickerStyles.foot}
      >
        <Text style={pickerStyles.retryText}>Could not load more results. Tap to retry.</Text>
      </Pressable>
    );
  }
  // The foot is drawn for an empty list too, where "End of results" would only repeat or
  // contradict what NothingFound says.
  if (state.items.length === 0) return null;
  // A cursor means that the server has a further page; without one the list is complete.
  return (
    <View style={pickerStyles.foot}>
      <Text style={pickerStyles.footText}>
        {state.nextCursor ? 'More results load as you scroll.' : 'End of results'}
      </Text>
    </View>
  );
}
