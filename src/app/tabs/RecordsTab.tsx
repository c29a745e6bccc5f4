/*
 * Keeps the record workspace mounted behind the other tabs and decides when it is built, hidden,
 * or replaced for another account. `RecordsTab` derives a mount plan from the current tab, the
 * verified account and the remembered owner; `Workspace` then creates one controller and hands it
 * to the cabinet, the record pages and the item editor. A `shown` flag travels down from there,
 * and a screen follows document changes while it is true. Edits go the other way, through the
 * controller or the `documents` functions given to each record screen.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { cabinetWorkbenchLink } from '../../account/account-settings';
import { ContextualProposalQueue } from '../../cabinet/screens/ContextualProposalQueue';
import { PersonalItemCabinet } from '../../cabinet/screens/PersonalItemCabinet';
import { PersonalItemEditor } from '../../cabinet/screens/PersonalItemEditor';
import { WorkbenchCard } from '../../cabinet/screens/WorkbenchCard';
import type { LocalData } from '../../document/local-data';
import { PersistentRecordPane } from '../../ui/PersistentRecordPane';
import { styles } from '../../ui/styles';
import { useRoot } from '../root-context';
import { SafetyNote } from '../SafetyNote';
import { createRecordsController, type RecordsController } from './records-controller';
import { RECORD_PAGES } from './records-pages';
import { RecordTypeRibbon } from './records-ribbon';
import { recordsTabStyles } from './records-styles';
import { planGenericRecordWorkspace, recordWorkspaceOwnerAfterNavigation } from './records-workspace';

/**
 * MY WORKSPACE. It stands once below the bodies of the other tabs, draws nothing until it is first opened, and then
 * stays alive while they are shown, so that half-filled forms are as they were left.
 */
export function RecordsTab() {
  const { navigation, session } = useRoot();
  const tab = useStore(navigation, (state) => state.tab);
  const accountId = useStore(session, (state) => state.verifiedAccountId);
  // The owner outlives the visit to this tab. If account A opened the workspace, it stays mounted
  // on other tabs while A is verified; once the account becomes B or null there, `accountId ===
  // owner` fails and the workspace unmounts, together with its unsaved forms.
  const [owner, setOwner] = useState<string | null>(null);
  const nextOwner = recordWorkspaceOwnerAfterNavigation(tab, accountId, owner);
  // Setting state during render makes React render again at once, before the children. The
  // comparison ends the loop: with the new owner stored, the next pass computes the same value.
  if (nextOwner !== owner) setOwner(nextOwner);
  // Passing `owner` instead of `nextOwner` does no harm: the two differ only on the records tab,
  // where `active` alone already makes `shouldMount` true.
  const { shouldMount, active, key } = planGenericRecordWorkspace(tab, accountId, owner);
  return (
    shouldMount && (
      <PersistentRecordPane
        active={active}
        fill
        key={key}
        renderContent={() => <Workspace active={active} />}
      />
    )
  );
}

function Workspace({ active }: { active: boolean }) {
  const root = useRoot();
  const { navigation } = root;
  // The initializer runs once per mount, so the editor target and the create request survive
  // re-renders. A new account changes the `key` above, which remounts this component and gives it
  // a fresh controller.
  const [controller] = useState(() => createRecordsController(root));
  const recordTab = useStore(navigation, (state) => state.recordTab);
  // Both panes below stay in the tree and take turns being active, so switching between the
  // cabinet and the record pages does not rebuild either. A page counts as shown only if the whole
  // workspace is active too.
  const inCabinet = recordTab === 'cabinet';
  return (
    <>
      <RecordTypeRibbon onChange={(value) => navigation.goTo({ recordTab: value })} value={recordTab} />
      <PersistentRecordPane
        active={inCabinet}
        fill
        renderContent={() => <CabinetPage controller={controller} shown={active && inCabinet} />}
      />
      <PersistentRecordPane
        active={!inCabinet}
        fill
        renderContent={() => <RecordPages controller={controller} shown={active && !inCabinet} />}
      />
      <ItemEditor controller={controller} />
    </>
  );
}

interface PageProps {
  controller: RecordsController;
  shown: boolean;
}

/** A hidden screen keeps the document that it drew last: changes made elsewhere cost it nothing. */
function useDocumentWhile(shown: boolean): LocalData {
  const { documents } = useRoot();
  // The argument is evaluated on each render, but React keeps only the first result. It gives a
  // screen that mounts hidden something to draw.
  const drawn = useRef(documents.latest());
  // While hidden, the selector returns the same reference after every store change, so zustand
  // sees no difference and skips the re-render. When `shown` turns true, the component renders
  // with a new selector, which picks up the current document straight away.
  return useStore(documents, ({ document }) => {
    if (shown) drawn.current = document;
    return drawn.current;
  });
}

