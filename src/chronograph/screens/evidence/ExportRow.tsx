import { useRef, useState } from 'react';
import { View } from 'react-native';
import { useSubject } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import { createChronograph, type ReportExport } from '../../chronograph';
import type { LabradarReportModel } from '../../report/report-model';
import { evidenceStyles as styles } from './styles';

const EXPORTS: { kind: ReportExport; label: string; busy: string }[] = [
  { kind: 'print', label: 'PRINT A4 PDF', busy: 'OPENING…' },
  { kind: 'pdf', label: 'SHARE PDF', busy: 'CREATING…' },
  { kind: 'xlsx', label: 'SHARE REAL XLSX', busy: 'CREATING…' },
];

/** The ways out of the app, one at a time. */
export function ExportRow({ model }: { model: LabradarReportModel }) {
  const { exportReport } = useSubject(createChronograph);
  const [running, setRunning] = useState<ReportExport | null>(null);
  const isRunning = useRef(false);

  async function run(kind: ReportExport): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(kind);
    await exportReport(kind, model);
    isRunning.current = false;
    setRunning(null);
  }

  return (
    <View style={styles.exports}>
      {EXPORTS.map(({ kind, label, busy }) => (
        <Button
          disabled={running !== null}
          key={kind}
          label={kind === running ? busy : label}
          onPress={() => run(kind)}
          style={styles.export}
        />
      ))}
    </View>
  );
}
