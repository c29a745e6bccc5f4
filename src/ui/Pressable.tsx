import type { Ref } from 'react';
import {
  type GestureResponderEvent,
  Platform,
  Pressable as ReactPressable,
  type PressableProps as ReactPressableProps,
  StyleSheet,
  View,
} from 'react-native';
import { notePress } from '../shared/second-tap';

export interface PressableProps extends Omit<ReactPressableProps, 'hitSlop' | 'onPressIn'> {
  ref?: Ref<View>;
  /** For a control that is drawn smaller than a gloved finger. */
  hitSlop?: number;
}

/**
 * Whatever is pressed shows it at once, however long its work takes: it pales, unless `style` draws that in a way of its
 * own. Its `hitSlop` counts in the browser, too.
 */
export const Pressable = ({ hitSlop = 0, children, style, ...pressable }: PressableProps) => (
  <ReactPressable
    hitSlop={hitSlop}
    onPressIn={noteFinger}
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

/** A key has no place. */
function noteFinger({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): void {
  if (pageX !== undefined) notePress({ x: pageX, y: pageY });
}

const around = (room: number) =>
  ({ position: 'absolute', bottom: -room, left: -room, right: -room, top: -room }) as const;

const styles = StyleSheet.create({ pressed: { opacity: 0.55 } });
