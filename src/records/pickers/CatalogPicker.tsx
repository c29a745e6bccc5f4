import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { FullPage } from '../../ui/FullPage';
import { PersistentRecordPane } from '../../ui/PersistentRecordPane';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';
import { createCatalogSearch } from './catalog-search';
import { ReviewView } from './ReviewView';
import { SearchView } from './SearchView';
import { pickerStyles } from './styles';

interface CatalogPickerProps {
  visible: boolean;
  /** The category of the catalogue that is searched. */
  category: string;
  title: string;
  client: CatalogClient;
  /** Given the reviewed item as the server sent it; the caller closes the picker. */
  onSelect: (reply: CatalogItemDetailReply) => void;
  onDismiss: () => void;
}

/** Picks one published item of a category, after a look at its facts. */
export function CatalogPicker({ visible, category, ...visit }: CatalogPickerProps) {
  if (!visible) return null;
  // Each visit and each category starts with nothing asked and nothing found.
  return <CatalogVisit category={category} key={category} {...visit} />;
}

export default CatalogPicker;

function CatalogVisit({ category, title, client, onSelect, onDismiss }: Omit<CatalogPickerProps, 'visible'>) {
  const [search] = useState(() => createCatalogSearch(client, category));
  const detail = useStore(search, (state) => state.detail);
  useEffect(() => {
    search.start();
    return search.stop;
  }, [search]);
  return (
    <FullPage
      label={detail ? 'Review catalog selection' : title}
      onBack={detail ? search.closeItem : onDismiss}
    >
      <View style={pickerStyles.page}>
        {/* Kept alive during the review, so that BACK leads to the same place in the results. */}
        <PersistentRecordPane
          active={!detail}
          fill={!detail}
          renderContent={() => <SearchView onDismiss={onDismiss} search={search} title={title} />}
        />
        {detail && <ReviewView onBack={search.closeItem} onSelect={() => onSelect(detail)} reply={detail} />}
      </View>
    </FullPage>
  );
}
