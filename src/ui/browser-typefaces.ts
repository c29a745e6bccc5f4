import { NotoSerif_400Regular } from '@expo-google-fonts/noto-serif/400Regular';
import { NotoSerif_700Bold } from '@expo-google-fonts/noto-serif/700Bold';
import { RobotoCondensed_400Regular } from '@expo-google-fonts/roboto-condensed/400Regular';
import { RobotoCondensed_600SemiBold } from '@expo-google-fonts/roboto-condensed/600SemiBold';
import { RobotoCondensed_700Bold } from '@expo-google-fonts/roboto-condensed/700Bold';
import { RobotoCondensed_800ExtraBold } from '@expo-google-fonts/roboto-condensed/800ExtraBold';
import { RobotoCondensed_900Black } from '@expo-google-fonts/roboto-condensed/900Black';
import { Asset } from 'expo-asset';

const TYPEFACES: Record<string, Record<string, number>> = {
  'Noto Serif': { 400: NotoSerif_400Regular, 700: NotoSerif_700Bold },
  'Roboto Condensed': {
    400: RobotoCondensed_400Regular,
    600: RobotoCondensed_600SemiBold,
    700: RobotoCondensed_700Bold,
    800: RobotoCondensed_800ExtraBold,
    900: RobotoCondensed_900Black,
  },
};

/** Gives the browser the faces that a phone has by itself. The phone's form must not import this: it would carry them. */
export function addBrowserTypefaces(): void {
  for (const [family, files] of Object.entries(TYPEFACES)) {
    for (const [weight, file] of Object.entries(files)) {
      const face = new FontFace(family, `url(${Asset.fromModule(file).uri})`, { weight, display: 'swap' });
      document.fonts.add(face);
      // Without it the next usual face is shown.
      face.load().catch(() => {});
    }
  }
}
