/*
 * Draws the page on which fired shots get their results and results become proposals for the rifle
 * and load in use. DopeRecords takes the whole document, derives the pair, the proposal cards and
 * one result form from it, and hands these to the sections. The earlier shots, the running range
 * day and the history all lead to that one form through enterResult. Another page can ask for a
 * shot through the result requests, which are taken up once this page is shown. Without an active
 * rifle and load a shorter page is drawn, on which a waiting result can still be entered.
 */
import { memo, type Ref, useEffect, useMemo, useRef, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../document/local-data';
import { activeLoad, activeRifle } from '../../records/active-pair';
import { isPairInUse } from '../../records/names/pair-name';
import type { RifleProfile } from '../../records/record-types';
import { ChoosePair } from '../../records/screens/ChoosePair';
import { useDevelopedVelocity } from '../../records/screens/RetoldVelocity';
import { recordStyles } from '../../records/screens/styles';
import { firedAtText } from '../../records/shot-time';
import { numberOr } from '../../shared/stored-values';
import { distanceFirst } from '../../shared/units';
import { TargetPhotoWorkflow } from '../../targets/photos/screens/TargetPhotoWorkflow';
import { createTargets } from '../../targets/targets';
import { Button } from '../../ui/Button';
import { DisclosureSection } from '../../ui/DisclosureSection';
import { Empty } from '../../ui/Empty';
import { useFormPage } from '../../ui/form/FormPage';
import { onceDrawn } from '../../ui/once-drawn';
import { useEvent } from '../../ui/use-event';
import { useFold } from '../../ui/use-fold';
import { withRoundsAsKnown } from '../ledger/rounds-then';
import { proposalCards } from '../proposals/card';
import { rangeDayView } from '../range-day/controls';
import type { Outing } from '../range-day/start';
import { whyNotCounting } from '../shots/dope-exceptions';
import { dopeRecordCard } from '../shots/dope-record-texts';
import { createResultRequests } from '../shots/entry/result-requests';
import { shotOfRecord } from '../shots/entry/save-result';
import { asKnownNow } from '../shots/flight-ledger';
import { toldLedger } from '../shots/put-away';
import { dopeHistory, resultCard } from '../shots/result-cards';
import { turretTests } from '../shots/turret-tests';
import { knownZeroings } from '../shots/zero/shown-zeroings';
import { CardList } from './CardList';
import { DayElsewhere, DecisionsElsewhere } from './DecisionsElsewhere';
import { DisputedResults } from './DisputedResults';
import { EnteredTwice } from './EnteredTwice';
import { LinkedTarget } from './LinkedTarget';
import { BegunCorrection, EarlierShots, NoPendingResults, ResultEntry } from './PendingResults';
import { ProposalReview } from './ProposalReview';
import { RangeDayPlan } from './RangeDayPlan';
import { RunningRangeDay } from './RunningRangeDay';
import { usePhotoResults } from './use-photo-results';
import { useResultForm } from './use-result-form';

/** From a fired solution to a confirmed result, and on to a calibrated profile. What is due stands first. */
export function DopeRecords({ shown }: { shown: boolean }) {
  const document = useDocument((latest) => latest);
  const { calibration, chronographSessions, confirmedChanges } = document;
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  const { paperSize } = useStore(useSubject(createTargets).inUse);
  const { distanceUnit } = document.settings;
  // Keeps its identity while rifle, load, paper and unit stay the same. The cards below are worked
  // out again, and the memoised History drawn again, whenever this object is a new one. It is
  // falsy as soon as the rifle or the load is missing, and that alone decides which of the two
  // pages is drawn.
  const outing = useMemo(
    () => rifle && load && { rifle, load, paperSize, distanceUnit },
    [rifle, load, paperSize, distanceUnit],
  );
  // A hook can't be skipped, so it is called without a load too, with an empty id.
  const developed = useDevelopedVelocity(load?.id ?? '');
  const standing = toldLedger(document);
  // Worked out before the branch for a missing pair, because hooks must run in the same order at
  // every draw; without a pair the list is simply empty.
  const cards = useMemo(
    () =>
      outing
        ? proposalCards(calibration, outing, { chronographSessions, confirmedChanges, standing }, developed)
        : [],
    [calibration, standing, chronographSessions, confirmedChanges, outing, developed],
  );
  const result = useResultForm(withRoundsAsKnown(document, calibration), shown);
  const photoResults = usePhotoResults(result);
  const page = useFormPage();
  const top = useRef<View>(null);
  const results = useRef<View>(null);
  // The ref is read inside the callback, not when lead is called: the view may only be mounted by
  // the draw that onceDrawn waits for. Nothing scrolls if the view is still absent then or if
  // there is no form page around this one.
  const lead = useEvent((part: typeof top) => onceDrawn(() => part.current && page?.scrollTo(part.current)));
  const leadToTop = useEvent(() => lead(top));
  // The order matters. The view behind `results` belongs to ResultEntry, which is drawn only while
  // the form holds a shot or an orphan, so the shot is opened first and the scroll follows once
  // that is drawn.
  const enterResult = useEvent((shotEventId: string) => {
    result.open(shotEventId);
    lead(results);
  });

  const history = useRef<View>(null);
  // The id of the shot that another page wants to be read, or an empty string for none. History
  // opens its fold and looks for the card by it.
  const [soughtShotId, seek] = useState('');
  const requests = useSubject(createResultRequests);
  const { request } = useStore(requests);
  // While the page is hidden a request stays in its store, and the sought shot is forgotten, so
  // that a later request for the same shot is a change of state again. Once shown, the request is
  // marked as answered before it is acted on, lest a later run take it up twice. A request with
  // isToRead leads to the card in the history; any other one opens the form for that shot.
  useEffect(() => {
    if (!shown) seek('');
    else if (request) {
      requests.answered();
      if (request.isToRead) {
        seek(request.shotEventId);
        lead(history);
      } else enterResult(request.shotEventId);
    }
  }, [requests, request, shown, enterResult, lead]);

  // Built here because both pages below show it. While a result is being corrected no shot is
  // passed on as the selected one, even though the form holds one.
  const photos = (
    <TargetPhotos
      document={document}
      results={photoResults}
      selectedShot={result.correctedId ? undefined : result.shot}
    />
  );
  // Stands on both pages, since neither part is given the rifle or load in use.
  const disputed = (
    <>
      <DisputedResults calibration={calibration} settings={document.settings} />
      <EnteredTwice />
    </>
  );
  // Decides more than the form: while it is true, the list of earlier shots and the note that
  // nothing is pending stay away, and neither the target sheet nor the plan of a range day is
  // marked as due.
  const isResultDue = !!result.shot || !!result.orphan;
  // A shot that waits for its result belongs to the rifle that fired it, whichever is in use.
  const due = isResultDue && <ResultEntry onDone={leadToTop} place={results} result={result} />;
  // On the page with a pair exactly one of three is drawn: the form, this list or
  // NoPendingResults. With two shots waiting and none opened the list shows; choosing one puts the
  // form in its place.
  const earlier = !isResultDue && result.shots.length > 0 && (
    <EarlierShots onChoose={enterResult} result={result} />
  );
  // Must stay below all the hooks above: returning earlier would change their number between a
  // draw with a pair and one without.
  if (!outing) {
    return (
      <View ref={top} style={recordStyles.page}>
        {due}
        <DayElsewhere document={document} />
        <DecisionsElsewhere document={document} />
        {disputed}
        {photos}
        {earlier}
        <ChoosePair text="Range days and saved results are shown with the rifle and load that they belong to." />
        <LinkedTarget isDue={!isResultDue} />
      </View>
    );
  }

  // Without a running day this is falsy, and the plan for a new day and the decisions of other
  // pairs are drawn instead.
  const day = rangeDayView(calibration, document.rangeDayId);
  const isDecisionDue = cards.some(({ isDue }) => isDue);
  // One element with two possible places: high on the page when there are cards to decide on, and
  // below the plan when there are none.
  const proposals = <ProposalReview cards={cards} />;
  const running = day && (
    <RunningRangeDay
      begunCorrections={result.begunCorrections}
      document={document}
      onEnterResult={enterResult}
      outing={outing}
      view={day}
    />
  );
  // A day of the pair in use stands above a waiting result, the day of another pair below it.
  // Without a day both places draw nothing.
  const isDayOfPair = day && isPairInUse(document, day.day);
  return (
    <View ref={top} style={recordStyles.page}>
      {isDayOfPair && running}
      {due}
      {!isDayOfPair && running}
      {cards.length > 0 && proposals}
      {!day && <DecisionsElsewhere document={document} />}
      {disputed}
      {photos}
      {earlier}
      {!isResultDue && result.shots.length === 0 && <NoPendingResults />}
      {!day && (
        <RangeDayPlan
          document={document}
          isDue={!isResultDue && !isDecisionDue}
          onStarted={leadToTop}
          outing={outing}
        />
      )}
      {cards.length === 0 && proposals}
      <LinkedTarget isDue={false} />
      <History
        begunCorrections={result.begunCorrections}
        document={document}
        onCorrect={enterResult}
        outing={outing}
        place={history}
        soughtShotId={soughtShotId}
      />
    </View>
  );
}

// Every key typed into a result draws the page again; the other sections needn't be.
const TargetPhotos = memo(TargetPhotoWorkflow);

interface HistoryProps {
  document: LocalData;
  outing: Outing;
  /** The shot whose result another page speaks of, and where its card stands. */
  soughtShotId: string;
  place: Ref<View>;
  /** The ids of the shots whose correction was begun. */
  begunCorrections: string;
  /** Leads to the form for the result of a shot. */
  onCorrect: (shotEventId: string) => void;
}

/**
 * The memo compares the props shallowly, so typing into a result leaves this section alone. That
 * works because outing is memoised by the caller and begunCorrections is a string, which compares
 * by its content; a fresh array or an inline callback would undo it.
 */
const History = memo(function History({
  document,
  outing,
  soughtShotId,
  place,
  begunCorrections,
  onCorrect,
}: HistoryProps) {
  const [rifleId, loadId] = [outing.rifle.id, outing.load.id];
  // The summary calls the first entry the latest, so it relies on the order in which dopeHistory
  // returns them.
  const results = dopeHistory(asKnownNow(document, document.calibration), rifleId, loadId, {
    told: toldLedger(document),
    turretTests: turretTests(document),
  });
  // Entries marked isCorrected are passed over, so that the card found is the one that still
  // stands for the shot.
  const isSought = ({ shot, isCorrected }: (typeof results)[number]) =>
    shot.id === soughtShotId && !isCorrected;
  // The ids come in one string, so this is a search for a substring and relies on no id being
  // contained in another.
  const isBegun = ({ shot, isCorrected }: (typeof results)[number]) =>
    !isCorrected && begunCorrections.includes(shot.id);
  // Shown even while the section is folded. With three results, one correction begun and one
  // dispute, the summary reads "3 · unsaved correction · two phones differ · latest …".
  const unsaved = results.some(isBegun) ? 'unsaved correction · ' : '';
  const disputed = results.some(({ other }) => other) ? 'two phones differ · ' : '';
  // Whoever reads it looks for a distance.
  const confirmed = document.dopeRecords
    .filter(
      (record) => record.rifleId === rifleId && record.loadId === loadId && isPersonalItemVisible(record),
    )
    .sort((one, other) => numberOr(one.distanceM, 0) - numberOr(other.distanceM, 0));
  // What came with a rifle in a file has no shot here.
  const soughtRecord = confirmed.find(({ id }) => id === soughtShotId);
  // A sought shot opens just one of the two sections: if its id is that of a confirmed record,
  // ConfirmedRecords opens and this one isn't asked to.
  const [isOpen, toggle] = useFold(soughtShotId !== '' && !soughtRecord);
  return (
    <>
      <DisclosureSection
        expanded={isOpen}
        eyebrow="IMMUTABLE DOPE HISTORY"
        onToggle={toggle}
        summary={`Where your shots hit · ${
          results[0]
            ? `${results.length} · ${unsaved}${disputed}latest ${resultCard(results[0], document.settings, outing.rifle).title}`
            : 'none for this load yet'
        }`}
        title="Observed evidence and exact used solution"
      >
        {results.length === 0 && <Empty text="No immutable observed-result history yet." />}
        <CardList
          cardOf={(entry, settings, rifle) =>
            resultCard(entry, settings, rifle, {
              load: outing.load,
              components: document.components,
              zeroings: knownZeroings(document),
              maxima: document,
            })
          }
          items={results}
          rifle={outing.rifle}
          sought={{ item: results.find(isSought), place }}
        >
          {(entry) => {
            const { shot, isCorrected } = entry;
            // A correction starts from the result that stands, so an entry that was already
            // corrected gets no button.
            if (isCorrected) return null;
            return (
              <>
                {isBegun(entry) && <BegunCorrection />}
                <Button
                  accessibilityLabel={`CORRECT RESULT, ${distanceFirst(`${shot.target.distanceM} m`, shot.target.distanceM, document.settings)}, ${firedAtText(shot)}`}
                  label="CORRECT RESULT"
                  onPress={() => onCorrect(shot.id)}
                  variant="ghost"
                />
              </>
            );
          }}
        </CardList>
      </DisclosureSection>
      {confirmed.length > 0 && (
        <ConfirmedRecords
          document={document}
          onCorrect={onCorrect}
          records={confirmed}
          rifle={outing.rifle}
          sought={{ item: soughtRecord, place }}
        />
      )}
    </>
  );
});

interface ConfirmedRecordsProps extends Pick<HistoryProps, 'onCorrect'> {
  document: LocalData;
  /**
   * History has already narrowed these to the pair and sorted them by distance. A record without a
   * usable distance counts as 0 m: 300, none and 100 come out as none, 100, 300.
   */
  records: readonly StoredRecord[];
  rifle: RifleProfile;
  sought: { item: StoredRecord | undefined; place: Ref<View> };
}

function ConfirmedRecords({ document, onCorrect, records, rifle, sought }: ConfirmedRecordsProps) {
  const [isOpen, toggle] = useFold(!!sought.item);
  return (
    <DisclosureSection
      expanded={isOpen}
      eyebrow="COMPATIBILITY RECORDS"
      onToggle={toggle}
      summary={`What your results say of the clicks · ${records.length}`}
      title="Confirmed measured-impact DOPE"
    >
      <CardList
        cardOf={(record, settings) => dopeRecordCard(record, { ...document, settings }, rifle)}
        items={records}
        rifle={rifle}
        sought={sought}
      >
        {({ id }) => {
          // The form is opened by the id of a shot, not of a record, hence the second lookup. The
          // button needs both a reason why the record doesn't count and a shot found for it; a
          // record that came with a rifle file may have no shot here.
          const shotEventId = whyNotCounting(document, id) && shotOfRecord(document, id);
          return (
            shotEventId && (
              <Button label="CORRECT RESULT" onPress={() => onCorrect(shotEventId)} variant="ghost" />
            )
          );
        }}
      </CardList>
    </DisclosureSection>
  );
}
