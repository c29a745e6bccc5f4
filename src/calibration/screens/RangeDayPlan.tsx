import { memo, useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import { useDevelopedVelocity } from '../../records/screens/RetoldVelocity';
import { recordStyles } from '../../records/screens/styles';
import { cautionsAtHand, createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { withChosenUnits } from '../../shared/units-in-text';
import { DisclosureSection } from '../../ui/DisclosureSection';
import { QuietLine } from '../../ui/QuietLine';
import { textStyles } from '../../ui/styles/text';
import { useFold } from '../../ui/use-fold';
import { createCalibration } from '../calibration';
import { calibratedPair } from '../profiles/calibrated-values';
import { openBeforeFit } from '../proposals/before-fit';
import { createPlanOutlook } from '../proposals/plan-outlook';
import type { Outing } from '../range-day/start';
import { RangeDayPlannerView } from './RangeDayPlannerView';
import { useSoughtPart } from './use-sought-part';

export const rangeDayPolicy = ({ distanceUnit }: DocumentSettings) => [
  `Choose each distance, evidence role and target purpose before firing. The optional 300 / 400 / 500 ${distanceUnit} preset is only a shortcut; it is never forced. A calibration plan needs at least two FIT distances and one separate sealed BLIND HOLDOUT.`,
  'Fail-closed policy: this app never reuses an intact blind result as fitter training. A failed blind candidate must be rejected and validated with a new Range Day/blind set.',
];

const ROLES =
  'Mark two or more distances CALIBRATION FIT, and another one BLIND HOLDOUT. From the first ones the app learns how your bullet drops, and checks that at the last. RECORD ONLY just keeps what you dialled and where it hit: your DOPE.';

interface RangeDayPlanProps {
  document: LocalData;
  outing: Outing;
  /** Nothing else on the page waits for the shooter. */
  isDue: boolean;
  onStarted: () => void;
}

/** The next Range Day, until it starts. */
export const RangeDayPlan = memo(function RangeDayPlan({
  document,
  outing,
  isDue,
  onStarted,
}: RangeDayPlanProps) {
  const { startPlannedRangeDay } = useSubject(createCalibration);
  const { isSought, place } = useSoughtPart('range day');
  const [isOpen, toggle] = useFold(isDue || isSought);
  const { rifle, load } = outing;
  const { calibration, environment } = document;
  const outlookOf = useMemo(() => {
    const pair = calibratedPair(calibration, rifle, load);
    return createPlanOutlook(pair.rifle, pair.load, environment);
  }, [calibration, rifle, load, environment]);
  const developed = useDevelopedVelocity(load.id);
  const { cautionsFor: ofRuns } = useStore(useSubject(createRunBoxes));
  return (
    <View ref={place}>
      <DisclosureSection
        expanded={isOpen}
        eyebrow="CALIBRATION RANGE DAY"
        onToggle={toggle}
        summary="Plan the distances that you will shoot"
        title="Lock roles before firing"
      >
        <Text style={textStyles.cardBody}>{ROLES}</Text>
        <QuietLine texts={rangeDayPolicy(document.settings)} />
        {openBeforeFit(document, outing, developed).map((text) => (
          <Text key={text} style={recordStyles.warning}>
            {withChosenUnits(text, document.settings)}
          </Text>
        ))}
        <RangeDayPlannerView
          cautions={[...cautionsAtHand(load, document), ...ofRuns(load)].map(({ message }) => message)}
          defaultDistanceM={environment.targetDistanceM}
          outlookOf={outlookOf}
          onStart={(rows, then) =>
            startPlannedRangeDay(rows, outing, () => {
              then();
              onStarted();
            })
          }
          paperSize={outing.paperSize}
          settings={document.settings}
        />
      </DisclosureSection>
    </View>
  );
});
