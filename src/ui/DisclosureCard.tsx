import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useOpeningPress } from './form/use-opening-press';
import { Pressable } from './Pressable';
import { sectionStyles } from './Section';
import { body, strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface DisclosureCardProps {
  /** What screen readers call the content: "Show" or "Hide" comes before it. */
  label: string;
  /** What stays in sight while it is closed. */
  head: ReactNode;
  /** What the header says while a press would open it. */
  openAction?: string;
  expanded: boolean;
  onToggle: () => void;
  /** A control of its own in the header's line. */
  beside?: ReactNode;
  /** Between the header and the content, open or not. */
  notice?: ReactNode;
  children?: ReactNode;
}

/** A card that is only its header until opened; closing it discards what its content held. */
export function DisclosureCard({
  label,
  head,
  openAction = 'OPEN ▼',
  expanded,
  onToggle,
  beside,
  notice,
  children,
}: DisclosureCardProps) {
  const { part, press } = useOpeningPress(expanded, onToggle);
  return (
    <View ref={part} style={[sectionStyles.section, disclosureStyles.disclosureCard]}>
      <View style={disclosureStyles.disclosureTop}>
        <Pressable
          accessibilityLabel={`${expanded ? 'Hide' : 'Show'} ${label}`}
          accessibilityRole="button"
          aria-expanded={expanded}
          onPress={press}
          style={({ pressed }) => [
            disclosureStyles.disclosureHeader,
            !!beside && disclosureStyles.disclosureHeaderBeside,
            pressed && disclosureStyles.disclosureHeaderPressed,
          ]}
        >
          <View style={[disclosureStyles.disclosureHead, !!beside && disclosureStyles.disclosureHeadAlone]}>
            {head}
          </View>
          <Text style={disclosureStyles.disclosureAction}>{expanded ? 'HIDE ▲' : openAction}</Text>
        </Pressable>
        {beside && <View style={disclosureStyles.disclosureBeside}>{beside}</View>}
      </View>
      {notice}
      {expanded && <View style={disclosureStyles.disclosureBody}>{children}</View>}
      <View style={sectionStyles.sectionStripe} />
    </View>
  );
}

export const disclosureStyles = StyleSheet.create({
  /** The header takes the card's padding over, so that its pressed fill reaches the edges. */
  disclosureCard: { gap: 0, padding: 0, paddingLeft: 0 },
  /** What stands beside a title goes beneath it where larger text leaves no room. */
  disclosureTop: { flexDirection: 'row', flexWrap: 'wrap' },
  disclosureHead: { flexBasis: 170, flexGrow: 1, flexShrink: 1, gap: 3 },
  disclosureHeadAlone: { flexBasis: '100%' },
  disclosureBeside: { justifyContent: 'center', padding: 12, paddingLeft: 19 },
  disclosureHeader: {
    alignItems: 'center',
    flexDirection: 'row',
    columnGap: 12,
    flexBasis: 190,
    flexGrow: 1,
    flexShrink: 1,
    flexWrap: 'wrap',
    minHeight: 64,
    paddingLeft: 19,
    paddingRight: 12,
    rowGap: 4,
    paddingVertical: 12,
  },
  disclosureHeaderBeside: { paddingRight: 0 },
  disclosureHeaderPressed: { backgroundColor: colors.surfaceRaised },
  disclosureCopy: { flex: 1, gap: 3 },
  disclosureSummary: { ...body(14, 19), color: colors.textMuted },
  disclosureAction: { ...strong(12, 0.6), color: colors.primary },
  disclosureBody: {
    borderTopColor: colors.borderSubtle,
    borderTopWidth: 1,
    gap: 12,
    padding: 16,
    paddingLeft: 19,
  },
});
