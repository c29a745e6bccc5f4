/*
 * Draws the records side of the app: a ribbon to choose a kind of record, a pane for each kind,
 * and one item editor beside them. The choice lives in the navigation store. The ribbon reads it
 * directly while the pages follow a deferred copy, and a placeholder covers the time in which the
 * two differ. `shown` is narrowed on its way down, so a page counts as shown when the tab is shown
 * and the page's name is the current one.
 */
import { memo, type ReactNode, useDeferredValue, useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { PersonalItemEditor } from '../../cabinet/screens/PersonalItemEditor';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import type { RecordTab } from '../../core/navigation';
import { createUnsavedForms } from '../../core/unsaved-forms';
import { FormPage, type FormPageHandle } from '../../ui/form/FormPage';
import { MakesRoom } from '../../ui/MakesRoom';
import { PageToCome } from '../../ui/PageToCome';
import { PersistentRecordPane } from '../../ui/PersistentRecordPane';
import { pageStyles } from '../../ui/styles/page';
import { textStyles } from '../../ui/styles/text';
import { SafetyNote } from '../SafetyNote';
import { Proposals } from './Proposals';
import { PAGE_NAMES, PAGES, type PageProps } from './pages';
import { RecordTypeRibbon } from './RecordTypeRibbon';
import { useVelocityWarning } from './use-velocity-warning';
import { createWorkspace } from './workspace';

/** MY WORKSPACE: the cabinet, and a page for each kind of record. */
export function WorkspaceTab({ shown }: { shown: boolean }) {
  const { navigation } = useCore();
  const chosen = useStore(navigation, (state) => state.recordTab);
  // The ribbon shows the choice at once, however long the page takes to draw.
  const current = useDeferredValue(chosen);
  // These pages fill the area on their own. Inside the shared FormPage they would be one scroller
  // within another.
  const own = PAGE_NAMES.filter((name) => PAGES[name].scrollsItself);
  const scrolled = PAGE_NAMES.filter((name) => !PAGES[name].scrollsItself);
  return (
    <>
      <MakesRoom>
        <RecordTypeRibbon onChange={(recordTab) => navigation.goTo({ recordTab })} value={chosen} />
      </MakesRoom>
      <View style={pageStyles.flex}>
        {own.map((name) => (
          <OpenedPage fill key={name} name={name} shown={shown && name === current} />
        ))}
        <ScrolledPages current={current} shown={shown && scrolled.includes(current)}>
          {scrolled.map((name) => (
            <OpenedPage key={name} name={name} shown={shown && name === current} />
          ))}
        </ScrolledPages>
        {chosen !== current && <PageToCome />}
      </View>
      <ItemEditor />
    </>
  );
}

interface OpenedPageProps extends PageProps {
  name: RecordTab;
  fill?: boolean;
}

/** Drawing hundreds of records takes a while: each page waits until somebody looks at it, and then stays. */
const OpenedPage = memo(function OpenedPage({ name, fill, ...page }: OpenedPageProps) {
  const { Body, proposals } = PAGES[name];
  const [opened, setOpened] = useState(page.shown);
  // Setting state while rendering makes React start this component over before it draws any
  // children, so the page appears without an empty frame. The check on `opened` prevents a loop,
  // and nothing sets it back to false.
  if (page.shown && !opened) setOpened(true);
  if (!opened) return null;
  // The proposals are unmounted as soon as the page is left, whereas the pane stays mounted with
  // `active` false.
  return (
    <>
      {page.shown && proposals && <Proposals destination={proposals} />}
      <PersistentRecordPane active={page.shown} fill={fill} renderContent={() => <Body {...page} />} />
    </>
  );
});

interface ScrolledPagesProps {
  current: RecordTab;
  shown: boolean;
  children: ReactNode;
}

function ScrolledPages({ current, shown, children }: ScrolledPagesProps) {
  const page = useRef<FormPageHandle>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other records start at their top.
  useEffect(() => {
    // `current` isn't read here and serves as a trigger only. Coming back to the tab scrolls up as
    // well, because `shown` turns true again. The ref is null until the FormPage has been mounted.
    if (shown) page.current?.scrollToTop();
  }, [shown, current]);
  return (
    <PersistentRecordPane
      active={shown}
      fill
      renderContent={() => (
        <FormPage ref={page}>
          {!PAGES[current].hasOwnTitle && (
            <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>PERSONAL DATA VAULT</Text>
          )}
          {children}
          <SafetyNote />
        </FormPage>
      )}
    />
  );
}

/**
 * Stands outside the panes, so it is rendered whichever page is current. Its target comes from the
 * workspace store, and the callbacks for saving, closing and deleting lead back to that same
 * workspace.
 */
function ItemEditor() {
  const { platform } = useCore();
  const workspace = useSubject(createWorkspace);
  const target = useStore(workspace, (state) => state.editorTarget);
  return (
    <PersonalItemEditor
      data={useDocument((document) => document)}
      dialogs={platform.dialogs}
      onDismiss={workspace.closeEditor}
      onLifecycle={workspace.cabinet.applyLifecycleChange}
      onOpenForm={workspace.openForm}
      onPermanentDelete={workspace.cabinet.confirmPermanentDeletion}
      onSave={workspace.saveEdit}
      target={target}
      unsavedForms={useSubject(createUnsavedForms)}
      velocityWarning={useVelocityWarning()}
    />
  );
}
