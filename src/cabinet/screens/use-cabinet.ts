/*
 * Turns the document and the current filter into the lists, counts and selection of the cabinet,
 * and runs the actions on them one at a time. A change goes into filter at once; sought follows
 * when there is time for it, and the listing is worked out from that. The selection is held as
 * keys and looked up among the listed items in each render, so a bulk action can reach only
 * records that are on the list. Every action goes through run, which keeps one lock, one pending
 * key and one error text for them all.
 */
import { useDeferredValue, useMemo, useRef, useState } from 'react';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { errorText } from '../../shared/error-text';
import { useOnceDrawn } from '../../ui/once-drawn';
import type { LifecycleAction } from '../lifecycle-plans';
import { foundInBoxes, type OtherBox } from '../other-boxes';
import { buildPersonalItemCabinet, type CabinetItem } from '../view-model';
import { type CabinetFilter, countCabinet, foundElsewhere, itemKey, listCabinet } from './cabinet-listing';
import { STATE_ROWS } from './cabinet-states';

export type BulkAction = 'trash' | 'restore';

/** What can be done with the records; the answers come when the user has decided. */
export interface CabinetActions {
  onLifecycle(ref: PersonalItemRef, action: LifecycleAction): void | Promise<void>;
  /** True only when it was applied. */
  onBulkLifecycle(refs: PersonalItemRef[], action: BulkAction): Promise<boolean>;
  /** True only when it was applied. */
  onEmptyTrash(): Promise<boolean>;
}

const states = STATE_ROWS.map(({ state }) => state);

/** What the cabinet shows, and the one action that may be under way. */
export function useCabinet(data: LocalData, boxes: () => readonly OtherBox[], actions: CabinetActions) {
  const [filter, setFilter] = useState<CabinetFilter>({ state: 'active', kind: 'all', search: '' });
  /** The first search reads every record: its letter is on the screen before. */
  const search = useOnceDrawn(filter.search);
  // Deferred, so that the pressed chip can be drawn from filter first while the heavier listing
  // comes in a later render.
  const state = useDeferredValue(filter.state);
  const kind = useDeferredValue(filter.kind);
  const sought = useMemo(() => ({ state, kind, search }), [state, kind, search]);
  const [selection, setSelection] = useState<readonly string[]>([]);
  const [allNamesShown, showAllNames] = useState(false);
  const [pendingKey, setPendingKey] = useState<string | null>(null);
  const [error, setError] = useState('');
  /** Refuses a second press that comes before the first one has been drawn. */
  const inFlight = useRef(false);

  const sections = useMemo(() => buildPersonalItemCabinet(data, { states }), [data]);
  const counts = useMemo(() => countCabinet(sections), [sections]);
  const listed = useMemo(() => listCabinet(sections, sought), [sections, sought]);
  const inBoxes = useMemo(() => foundInBoxes(boxes, sought.search, data), [boxes, sought, data]);
  const elsewhere = useMemo(
    () => [foundElsewhere(sections, sought), inBoxes.told].filter(Boolean).join('\n'),
    [sections, inBoxes, sought],
  );
  const visible = useMemo(
    () =>
      new Map(listed.flatMap(({ data: items }) => items.map((item) => [itemKey(item.ref), item] as const))),
    [listed],
  );

  // A selected record that no longer matches, through a new filter or a changed document, drops
  // out here. Setting state while rendering doesn't loop, because it happens only when something
  // was dropped: of three keys with one gone, two are stored, and the next pass finds two of two.
  const stillVisible = selection.filter((key) => visible.has(key));
  if (stillVisible.length < selection.length) setSelection(stillVisible);
  const selected = stillVisible.map((key) => visible.get(key) as CabinetItem);

  function changeFilter(change: Partial<CabinetFilter>) {
    setFilter({ ...filter, ...change });
    setSelection([]);
    showAllNames(false);
    setError('');
  }

  async function run(key: string, action: () => void | Promise<void>, fallback: string) {
    if (inFlight.current) return;
    inFlight.current = true;
    setError('');
    setPendingKey(key);
    // A failure ends here as a text, so callers get no rejection to handle. The lock is freed in
    // either case; otherwise one failed action would block all later ones.
    try {
      await action();
    } catch (failure) {
      setError(errorText(failure, fallback));
    } finally {
      inFlight.current = false;
      setPendingKey(null);
    }
  }

  const clearSelection = () => setSelection([]);
  // Follows sought and not filter, so that the action fits the records still listed while a newly
  // chosen state is on its way.
  const bulkAction: BulkAction = sought.state === 'trashed' ? 'restore' : 'trash';

  return {
    filter,
    sought,
    changeFilter,
    counts,
    listed,
    elsewhere,
    runsFound: inBoxes.runs,
    selected,
    selection,
    allNamesShown,
    showAllNames: () => showAllNames(true),
    clearSelection,
    pendingKey,
    error,
    bulkAction,

    toggleSelected: (key: string) =>
      setSelection((current) =>
        current.includes(key) ? current.filter((other) => other !== key) : [...current, key],
      ),

    runLifecycle: (ref: PersonalItemRef, action: LifecycleAction) =>
      run(
        `${itemKey(ref)}:${action}`,
        () => actions.onLifecycle(ref, action),
        'This action could not be completed. Try again.',
      ),

    async runBulkLifecycle() {
      if (selected.length === 0) return;
      await run(
        `bulk:${bulkAction}`,
        async () => {
          const refs = selected.map(({ ref }) => ref);
          // An answer of false is no error: the selection stays, and the same records can be tried
          // again.
          if (await actions.onBulkLifecycle(refs, bulkAction)) clearSelection();
        },
        'The selected records could not be updated. Check the records and try again.',
      );
    },

    async runEmptyTrash() {
      // Counted over all sections, so a search that hides the trashed records doesn't stop the
      // trash from being emptied.
      if (counts.trashed.all === 0) return;
      await run(
        'bulk:empty-trash',
        async () => {
          if (await actions.onEmptyTrash()) clearSelection();
        },
        'Trash could not be emptied. Review the records and try again.',
      );
    },
  };
}

export type Cabinet = ReturnType<typeof useCabinet>;
