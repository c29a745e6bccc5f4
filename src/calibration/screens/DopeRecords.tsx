import { memo, useMemo, useRef } from 'react';
import { Text, View } from 'react-native';
import { useDocumentWhile } from '../../core/use-document-while';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { StoredRecord } from '../../document/local-data';
import { activeLoad, activeRifle } from '../../records/active-pair';
import { recordStyles } from '../../records/screens/styles';
import { TargetPhotoWorkflow } from '../../targets/photos/screens/TargetPhotoWorkflow';
import { Empty } from '../../ui/Empty';
import { useFormPage } from '../../ui/form/FormPage';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import type { CalibrationLedger } from '../ledger-types';
import { rangeDayInUse } from '../range-day/lifecycle';
import type { Pair } from '../range-day/start';
import { appendDopeObservation } from '../shots/observation';
import { dopeHistory, dopeRecordCard, resultCard } from '../shots/shot-texts';
import { CardList } from './CardList';
import { LinkedTarget } from './LinkedTarget';
import { PendingResults } from './PendingResults';
import { ProposalReview } from './ProposalReview';
import { RangeDaySection } from './RangeDaySection';
import { useResultForm } from './use-result-form';

/** From a printed target and a fired solution to a confirmed result, and on to a calibrated profile. */
export function DopeRecords({ shown }: { shown: boolean }) {
  const document = useDocumentWhile(shown);
  const { calibration } = document;
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  const pair = useMemo(() => rifle && load && { rifle, load }, [rifle, load]);
  const result = useResultForm(calibration);
  const page = useFormPage();
  const results = useRef<View>(null);
  const enterResult = useEvent((shotEventId: string) => {
    result.open(shotEventId);
    if (results.current) page?.scrollTo(results.current);
  });
  return (
    <View style={recordStyles.page}>
      <LinkedTarget isRangeDayRunning={rangeDayInUse(calibration) !== null} />
      <TargetPhotos
        appendDopeObservation={appendDopeObservation}
        document={document}
        selectedShot={result.correctedId ? undefined : result.shot}
      />
      {pair ? (
        <>
          <RangeDaySection document={document} onEnterResult={enterResult} pair={pair} />
          <PendingResults place={results} result={result} />
          <ProposalReview ledger={calibration} pair={pair} />
          <History ledger={calibration} pair={pair} records={document.dopeRecords} />
        </>
      ) : (
        <Text style={textStyles.cardBody}>
          The printable targets above remain available. Create or select a rifle and load profile before
          confirming field DOPE.
        </Text>
      )}
    </View>
  );
}

// Every key typed into a result draws the page again; the other sections needn't be.
const TargetPhotos = memo(TargetPhotoWorkflow);

interface HistoryProps {
  ledger: CalibrationLedger;
  records: readonly StoredRecord[];
  pair: Pair;
}

const History = memo(function History({ ledger, records, pair }: HistoryProps) {
  const [rifleId, loadId] = [pair.rifle.id, pair.load.id];
  const results = dopeHistory(ledger, rifleId, loadId);
  const confirmed = records.filter(
    (record) => record.rifleId === rifleId && record.loadId === loadId && isPersonalItemVisible(record),
  );
  return (
    <>
      <Section eyebrow="IMMUTABLE DOPE HISTORY" title="Observed evidence and exact used solution">
        {results.length === 0 && <Empty text="No immutable observed-result history yet." />}
        <CardList cardOf={resultCard} items={results} />
      </Section>
      {confirmed.length > 0 && (
        <Section eyebrow="COMPATIBILITY RECORDS" title="Confirmed measured-impact DOPE">
          <CardList cardOf={dopeRecordCard} items={confirmed} />
        </Section>
      )}
    </>
  );
});
