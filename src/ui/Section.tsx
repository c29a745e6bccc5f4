/*
 * Draws a white card with a coloured stripe down its left edge, a heading made of `eyebrow` and
 * `title`, and the caller's content beneath. The stripe has a base colour, over which `accent`
 * lays another one. The styles are exported, so a change to them can reach beyond this component.
 */
import type { ReactNode, Ref } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from './styles/text';
import { title } from './styles/type';
import { Title } from './Title';
import { outdoorColors as colors } from './theme';

/**
 * The stripe lies over the padding instead of taking room: 19 on the left less its 4 leaves 15
 * before the text. `overflow` cuts it to the rounded corners.
 */
export const sectionStyles = StyleSheet.create({
  section: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 17,
    borderWidth: 1,
    gap: 12,
    overflow: 'hidden',
    padding: 16,
    paddingLeft: 19,
  },
  sectionStripe: {
    backgroundColor: colors.primary,
    bottom: 0,
    left: 0,
    position: 'absolute',
    top: 0,
    width: 4,
  },
  stripeBlue: { backgroundColor: colors.action },
  stripeOrange: { backgroundColor: colors.primaryPressed },
  sectionHeading: { gap: 3 },
  sectionTitle: { ...title(25, 29), color: colors.surfaceStrong },
});

/**
 * `undefined` adds nothing, so cyan keeps the stripe's base colour. The type of `accent` is read
 * from these keys: a new accent needs only an entry here.
 */
const stripes = { cyan: undefined, blue: sectionStyles.stripeBlue, orange: sectionStyles.stripeOrange };

interface SectionProps {
  eyebrow: string;
  title: string;
  accent?: keyof typeof stripes;
  /** Lets the caller measure the card and scroll it into view. */
  anchorRef?: Ref<View>;
  children?: ReactNode;
}

/**
 * Inside, `title` is the heading's text and hides the imported type helper of that name, which the
 * styles above use.
 */
export function Section({ eyebrow, title, accent = 'cyan', anchorRef, children }: SectionProps) {
  return (
    <View ref={anchorRef} style={sectionStyles.section}>
      <View style={[sectionStyles.sectionStripe, stripes[accent]]} />
      <View style={sectionStyles.sectionHeading}>
        <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>{eyebrow}</Text>
        <Title accessibilityRole="header" style={sectionStyles.sectionTitle}>
          {title}
        </Title>
      </View>
      {children}
    </View>
  );
}
