import { type Ref, useId, useLayoutEffect } from 'react';
import {
  Platform,
  Pressable as ReactPressable,
  type PressableProps as ReactPressableProps,
  StyleSheet,
  View,
} from 'react-native';
import { leavePlace, notePress } from '../shared/second-tap';

export interface PressableProps extends Omit<ReactPressableProps, 'hitSlop' | 'onPressIn'> {
  ref?: Ref<View>;
  /** For a control that is drawn smaller than a gloved finger. */
  hitSlop?: number;
}

/**
 * Whatever is pressed shows it at once, however long its work takes: it pales, unless `style` draws that in a way of its
 * own. Its `hitSlop` counts in the browser, too.
 */
export function Pressable({ hitSlop = 0, children, style, ...pressable }: PressableProps) {
  const control = useId();
  useLayoutEffect(() => () => leavePlace(control), [control]);
  return (
    <ReactPressable
      hitSlop={hitSlop}
      onPressIn={({ nativeEvent: { pageX, pageY } }) => {
        // A key has no place.
        if (pageX !== undefined) notePress({ x: pageX, y: pageY }, control);
      }}
      style={typeof style === 'function' ? style : ({ pressed }) => [style, pressed && styles.pressed]}
      {...pressable}
    >
      {Platform.OS === 'web' && hitSlop > 0
        ? (state) => (
            <>
              <View style={around(hitSlop)} />
              {typeof children === 'function' ? children(state) : children}
            </>
          )
        : children}
    </ReactPressable>
  );
}

const around = (room: number) =>
  ({ position: 'absolute', bottom: -room, left: -room, right: -room, top: -room }) as const;

const styles = StyleSheet.create({ pressed: { opacity: 0.55 } });
