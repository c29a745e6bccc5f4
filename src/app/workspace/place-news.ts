import type { Core } from '../../core/core';
import { findItem } from '../../document/items/items';
import type { PersonalItemRef } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';

/** Tells where records were put for as long as they are there: another phone may bring them back. */
export function createPlaceNews({ documents, tellDone }: Pick<Core, 'documents' | 'tellDone'>) {
  let stopWatching = () => {};

  return (news: string, refs: readonly PersonalItemRef[]): void => {
    stopWatching();
    const placeIn = (document: LocalData, ref: PersonalItemRef): string => {
      const item = findItem(document, ref);
      return item ? lifecycleOf(item).state : 'gone';
    };
    const placesIn = (document: LocalData): string => refs.map((ref) => placeIn(document, ref)).join();
    const places = placesIn(documents.latest());
    const takeBack = tellDone(news);
    stopWatching = documents.subscribe(({ document }) => {
      if (placesIn(document) === places) return;
      stopWatching();
      takeBack();
    });
  };
}
