import { StyleSheet, Text } from 'react-native';
import { useDocument } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units-in-text';
import { QuietLine } from '../../ui/QuietLine';
import { body, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import type { StatusLine } from '../status-line';

/** Lines of a card, each in the look that its meaning has. Many are stored, and tell feet per second. */
export function StatusLines({ lines }: { lines: readonly StatusLine[] }) {
  const settings = useDocument((document) => document.settings);
  return lines.map(({ tone, text }, index) =>
    tone === 'quiet' ? (
      <QuietLine key={text} texts={[text]} />
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: two rounds may say the same
      <Text key={index} style={looks[tone]}>
        {withChosenUnits(text, settings)}
      </Text>
    ),
  );
}

const status = { ...strong(14, 0, '700'), borderRadius: 10, lineHeight: 20, padding: 10 } as const;

const looks = StyleSheet.create({
  success: { ...status, backgroundColor: colors.successSurface, color: colors.successText },
  warning: { ...status, backgroundColor: colors.warningSurface, color: colors.warningText },
  error: { ...status, backgroundColor: colors.errorSurface, color: colors.errorText },
  body: { ...body(15, 21), color: colors.text },
  muted: { ...body(13, 18), color: colors.textMuted },
});
