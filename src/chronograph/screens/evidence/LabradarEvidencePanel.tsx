/*
 * Draws the collapsible report: a title that is always there and, once opened, the summary, the
 * exports and the sections of PANEL_SECTIONS. Two pieces of state steer it, one for the whole
 * panel and one for the sections the user has toggled. All props except initiallyExpanded are
 * gathered in one object and passed unchanged to each section body, so a new panel prop reaches
 * the sections without a change here.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Pressable } from '../../../ui/Pressable';
import { capturedText } from '../../report/report-facts';
import { EvidenceSummary } from './EvidenceSummary';
import { ExportRow } from './ExportRow';
import type { PanelProps } from './panel-props';
import { PANEL_SECTIONS, type PanelSection } from './panel-sections';
import { evidenceStyles as styles } from './styles';

/** The whole report of a LabRadar session, on the phone. */
export function LabradarEvidencePanel({
  initiallyExpanded = false,
  ...panel
}: PanelProps & { initiallyExpanded?: boolean }) {
  // The prop counts only at the first mount; changing it later neither opens nor closes the panel.
  const [expanded, setExpanded] = useState(initiallyExpanded);
  // Holds the sections that differ from their own default, not the open ones, so it can begin
  // empty. It lives outside the collapsible part: closing and reopening the whole panel keeps
  // these choices, while state inside a section body is lost.
  const [flipped, setFlipped] = useState<readonly PanelSection[]>([]);
  const { model } = panel;
  const { importData, loadName, sourceFileName } = model;
  return (
    <View style={styles.panel}>
      <Pressable
        accessibilityRole="button"
        aria-expanded={expanded}
        onPress={() => setExpanded(!expanded)}
        style={({ pressed }) => [styles.title, pressed && styles.pressed]}
      >
        <View style={styles.titleCopy}>
          <Text style={styles.kicker}>IMMUTABLE LABRADAR REPORT</Text>
          <Text style={styles.titleText}>
            {capturedText(model)} · {importData.reportShotCount} physical round(s)
          </Text>
          <Text style={styles.muted}>
            {loadName ?? 'Load not supplied'} · {sourceFileName}
          </Text>
        </View>
        <Text style={styles.titleAction}>{expanded ? 'CLOSE' : 'OPEN FULL REPORT'}</Text>
      </Pressable>
      {expanded && (
        <View style={styles.content}>
          <EvidenceSummary model={model} />
          <ExportRow model={model} />
          <Text style={styles.muted}>
            PDF and XLSX contain every physical round, raw trace row, distance statistic, graph, fit residual,
            source checksum, Range Day evidence link and calibration audit event.
          </Text>
          {PANEL_SECTIONS.map((section) => {
            const { title, count, startsOpen = false, Body } = section;
            const isFlipped = flipped.includes(section);
            // Works as an exclusive or. A section with startsOpen true is open until it is flipped
            // (true !== false) and closed after (true !== true); one without it starts closed and
            // opens when flipped. Sections are compared by identity, which holds because
            // PANEL_SECTIONS is a module constant.
            const isOpen = startsOpen !== isFlipped;
            return (
              <View key={title} style={styles.section}>
                <DetailToggle
                  count={count?.(model)}
                  onPress={() =>
                    setFlipped(
                      isFlipped ? flipped.filter((other) => other !== section) : [...flipped, section],
                    )
                  }
                  open={isOpen}
                  title={title}
                />
                {isOpen && <Body {...panel} />}
              </View>
            );
          })}
        </View>
      )}
    </View>
  );
}

/**
 * An absent count leaves out the brackets altogether, while a count of zero is shown as "(0)".
 */
interface DetailToggleProps {
  title: string;
  count?: number;
  open: boolean;
  onPress: () => void;
}

function DetailToggle({ title, count, open, onPress }: DetailToggleProps) {
  return (
    <Pressable
      accessibilityRole="button"
      aria-expanded={open}
      onPress={onPress}
      style={({ pressed }) => [styles.toggle, pressed && styles.pressed]}
    >
      <Text style={styles.toggleText}>
        {open ? 'HIDE' : 'SHOW'} {title}
        {count === undefined ? '' : ` (${count})`}
      </Text>
      <Text aria-hidden style={styles.toggleSign}>
        {open ? '−' : '+'}
      </Text>
    </Pressable>
  );
}
