import { Image, View } from 'react-native';
import logo from '../../assets/tallowvane-logo.png';
import { styles } from './styles';

export function AppLogo({ compact = false }: { compact?: boolean }) {
  return (
    <View style={compact ? styles.logoPlateCompact : styles.logoPlate}>
      <Image
        accessibilityLabel="TallowVane"
        resizeMode="contain"
        source={logo}
        style={compact ? styles.logoCompact : styles.logo}
      />
    </View>
  );
}
