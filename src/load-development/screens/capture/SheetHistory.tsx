/*
 * Shows the saved versions of a run's result sheet in a fold whose title tells how many there are.
 * The list is rendered in the order in which it is handed over, so whoever passes it must sort it.
 */
import { Text } from 'react-native';
import { localTimeText } from '../../../shared/times';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { ManualResultRow, SavedManualRecord } from '../../capture/manual-record';
import { Fold } from '../Fold';

/**
 * The unit appears only beside a value: "5" without a unit stays "5", "1.2" with "in" gives "1.2
 * in", and an empty text with "fps" gives "Not recorded" rather than a lone unit.
 */
const recorded = (text: string, unit = ''): string => (text ? `${text} ${unit}`.trim() : 'Not recorded');

/**
 * Shots, group and velocities are told even when missing; an empty assessment or empty notes drop
 * out, so they leave no blank line.
 */
const rowText = (row: ManualResultRow): string =>
  [
    `${row.label} · Shots: ${recorded(row.shotCount)} · Group: ${recorded(row.groupSize, row.measurementUnit)}`,
    `Velocities: ${recorded(row.velocities, row.velocityUnit)}`,
    row.assessment,
    row.notes,
  ]
    .filter(Boolean)
    .join('\n');

/** Every version of the sheet that was saved, the newest first. */
export function SheetHistory({ history }: { history: readonly SavedManualRecord[] }) {
  if (history.length === 0) return null;
  return (
    <Fold title={`SAVED HISTORY · ${history.length}`}>
      <FewAtFirst few={3} items={history}>
        {({ evidence, record }) => (
          <LdCard key={evidence.id}>
            <Text selectable style={common.subheading}>
              {`${record.title} · recorded ${localTimeText(evidence.createdAt)}`}
            </Text>
            <Text selectable style={common.text}>
              {[`Shooting date: ${recorded(record.shootingDate)}`, record.notes].filter(Boolean).join('\n')}
            </Text>
            {record.rows.map((row) => (
              <Text key={row.testPointId} selectable style={common.text}>
                {rowText(row)}
              </Text>
            ))}
          </LdCard>
        )}
      </FewAtFirst>
    </Fold>
  );
}
