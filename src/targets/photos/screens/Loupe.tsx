import { Image, StyleSheet, Text, View } from 'react-native';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';
import type { PixelPoint, PlanePoint } from '../homography';
import type { Mark } from '../marks';
import { type FramedPhoto, placeOf } from '../photo-frame';
import { MARK_COLORS } from './mark-colors';

const SIZE = 140;
const ENLARGEMENT = 6;

interface LoupeProps {
  address: string;
  /** The holes and corners that are marked already. */
  marks: readonly Mark[];
  frame: { width: number };
  photo: FramedPhoto;
  /** What it shows; nothing while no finger marks. */
  pixel: PixelPoint | undefined;
  /** What the finger marks or takes along, where that may not be what it means. */
  told: { text: string; kind: Mark['kind'] } | undefined;
}

/** Shows what the finger hides, in the corner that it is farther from. */
export function Loupe({ address, marks, frame, photo, pixel, told }: LoupeProps) {
  const place = placeOf(photo, pixel ?? { x: 0, y: 0 });
  const enlarged = (point: PlanePoint) => ({
    left: SIZE / 2 + (point.x - place.x) * ENLARGEMENT,
    top: SIZE / 2 + (point.y - place.y) * ENLARGEMENT,
  });
  const side = place.x < frame.width / 2 ? styles.right : styles.left;
  return (
    // Always there: the first touch would wait until the enlarged photo is ready.
    <View aria-hidden style={[styles.loupe, side, !pixel && styles.away]}>
      <Image
        source={{ uri: address }}
        style={{
          ...enlarged({ x: photo.left, y: photo.top }),
          height: photo.height * ENLARGEMENT,
          position: 'absolute',
          width: photo.width * ENLARGEMENT,
        }}
      />
      {marks.map(({ tool, kind, pixel: marked }) => (
        <View
          key={tool}
          style={[styles.mark, enlarged(placeOf(photo, marked)), { borderColor: MARK_COLORS[kind] }]}
        />
      ))}
      <View style={[styles.hair, styles.across]} />
      <View style={[styles.hair, styles.down]} />
      {told && <Text style={[styles.told, { backgroundColor: MARK_COLORS[told.kind] }]}>{told.text}</Text>}
    </View>
  );
}

const MIDDLE = SIZE / 2 - 0.5;

const styles = StyleSheet.create({
  loupe: {
    backgroundColor: colors.border,
    borderRadius: SIZE / 2,
    boxShadow: `0 0 0 3px ${colors.textOnStrong}`,
    height: SIZE,
    overflow: 'hidden',
    pointerEvents: 'none',
    position: 'absolute',
    top: 8,
    width: SIZE,
  },
  left: { left: 8 },
  right: { right: 8 },
  away: { opacity: 0 },
  mark: { borderRadius: 8, borderWidth: 3, height: 16, margin: -8, position: 'absolute', width: 16 },
  told: {
    ...strong(11),
    alignSelf: 'center',
    borderRadius: 3,
    bottom: 14,
    color: colors.textOnStrong,
    paddingHorizontal: 5,
    position: 'absolute',
  },
  hair: { backgroundColor: colors.dangerAction, position: 'absolute' },
  across: { height: 1, left: 0, right: 0, top: MIDDLE },
  down: { bottom: 0, left: MIDDLE, top: 0, width: 1 },
});
