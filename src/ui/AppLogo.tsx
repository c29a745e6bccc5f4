/*
 * Draws the logo on a bordered plate in one of three sizes, each of which picks a plate and an
 * image style that belong together.
 */
import { Image, StyleSheet, View } from 'react-native';
import logo from '../../assets/tallowvane-logo.png';
import { outdoorColors as colors } from './theme';

/** Keeps the mark legible on the dark frame. */
const logoPlate = {
  alignItems: 'center',
  alignSelf: 'center',
  backgroundColor: colors.surface,
  borderColor: colors.borderSubtle,
  borderWidth: 1,
  justifyContent: 'center',
} as const;

/**
 * The header plate has fixed measures: 136 by 48 less a border of 1 on each side leaves 134 by 46
 * for a mark of 128 by 44. The other two grow with the mark and their padding.
 */
const styles = StyleSheet.create({
  logoPlate: { ...logoPlate, borderRadius: 14, maxWidth: '100%', padding: 12 },
  logoPlateCompact: { ...logoPlate, borderRadius: 10, padding: 8 },
  headerLogoPlate: { ...logoPlate, borderRadius: 10, height: 48, width: 136 },
  logo: { height: 126, maxWidth: '88%', width: 300 },
  logoCompact: { height: 54, width: 166 },
  headerLogo: { height: 44, width: 128 },
});

const sizes = {
  full: { plate: styles.logoPlate, mark: styles.logo },
  compact: { plate: styles.logoPlateCompact, mark: styles.logoCompact },
  header: { plate: styles.headerLogoPlate, mark: styles.headerLogo },
};

interface AppLogoProps {
  /**
   * Taken from the keys of `sizes`, so an entry added there is at once a permitted size.
   */
  size?: keyof typeof sizes;
}

export function AppLogo({ size = 'full' }: AppLogoProps) {
  const { plate, mark } = sizes[size];
  return (
    <View style={plate}>
      <Image accessibilityLabel="TallowVane" resizeMode="contain" source={logo} style={mark} />
    </View>
  );
}
