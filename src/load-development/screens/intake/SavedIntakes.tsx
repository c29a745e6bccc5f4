import { Text, View } from 'react-native';
import { compareText } from '../../../shared/text-order';
import { localTimeText } from '../../../shared/times';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isInRun } from '../../intake/review';
import { intakeIn } from '../../model/evidence/intake-in';
import { sourceOf } from '../../model/evidence/taken-back';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import { useBench, useWorkbench } from '../bench-context';

interface SavedIntakesProps {
  /** As it was really shot. */
  run: DevelopmentRun;
  snapshot: LoadDevelopmentSnapshot;
  /** The one that is being reviewed. */
  openId: string | undefined;
  isOff: boolean;
}

/** The range records that the run was told by. What is left in one can still be reviewed. */
export function SavedIntakes({ run, snapshot, openId, isOff }: SavedIntakesProps) {
  const { intakeDesk } = useBench();
  const { do: bench } = useWorkbench();
  const standing = run.results.flatMap(({ shots }) => shots);
  // Each application keeps the whole record; the last one says all.
  const saved = new Map(
    snapshot.evidence
      .filter(({ runId }) => runId === run.id)
      .sort((a, b) => compareText(a.createdAt, b.createdAt))
      .flatMap((evidence) => {
        const intake = intakeIn(evidence);
        return intake ? [[intake.id, { intake, at: evidence.createdAt }] as const] : [];
      }),
  );
  return (
    <FewAtFirst few={3} items={[...saved.values()].reverse()}>
      {({ intake, at }) => {
        const count = intake.rows.filter((row) => isInRun(run, intake, row)).length;
        const hasShots = standing.some((shot) => sourceOf(shot.velocitySourceReference) === intake.id);
        return (
          <View key={intake.id} style={[common.row, { alignItems: 'center' }]}>
            <View style={{ flex: 1 }}>
              <Text style={common.subheading}>{intake.sourceFileName}</Text>
              <Text
                style={common.muted}
              >{`${count} of ${intake.rows.length} rows in this run · ${localTimeText(at)}`}</Text>
            </View>
            {(hasShots || count > 0) && (
              <LdButton
                compact
                disabled={isOff}
                label={hasShots ? 'TAKE ITS SHOTS BACK' : 'TAKE ITS VALUES BACK'}
                onPress={() => void bench.takeBackImport(intake.id)}
              />
            )}
            {intake.id !== openId && (
              <LdButton
                compact
                disabled={isOff}
                label="REVIEW"
                onPress={() => void intakeDesk.open(intake)}
              />
            )}
          </View>
        );
      }}
    </FewAtFirst>
  );
}
