import type { ComponentType } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { useDocumentWhile } from '../../core/use-document-while';
import { createFormRequests } from '../../records/form-requests';
import type { RecordScreenProps } from '../../records/screens/record-screen';
import type { PageProps } from './pages';
import { createWorkspace } from './workspace';

/** A page of the workspace made of one of the record screens. */
export const recordPage = (Screen: ComponentType<RecordScreenProps>) =>
  function RecordPage({ shown }: PageProps) {
    const { documents, session, platform } = useCore();
    const requests = useSubject(createFormRequests);
    return (
      <Screen
        catalogClient={useSubject(createWorkspace).catalogClient}
        dialogs={platform.dialogs}
        document={useDocumentWhile(shown)}
        documents={documents}
        onRequestAnswered={requests.answered}
        request={useStore(requests, ({ request }) => request)}
        showStatus={session.report}
        unsavedForms={useSubject(createUnsavedForms)}
      />
    );
  };
