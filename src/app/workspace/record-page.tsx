import type { ComponentType } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { useDocumentWhile } from '../../core/use-document-while';
import type { RecordScreenProps } from '../../records/screens/record-screen';
import type { PageProps } from './pages';
import { createWorkspace } from './workspace';

/** A page of the workspace made of one of the record screens. */
export const recordPage = (Screen: ComponentType<RecordScreenProps>) =>
  function RecordPage({ shown, scrollTo }: PageProps) {
    const { documents, session, platform } = useCore();
    const workspace = useSubject(createWorkspace);
    const recordCreateRequest = useStore(workspace, (state) => state.recordCreateRequest);
    return (
      <Screen
        catalogClient={workspace.catalogClient}
        commitDurably={documents.commit}
        dialogs={platform.dialogs}
        document={useDocumentWhile(shown)}
        latestDocument={documents.latest}
        onRecordCreateHandled={workspace.recordCreateHandled}
        recordCreateRequest={recordCreateRequest}
        scrollTo={scrollTo}
        showStatus={session.report}
        updateData={documents.update}
      />
    );
  };
