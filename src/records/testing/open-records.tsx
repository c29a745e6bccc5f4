/*
 * Renders a record screen for tests over a document in memory and returns what a test needs to
 * drive and inspect it. The document and the form request live outside React, so whatever changes
 * them has to call redraw for the screen to show it. Dialogs are only collected, until answerWith
 * presses a button of the last one.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentType, useReducer } from 'react';
import { createNavigation } from '../../core/navigation';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { memoryForms } from '../../testing/memory-forms';
import { KeptWords } from '../../ui/form/kept-words';
import { answerTo, withConfirmed } from '../called-right';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';
import { createWarnedRounds } from '../charges/warned-rounds';
import type { FormRequest } from '../form-requests';
import type { RecordScreenProps } from '../screens/record-screen';
import { memoryDocuments } from './memory-documents';

/** A catalogue of a few items, answered at once. */
export function catalogOf(...replies: CatalogItemDetailReply[]): CatalogClient {
  const answer = { catalogRevision: 'r1', sourceSha256: 'abc' };
  const facets = async () => ({ ...answer, totalCount: 0, values: [] });
  return {
    async searchCatalogItems({ category }) {
      // Only the category narrows the list; other search terms have no effect. All matches come on
      // one page, even more than 30.
      const items = replies.map(({ detail }) => detail.item).filter((item) => item.category === category);
      return { ...answer, items, pageSize: 30, totalCount: items.length, nextCursor: null };
    },
    listCatalogManufacturers: facets,
    listCatalogModels: facets,
    async getCatalogItemDetail(key) {
      const reply = replies.find(({ detail }) => detail.item.key === key);
      // Since the method is async, an unknown key rejects the promise instead of throwing at the
      // caller.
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
  const stored = memoryDocuments(changes);
  const dialogs: DialogRequest[] = [];
  const unsavedForms = memoryForms();
  const navigation = createNavigation({ nowMs: Date.now, toast() {}, closeApp() {} });
  navigation.goTo({ tab: 'records' });
  const news = new Set<string>();
  // Does nothing until Workspace has rendered and put its own function here.
  let redraw = () => {};
  let request: FormRequest | null = null;

  function redrawnAfter<Result>(save: (change: DocumentChange) => Result) {
    return (change: DocumentChange) => {
      // Saves first, because the redraw reads the latest document. The result is passed on, so a
      // refused commit still tells its caller false.
      const result = save(change);
      redraw();
      return result;
    };
  }

  // The wrapped two must come after the spread, or the plain ones would replace them and the
  // screen would go on showing the former document.
  const documents = {
    ...stored,
    update: redrawnAfter(stored.update),
    commit: redrawnAfter(stored.commit),
  };

  function Workspace() {
    // The count itself is never read: a new number is what makes React render again.
    redraw = useReducer((count: number) => count + 1, 0)[1];
    return (
      <Screen
        calibratedBcG7={() => null}
        catalogClient={catalogOf()}
        dialogs={{ show: (request) => dialogs.push(request) }}
        document={stored.latest()}
        documents={documents}
        editInCabinet={() => {}}
        navigation={navigation}
        onRequestAnswered={() => {
          // Cleared without a redraw, so the screen gets null only when something else renders it.
          request = null;
        }}
        openForm={(asked) => {
          request = asked;
          redraw();
        }}
        request={request}
        restore={() => {}}
        settleRounds={(_document, _load, save) => save((document) => document)}
        showStatus={(text) => {
          news.add(text);
          return () => news.delete(text);
        }}
        warned={createWarnedRounds().getState}
        unsavedForms={unsavedForms}
        {...props}
      />
    );
  }
  // An answer is stored by the wrapped update, so it also redraws the screen.
  const keep = (words: string, question: string) =>
    documents.update(withConfirmed([answerTo(question, words)]));
  const { unmount } = render(
    <KeptWords value={keep}>
      <Workspace />
    </KeptWords>,
  );
  return {
    ...documents,
    close: unmount,
    dialogs,
    navigation,
    /** What the status line says. */
    news,
    /** Asks for a form, as other pages do. */
    ask(asked: FormRequest) {
      request = asked;
      // Within act, the form is rendered before ask returns, and a test can look for its fields
      // right away.
      act(redraw);
    },
  };
}

/**
 * Throws unless exactly one button has the name.
 */
export const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));

/**
 * Puts in the whole text with one change event, not key by key.
 */
export const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

/** Answers the question that was asked last. */
export const answerWith = (dialogs: readonly DialogRequest[], label: string) =>
  act(() =>
    dialogs
      .at(-1)
      ?.buttons?.find((button) => button.label === label)
      ?.onPress?.(),
  );
