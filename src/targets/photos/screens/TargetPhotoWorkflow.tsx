/*
 * Draws the whole way of a target photo in one collapsible section: taking the photo, resolving
 * its target, marking and measuring, and finishing with a result. The photos store only names the
 * open review, through `reviewId`; the drafts and evidence come from the document, so the two are
 * joined anew at each drawing. Capture, OpenReviews and Review reach the store themselves and get
 * only the data or refs they share with the section. After a step is done, its callback scrolls
 * the page to the status text or to the result step.
 */
import { type Ref, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { OtherPair } from '../../../records/screens/OtherPair';
import { recordStyles } from '../../../records/screens/styles';
import { distanceFirst } from '../../../shared/units';
import { withChosenUnits } from '../../../shared/units-in-text';
import { inWords } from '../../../shared/words';
import { Button, buttonStyles } from '../../../ui/Button';
import { ChoiceRow } from '../../../ui/ChoiceRow';
import { DisclosureSection } from '../../../ui/DisclosureSection';
import { useFormPage } from '../../../ui/form/FormPage';
import { onceDrawn } from '../../../ui/once-drawn';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { createTargets } from '../../targets';
import { signDoubt } from '../corner-signs';
import { type PhotoResults, WAY_TO_CORRECT } from '../finish-review';
import { type GroupEntries, isMeasured } from '../group-entries';
import { earlierMarks, hasResult, openDraft, openReview } from '../open-review';
import { NO_SHEET, otherHolesText, UNNAMED_SHEET } from '../photo-tie';
import type { PhotographedShot } from '../photographed-shot';
import { shotLine } from '../review-texts';
import { otherPaperText } from '../swapped-sheet';
import { createTargetPhotos } from '../target-photos';
import type { TargetPhotoWorkspace } from '../workspace/workspace';
import { OrientationStep, PrintScaleStep } from './ConfirmSteps';
import { evidenceTitle } from './EvidenceCard';
import { EvidenceHistory } from './EvidenceHistory';
import { ManualGroupStep } from './ManualGroupStep';
import { MarksStep } from './MarksStep';
import { ResolveTarget } from './ResolveTarget';
import { ResultStep, type ResultStepProps } from './ResultStep';
import { useSheetCodes } from './use-sheet-codes';

export interface TargetPhotoWorkflowProps {
  /** As the page shows it. */
  document: LocalData;
  /** The shot whose result comes next: a new photo is tied to it. None while no shot waits for its result. */
  selectedShot: PhotographedShot | undefined;
  /**
   * Handed on unread to the resolving step, the review and the history.
   */
  results: PhotoResults;
}

/** From the photo of a shot target to a measured group that counts as evidence. */
export function TargetPhotoWorkflow({ document, selectedShot, results }: TargetPhotoWorkflowProps) {
  const photos = useSubject(createTargetPhotos);
  const { pending, reviewId, status: news } = useStore(photos);
  // OpenReviews below reads `draft!.id` as soon as there are two drafts, so `openDraft` has to
  // find one whenever several exist, even where `reviewId` names none of them.
  const draft = openDraft(document, reviewId);
  const { targetPhotoWorkspace: workspace } = document;
  // Checked apart from `draft`: the review needs this one, while the delete button asks for the
  // draft alone and so stays within reach where no review can be drawn.
  const open = openReview(document, reviewId);
  const hasNews = news !== photos.getInitialState().status;
  // `null` until somebody presses the header. From then on the choice holds for as long as the
  // section is mounted.
  const [opened, setOpened] = useState<boolean | null>(null);
  // `??` and not `||`, so that a section closed by hand stays closed. Untouched, it opens by
  // itself as soon as a shot is selected; once `opened` is `false`, selecting another shot leaves
  // it shut.
  const isOpen = opened ?? (!!selectedShot || !!open || !!pending || hasNews);
  // Undefined while there are no records, and then the closed section shows its general summary.
  const latest = workspace.evidenceRecords.at(-1);
  const page = useFormPage();
  const status = useRef<View>(null);
  // What was pressed is gone then. What came of it stands here, with the next step beneath.
  const showOutcome = () => status.current && page?.scrollTo(status.current);
  // Goes down through Review to the result step as `place`, so it can only be filled while a
  // review is open.
  const resultStep = useRef<View>(null);
  // The ref is read inside the callback and not at the call, because the result step may only be
  // mounted by the change that the press has just made. If it is still null then, nothing scrolls.
  const showResult = () =>
    onceDrawn(() => resultStep.current && page?.showWhole(resultStep.current, resultStep.current));
  // ResolveTarget and Review are keyed by the id of what they show, so another photo or draft
  // mounts them afresh. Without the key, a group half typed for one review would stand in the
  // next.
  return (
    <DisclosureSection
      expanded={isOpen}
      eyebrow="CALIBRATION TARGET PHOTO"
      onToggle={() => setOpened(!isOpen)}
      summary={latest && !isOpen ? evidenceTitle(latest) : 'From the photo of a shot sheet to its result'}
      title="Photograph, measure and confirm the group"
    >
      <Text style={textStyles.cardBody}>
        The original stays private and immutable. TallowVane never treats AI suggestions as shot holes until
        you confirm them.
      </Text>
      <Text style={textStyles.smallMuted}>
        The photo stays on this phone, and is lost with it. What you measure on it goes to your other phones.
      </Text>
      <Capture selectedShot={selectedShot} statusRef={status} />
      {pending && (
        <ResolveTarget key={pending.id} onResolved={showOutcome} pending={pending} results={results} />
      )}
      {workspace.drafts.length > 1 && <OpenReviews openId={draft!.id} workspace={workspace} />}
      {open && (
        <Review
          key={open.draft.id}
          onFinished={showOutcome}
          open={open}
          place={resultStep}
          results={results}
        />
      )}
      {draft && (
        <Button label="DELETE THIS REVIEW" onPress={() => photos.deleteReview(showOutcome)} variant="ghost" />
      )}
      <EvidenceHistory
        onReopened={showOutcome}
        onResultDue={showResult}
        results={results}
        workspace={workspace}
      />
    </DisclosureSection>
  );
}

const WHICH_SHOT =
  'A photo gives a shot its result: choose that shot under Pending results. If none waits there, press I USED / SHOT THIS SOLUTION on the Solution tab once you have fired.';
const FOR_WHICH_SHEETS =
  'Only calibration sheets are measured from their photo. The groups on targets of load development are measured on the paper, and entered in LOAD DEVELOPMENT under RESULTS.';

interface CaptureProps extends Pick<TargetPhotoWorkflowProps, 'selectedShot'> {
  /**
   * Owned by the parent, which scrolls here after steps that take place outside Capture.
   */
  statusRef: Ref<View>;
}

function Capture({ selectedShot: shot, statusRef }: CaptureProps) {
  const { navigation } = useCore();
  const photos = useSubject(createTargetPhotos);
  const settings = useDocument((document) => document.settings);
  const { isBusy, status } = useStore(photos);
  // The sheet in use may be one that the record doesn't know yet.
  useStore(useSubject(createTargets).inUse);
  // No shot counts as having a sheet, so that only the request to select one appears and no
  // complaint about a missing sheet beside it.
  const hasSheet = !shot || photos.sheetOf(shot) !== undefined;
  // Decides whether the photo buttons are drawn at all. A shot without a known sheet that may
  // still show one gets the `UNNAMED_SHEET` text and the buttons; one that may not gets the
  // `NO_SHEET` message and no buttons. Without a shot they are drawn but disabled.
  const mayShowSheet = !shot || photos.mayShowSheet(shot);
  const isDisabled = isBusy || !shot;
  // The View around the status is there even without its text, so that the parent's ref has a
  // place to scroll to. The text is left out only where no photo can be taken and the status is
  // still the initial one.
  return (
    <>
      <Text style={shot && hasSheet ? cardStyles.accepted : recordStyles.warning}>
        {shot
          ? `${hasSheet ? 'LINK TO' : 'FIRED WITHOUT A SHEET'}: ${shotLine(shot, settings)}`
          : 'FIRST SELECT A PENDING HISTORICAL SOLUTION BELOW.'}
      </Text>
      {!shot && (
        <>
          <Text style={textStyles.cardBody}>{WHICH_SHOT}</Text>
          <Text style={textStyles.smallMuted}>{FOR_WHICH_SHEETS}</Text>
          <Button
            label="OPEN LOAD DEVELOPMENT"
            onPress={() => navigation.goTo({ tab: 'development' })}
            variant="ghost"
          />
        </>
      )}
      {!hasSheet && (
        <Text style={textStyles.cardBody}>{mayShowSheet ? UNNAMED_SHEET : NO_SHEET.message}</Text>
      )}
      {mayShowSheet && (
        <View style={buttonStyles.buttonRow}>
          <Button
            disabled={isDisabled}
            label={isBusy ? 'WORKING…' : 'TAKE PHOTO'}
            onPress={() => void photos.capture('camera', shot)}
            style={buttonStyles.buttonGrow}
          />
          <Button
            disabled={isDisabled}
            label="CHOOSE PHOTO"
            onPress={() => void photos.capture('library', shot)}
            style={buttonStyles.buttonGrow}
            variant="secondary"
          />
        </View>
      )}
      <View ref={statusRef}>
        {(mayShowSheet || status !== photos.getInitialState().status) && (
          <Text aria-live="polite" style={textStyles.cardMeta}>
            {status}
          </Text>
        )}
      </View>
    </>
  );
}

function OpenReviews({ workspace, openId }: { workspace: TargetPhotoWorkspace; openId: string }) {
  const photos = useSubject(createTargetPhotos);
  // Undefined where no original has this id; the choice is then labelled with the draft's own id.
  // Two photos of the same target share a label but remain separate choices, since the value is
  // the draft's id.
  const targetOf = (photoId: string) => workspace.originals.find(({ id }) => id === photoId)?.target.targetId;
  return (
    <ChoiceRow
      choices={workspace.drafts.map(({ id, photoId }) => ({ value: id, label: targetOf(photoId) ?? id }))}
      label="Open photo reviews"
      onChange={photos.openReview}
      value={openId}
    />
  );
}

function Review(props: ResultStepProps) {
  const { draft, original, shot } = props.open;
  const photos = useSubject(createTargetPhotos);
  const hasEarlierMarks = useDocument(
    ({ targetPhotoWorkspace }) => earlierMarks(targetPhotoWorkspace, draft) !== null,
  );
  const settings = useDocument((document) => document.settings);
  // Read from the document and not kept from the start of the review, so the warning also appears
  // if the shot gets its result while the review is open.
  const isResultIn = useDocument(({ calibration }) => hasResult(calibration, shot));
  const otherHoles = useDocument((document) =>
    withChosenUnits(otherHolesText(document, shot, original), settings),
  );
  const otherPaper = otherPaperText(original);
  // Kept here because two steps need it: ManualGroupStep fills it, and ResultStep learns from it
  // that a group is typed but not confirmed. That holds only while the draft has no
  // `manualGroupMeasurement`; once it has one, `hasUnconfirmed` is false whatever is typed.
  const [typedGroup, setTypedGroup] = useState<Partial<GroupEntries>>({});
  // Worked out once for both the marks step and the result step, so that they can't disagree about
  // the same doubt.
  const signs = signDoubt(original.target, draft, useSheetCodes(original));
  // Taken from the snapshot kept with the shot, not from what is selected now.
  const { rifle, load } = shot.snapshot;
  // `props` is spread into ResultStep before the values worked out here, so these win over any of
  // the same name.
  return (
    <>
      <OtherPair loadId={load.id} rifleId={rifle.id} what="This photo" />
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        {original.target.targetId} ·{' '}
        {distanceFirst(`${shot.target.distanceM} m`, shot.target.distanceM, settings)} review
      </Text>
      <Text style={textStyles.cardMeta}>
        QR/TARGET {inWords(original.targetResolution.status)} · AI PROPOSALS {draft.aiProposals.length} ·
        CONFIRMED SHOTS {draft.confirmedShotMarkers.length}
      </Text>
      {otherPaper && <Text style={textStyles.smallMuted}>{otherPaper}</Text>}
      {hasEarlierMarks && (
        <Button label="TAKE OVER THE EARLIER MARKS" onPress={photos.takeOverMarks} variant="secondary" />
      )}
      {isResultIn && (
        <Text style={recordStyles.warning}>
          This shot has its result already, so this review can only be saved as RECORD ONLY. {WAY_TO_CORRECT}
        </Text>
      )}
      <OrientationStep draft={draft} />
      <MarksStep draft={draft} original={original} otherHoles={otherHoles} signs={signs} />
      <PrintScaleStep draft={draft} original={original} />
      <ManualGroupStep onType={setTypedGroup} open={props.open} typed={typedGroup} />
      <ResultStep
        {...props}
        hasResult={isResultIn}
        hasUnconfirmed={!draft.manualGroupMeasurement && isMeasured(typedGroup)}
        signs={signs}
      />
    </>
  );
}
