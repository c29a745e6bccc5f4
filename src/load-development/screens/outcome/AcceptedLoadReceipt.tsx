import { Text } from 'react-native';
import { useCore, useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { linesLackedBy, meetTexts } from '../../../document/items/lines';
import { activeLoad, withPair } from '../../../records/active-pair';
import { LOAD_FACTS } from '../../../records/forms/needed-facts';
import { toldGrains } from '../../../records/names/load-words';
import type { LoadProfile } from '../../../records/record-types';
import { changedSinceAccepted } from '../../../records/rounds/changed-since-accepted';
import type { DevelopedVelocity } from '../../../records/velocity/retold-velocities';
import { roundTo } from '../../../shared/numbers';
import { listOf } from '../../../shared/stored-values';
import { localTimeText } from '../../../shared/times';
import { withChosenUnits } from '../../../shared/units-in-text';
import { counted } from '../../../shared/words';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { cabinetLoadOf, wordsOfOwner } from '../../model/accepted-load/cabinet-load';
import { proposedInstead } from '../../model/accepted-load/proposed-instead';
import { candidateCharge } from '../../model/analysis/candidate-charge';
import { type MeasuredVelocity, velocityAt } from '../../model/analysis/told-velocities';
import { type Remark, remarkText } from '../../model/evidence/remarks';
import { roundCharges } from '../../model/plans/round-charge';
import type { AcceptedLoad, DevelopmentAnalysis } from '../../model/records/outcome-types';
import { chargeText } from '../../model/values/quantity';
import type { Places } from '../../workbench/place';
import { saidOfCharges } from '../../workflow/loaded-boxes';
import { assertLoadStillPublished, limitsNotice } from '../../workflow/still-published';
import { useBench } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { RemarkNotices } from '../Remarks';
import { RetoldGroupNotice } from './RetoldLoads';

const speakFor = (rounds: string) =>
  `The results have changed since you chose this load. Now they speak for ${rounds}: decide once more.`;

interface AcceptedLoadReceiptProps {
  load: AcceptedLoad;
  place: Places['step'];
  analysis: DevelopmentAnalysis;
  /** What was written of its charge, also since it was accepted. */
  remarks: readonly Remark[];
}

/** What was saved, and the way on to a firing solution. */
export function AcceptedLoadReceipt({ load, place, analysis, remarks }: AcceptedLoadReceiptProps) {
  const { acceptedLoads } = useBench();
  const inCabinet = useDocument(({ loads }) => cabinetLoadOf(load, loads));
  const { recipe, provenance, loadId, loadVersionId, createdAt } = load;
  const answered = listOf(inCabinet?.acceptedLoadProvenance?.answeredRemarks);
  const overruled = limitsNotice(() => assertLoadStillPublished(place, load));
  const instead = proposedInstead(load, place.snapshot);
  // What another phone said of the same choice stands only there.
  const noted = linesLackedBy(answered.join('\n'), inCabinet?.notes).join('\n');
  const words = meetTexts('', wordsOfOwner(load).join('\n'), noted);
  const recipeLine = `${chargeText(recipe.powderCharge)} · ${recipe.powder.label}`;
  return (
    <LdSection eyebrow="ACCEPTED LOAD RECEIPT" title={load.name}>
      <LdNotice>{recipeLine}</LdNotice>
      <RemarkNotices remarks={remarks.filter((remark) => !answered.includes(remarkText(remark)))} />
      {overruled !== '' && <LdNotice warning>{overruled}</LdNotice>}
      {instead && (
        <LdNotice warning>
          {speakFor(candidateCharge(instead, roundCharges(place.revision, place.step, saidOfCharges(place))))}
        </LdNotice>
      )}
      <Text style={common.muted}>{`Selected ${localTimeText(createdAt)}`}</Text>
      <QuietLine onStrong texts={[`Saved once as load ${loadId} · version ${loadVersionId}.`]} />
      {words !== '' && <Text style={common.text}>{words}</Text>}
      {inCabinet ? (
        <InCabinet
          acceptedAs={load.name}
          atPoint={velocityAt(provenance.testPointId, analysis, place.snapshot)}
          load={inCabinet}
        />
      ) : (
        // Another phone, or a full one, may have kept it from the cabinet.
        <LdButton
          label="PUT THIS LOAD INTO MY CABINET"
          onPress={() => acceptedLoads.putInCabinet(load, place.profile)}
          primary
        />
      )}
    </LdSection>
  );
}

const otherBarrelText = ({ fps, isOfThisBarrel }: DevelopedVelocity): string =>
  isOfThisBarrel === null
    ? `Measured at this point, perhaps with a former barrel: ${fps} fps. Enter “Date shot” in its run.`
    : `Measured at this point with a former barrel: ${fps} fps. Measure again with the one that the rifle has now.`;

interface InCabinetProps {
  load: LoadProfile;
  acceptedAs: string;
  atPoint: MeasuredVelocity;
}

function InCabinet({ load, acceptedAs, atPoint }: InCabinetProps) {
  const { acceptedLoads } = useBench();
  const units = useChosenUnits();
  const { documents } = useCore();
  const isActive = useDocument((document) => activeLoad(document)?.id === load.id);
  const before = useDocument((document) => acceptedLoads.usedBefore(load, document));
  const nameBefore = [before?.rifleId !== load.rifleId && before?.rifleName, before?.loadName]
    .filter(Boolean)
    .join(' · ');
  if (!isPersonalItemVisible(load)) {
    return <Text style={common.muted}>It is archived or in the trash. Your cabinet can bring it back.</Text>;
  }
  const missing = LOAD_FACTS.filter(({ isRecorded }) => !isRecorded(load)).map(({ fact }) => fact);
  const name = load.name === acceptedAs ? '' : ` as “${load.name}”`;
  const where = `It stands in your cabinet${name}${isActive ? ' and is the active load there' : ''}${nameBefore && `, in place of ${nameBefore}`}`;
  const changed = changedSinceAccepted(load);
  // Another recipe has another velocity.
  const { measured, shots, otherBarrel }: MeasuredVelocity = changed ? { shots: null } : atPoint;
  const known = roundTo(load.muzzleVelocityFps, 1);
  const ofOther = !known || known === otherBarrel?.fps ? otherBarrel : undefined;
  const now = `In your cabinet it has ${`${toldGrains(load.powderChargeGrains)} ${load.powder}`.trim()} by now. ${changed}`;
  const [firstMissing] = missing;
  return (
    <>
      {changed !== '' && <LdNotice warning>{now}</LdNotice>}
      <RetoldGroupNotice load={load} />
      {ofOther && <LdNotice warning>{withChosenUnits(otherBarrelText(ofOther), units)}</LdNotice>}
      {firstMissing === undefined ? (
        <Text style={common.muted}>{`${where}, ready for a firing solution.`}</Text>
      ) : (
        <>
          <Text
            style={common.text}
          >{`${where}. A firing solution still needs: ${missing.join(' · ')}.`}</Text>
          {measured && (
            <Text style={common.text}>
              {withChosenUnits(
                `Measured at this point: ${measured.fps} fps${shots === null ? '' : ` over ${counted(shots, 'shot')}`}.`,
                units,
              )}
            </Text>
          )}
          <LdButton
            label="COMPLETE THIS LOAD"
            onPress={() => acceptedLoads.complete(load, firstMissing, measured)}
            primary
          />
        </>
      )}
      {before && nameBefore && (
        <LdButton
          label={`GO BACK TO ${nameBefore.toUpperCase()}`}
          onPress={() => documents.update((current) => withPair(current, before))}
        />
      )}
    </>
  );
}
