import { Text, View } from 'react-native';

export function QuenlarkApp() {
  return (
    <View>
      <Text>TallowVane</Text>
    </View>
  );
}
