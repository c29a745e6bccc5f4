import { Platform, Pressable, type PressableProps, View } from 'react-native';

interface RoomyPressableProps extends PressableProps {
  hitSlop: number;
}

/** For a control that is drawn smaller than a gloved finger. Its `hitSlop` counts in the browser, too. */
export const RoomyPressable = ({ hitSlop, children, ...pressable }: RoomyPressableProps) => (
  <Pressable hitSlop={hitSlop} {...pressable}>
    {(state) => (
      <>
        {Platform.OS === 'web' && hitSlop > 0 && <View style={around(hitSlop)} />}
        {typeof children === 'function' ? children(state) : children}
      </>
    )}
  </Pressable>
);

const around = (room: number) =>
  ({ position: 'absolute', bottom: -room, left: -room, right: -room, top: -room }) as const;
