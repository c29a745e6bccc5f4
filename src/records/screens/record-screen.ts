import type { View } from 'react-native';
import type { PersonalItemKind } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import type { CatalogClient } from '../catalog/client';
import type { DocumentChange } from '../forms/record-form';

/** What the record screens of the workspace are given. */
export interface RecordScreenProps {
  document: LocalData;
  /** The document after a save, before it has been drawn. */
  latestDocument(): LocalData;
  updateData(change: DocumentChange): void;
  commitDurably(change: DocumentChange): boolean;
  catalogClient: CatalogClient;
  dialogs: Dialogs;
  showStatus(text: string): void;
  /** The kind of record that an empty form is asked for. */
  recordCreateRequest: PersonalItemKind | null;
  onRecordCreateHandled(): void;
  /** Scrolls the workspace so that the section begins at the top of what is visible. */
  scrollTo(section: View): void;
}
