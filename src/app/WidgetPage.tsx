/*
 * Shows sample screens one at a time below a row of chips, without needing a core or an account.
 * The chosen name is the only state, and PAGES turns it into the component to draw. The toast and
 * dialog hosts are mounted here because the samples have no app frame around them.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AnalysisSamples } from '../load-development/screens/analysis/AnalysisSamples';
import { AuditSamples } from '../load-development/screens/audit/AuditSamples';
import { StageSamples } from '../load-development/screens/workflow/StageSamples';
import { DialogHost } from '../ui/DialogHost';
import { LdChip } from '../ui/strong/LdChip';
import { pageStyles } from '../ui/styles/page';
import { ToastHost } from '../ui/ToastHost';
import { WidgetSamples } from '../ui/WidgetSamples';

/** What can be looked at without an account and its records. A subject hands in the screens that take long to reach. */
const PAGES = {
  Widgets: WidgetSamples,
  Analysis: AnalysisSamples,
  Audit: AuditSamples,
  Stages: StageSamples,
};

/** The developers' page. */
export function WidgetPage() {
  const [shown, setShown] = useState<keyof typeof PAGES>('Widgets');
  // Another name gives another component type, so React unmounts the former page and whatever was
  // entered there is gone.
  const Page = PAGES[shown];
  return (
    <View style={pageStyles.app}>
      <View style={styles.pages}>
        {(Object.keys(PAGES) as (keyof typeof PAGES)[]).map((name) => (
          <LdChip key={name} label={name} onPress={() => setShown(name)} selected={name === shown} />
        ))}
      </View>
      <Page />
      <ToastHost />
      <DialogHost />
    </View>
  );
}

const styles = StyleSheet.create({
  pages: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, padding: 12 },
});
