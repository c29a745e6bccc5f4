import { View } from 'react-native';

/** Stands in for the real module, which comes in the phone's form only: nothing here has a notch. */
export { View as SafeAreaProvider, View as SafeAreaView };
