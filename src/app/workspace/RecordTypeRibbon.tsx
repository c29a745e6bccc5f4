import { useEffect, useRef } from 'react';
import { type LayoutRectangle, ScrollView, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import type { RecordTab } from '../../core/navigation';
import { Pressable } from '../../ui/Pressable';
import { useLowScreen } from '../use-low-screen';
import { PAGE_NAMES, PAGES } from './pages';
import { workspaceStyles as styles } from './styles';

/** What stays free between the selected tab and the strip's edge. */
const MARGIN = 8;

interface RecordTypeRibbonProps {
  value: RecordTab;
  onChange: (value: RecordTab) => void;
  style?: StyleProp<ViewStyle>;
}

/** The kinds of record side by side; the selected one is always in view. */
export function RecordTypeRibbon({ value, onChange, style }: RecordTypeRibbonProps) {
  const strip = useRef<ScrollView>(null);
  const stripWidth = useRef(0);
  const places = useRef(new Map<RecordTab, LayoutRectangle>()).current;

  function reveal() {
    const place = places.get(value);
    if (!place || stripWidth.current === 0) return;
    const x = Math.max(0, place.x + place.width - stripWidth.current + MARGIN);
    strip.current?.scrollTo({ x, animated: false });
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another choice moves the strip.
  useEffect(reveal, [value]);

  return (
    <View style={[styles.ribbon, style]} testID="record-type-ribbon">
      {!useLowScreen() && <Text style={styles.ribbonLabel}>RECORD TYPE</Text>}
      <ScrollView
        accessibilityLabel="My Workspace record types"
        contentContainerStyle={styles.ribbonTabs}
        horizontal
        keyboardShouldPersistTaps="handled"
        onContentSizeChange={reveal}
        onLayout={({ nativeEvent }) => {
          stripWidth.current = nativeEvent.layout.width;
          reveal();
        }}
        ref={strip}
        role="tablist"
        showsHorizontalScrollIndicator={false}
      >
        {PAGE_NAMES.map((tab) => {
          const selected = tab === value;
          return (
            <Pressable
              accessibilityLabel={`Show ${PAGES[tab].label}`}
              accessibilityRole="tab"
              aria-selected={selected}
              key={tab}
              onLayout={({ nativeEvent }) => {
                places.set(tab, nativeEvent.layout);
                if (selected) reveal();
              }}
              onPress={() => onChange(tab)}
              style={({ pressed }) => [
                styles.ribbonTab,
                pressed && styles.ribbonTabPressed,
                selected && styles.ribbonTabSelected,
              ]}
              testID={`record-type-${tab}`}
            >
              <Text style={[styles.ribbonTabText, selected && styles.ribbonTabTextSelected]}>
                {PAGES[tab].label}
              </Text>
            </Pressable>
          );
        })}
      </ScrollView>
    </View>
  );
}
