import { act, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentType, useReducer } from 'react';
import { vi } from 'vitest';
import type { PersonalItemKind } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';
import type { DocumentChange } from '../forms/record-form';
import type { RecordScreenProps } from '../screens/record-screen';
import { recordBook } from './record-book';

/** A catalogue of a few items, answered at once. */
export function catalogOf(...replies: CatalogItemDetailReply[]): CatalogClient {
  const answer = { catalogRevision: 'r1', sourceSha256: 'abc' };
  const facets = async () => ({ ...answer, totalCount: 0, values: [] });
  return {
    async searchCatalogItems({ category }) {
      const items = replies.map(({ detail }) => detail.item).filter((item) => item.category === category);
      return { ...answer, items, pageSize: 30, totalCount: items.length, nextCursor: null };
    },
    listCatalogManufacturers: facets,
    listCatalogModels: facets,
    async getCatalogItemDetail(key) {
      const reply = replies.find(({ detail }) => detail.item.key === key);
      if (!reply) throw new Error('No such item.');
      return reply;
    },
  };
}

/** Shows a record screen over a document that its changes reach. */
export function openRecords(
  Screen: ComponentType<RecordScreenProps>,
  changes: Partial<LocalData> = {},
  props: Partial<RecordScreenProps> = {},
) {
  const book = recordBook(changes);
  const dialogs: DialogRequest[] = [];
  const showStatus = vi.fn<(text: string) => void>();
  let redraw = () => {};
  let recordCreateRequest: PersonalItemKind | null = null;

  function redrawnAfter<Result>(save: (change: DocumentChange) => Result) {
    return (change: DocumentChange) => {
      const result = save(change);
      redraw();
      return result;
    };
  }

  function Workspace() {
    redraw = useReducer((count: number) => count + 1, 0)[1];
    return (
      <Screen
        catalogClient={catalogOf()}
        dialogs={{ show: (request) => dialogs.push(request) }}
        document={book.latestDocument()}
        latestDocument={book.latestDocument}
        onRecordCreateHandled={() => {}}
        recordCreateRequest={recordCreateRequest}
        scrollTo={() => {}}
        showStatus={showStatus}
        {...props}
        commitDurably={redrawnAfter(book.commitDurably)}
        updateData={redrawnAfter(book.updateData)}
      />
    );
  }
  render(<Workspace />);
  return {
    ...book,
    updateData: redrawnAfter(book.updateData),
    dialogs,
    showStatus,
    /** Asks for an empty form, as the cabinet does. */
    ask(kind: PersonalItemKind) {
      recordCreateRequest = kind;
      act(redraw);
    },
  };
}

export const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));

export const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