function CabinetPage({ controller, shown }: PageProps) {
  const { session } = useRoot();
  const data = useDocumentWhile(shown);
  const online = useStore(session, (state) => state.transportOnline);
  const { cabinet } = controller;
  return (
    <PersonalItemCabinet
      after={
        <View style={recordsTabStyles.after}>
          <WorkbenchCard
            link={cabinetWorkbenchLink(data.settings.serverAddress, online)}
            onOpen={controller.openWorkbench}
          />
          <SafetyNote />
        </View>
      }
      before={
        <ContextualProposalQueue
          destination="workspace"
          onReview={controller.reviewProposal}
          proposals={data.proposals}
        />
      }
      data={data}
      onBulkLifecycle={cabinet.confirmBulkLifecycle}
      onCreate={controller.openRecordKind}
      onEdit={controller.editPersonalItem}
      onEmptyTrash={cabinet.confirmEmptyTrash}
      onLifecycle={cabinet.applyLifecycleChange}
      onPermanentDelete={cabinet.confirmPermanentDeletion}
      shown={shown}
    />
  );
}

/** What stays free above a section that is scrolled into view. */
const SPACE_ABOVE = 14;

/** The record screens share one scroll view; each, once opened, lives as long as it does. */
function RecordPages({ controller, shown }: PageProps) {
  const recordTab = useStore(useRoot().navigation, (state) => state.recordTab);
  const scroll = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other records start at their top.
  useEffect(() => {
    // Runs when the pages come into view and when another record tab is chosen, because all of
    // them share one scroll offset. Without it, a short page could open at the position left by a
    // long one. While hidden, the offset is left alone.
    if (shown) scroll.current?.scrollTo({ y: 0, animated: false });
  }, [shown, recordTab]);

  // Measuring against the content view, not the window, gives an offset that does not depend on
  // how far the page is scrolled already. A section 300 below the top of the content scrolls to
  // 286.
  function scrollTo(section: View) {
    if (!content.current) return;
    section.measureLayout(content.current, (_left, top) =>
      scroll.current?.scrollTo({ y: top - SPACE_ABOVE }),
    );
  }

  return (
    <ScrollView keyboardShouldPersistTaps="handled" ref={scroll} style={styles.content}>
      <View ref={content} style={styles.contentInner}>
        {recordTab !== 'chronograph' && (
          <Text style={[styles.eyebrow, styles.eyebrowOnLight]}>PERSONAL DATA VAULT</Text>
        )}
        {RECORD_PAGES.map((page) => (
          <RecordPage
            controller={controller}
            key={page.value}
            page={page}
            scrollTo={scrollTo}
            shown={shown && page.value === recordTab}
          />
        ))}
        <SafetyNote />
      </View>
    </ScrollView>
  );
}

interface RecordPageProps extends PageProps {
  page: (typeof RECORD_PAGES)[number];
  scrollTo: (section: View) => void;
}

/**
 * Each page stays in the list whether or not it is chosen; `shown` is true for at most one of them
 * at a time.
 */
function RecordPage({ page: { Screen, proposals }, controller, shown, scrollTo }: RecordPageProps) {
  const { documents, dialogs, session } = useRoot();
  const document = useDocumentWhile(shown);
  const recordCreateRequest = useStore(controller, (state) => state.recordCreateRequest);
  // Drawing hundreds of records takes a while: each screen waits until somebody looks at it.
  const [opened, setOpened] = useState(shown);
  // `opened` goes from false to true and never back, so a page that was visited keeps its form
  // when another is chosen. The hooks stand above the early return because React needs them in the
  // same order on each render.
  if (shown && !opened) setOpened(true);
  if (!opened) return null;
  return (
    <>
      {shown && proposals && (
        <ContextualProposalQueue
          destination={proposals}
          onReview={controller.reviewProposal}
          proposals={document.proposals}
        />
      )}
      <PersistentRecordPane
        active={shown}
        renderContent={() => (
          <Screen
            catalogClient={controller.catalogClient}
            commitDurably={documents.commit}
            dialogs={dialogs}
            document={document}
            latestDocument={documents.latest}
            onRecordCreateHandled={controller.recordCreateHandled}
            recordCreateRequest={recordCreateRequest}
            scrollTo={scrollTo}
            showStatus={session.report}
            updateData={documents.update}
          />
        )}
      />
    </>
  );
}

/**
 * Sits beside the two panes, not inside one, and reads the live document instead of the one a
 * hidden screen holds on to. What it edits is decided by `editorTarget` alone.
 */
function ItemEditor({ controller }: Pick<PageProps, 'controller'>) {
  const { documents, dialogs } = useRoot();
  const data = useStore(documents, (state) => state.document);
  const target = useStore(controller, (state) => state.editorTarget);
  return (
    <PersonalItemEditor
      data={data}
      dialogs={dialogs}
      onDismiss={controller.closeEditor}
      onLifecycle={controller.cabinet.applyLifecycleChange}
      onPermanentDelete={controller.cabinet.confirmPermanentDeletion}
      onSave={controller.saveEdit}
      target={target}
    />
  );
}
