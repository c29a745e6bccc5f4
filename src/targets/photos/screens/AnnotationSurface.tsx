import { type Ref, useState } from 'react';
import {
  type GestureResponderEvent,
  Image,
  Platform,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from 'react-native';
import { useFormPage } from '../../../ui/form/FormPage';
import { strong } from '../../../ui/styles/type';
import { outdoorColors as colors } from '../../../ui/theme';
import type { PixelPoint, PlanePoint } from '../homography';
import { type Mark, marksOf, markWithin } from '../marks';
import { framePhoto, pixelAt, placeOf, withinPhoto } from '../photo-frame';
import type { TargetPhotoOriginal } from '../photo-original';
import type { TargetPhotoReviewDraft } from '../review/draft';
import type { AnnotationTool } from '../tools';
import { Loupe } from './Loupe';
import { MARK_COLORS } from './mark-colors';
import { type Marking, useMarking } from './use-marking';

interface AnnotationSurfaceProps {
  original: TargetPhotoOriginal;
  draft: TargetPhotoReviewDraft;
  tool: AnnotationTool;
  /** Where the screen finds the photo. */
  address: string;
  onMark: (marking: Marking) => void;
  /** Somebody tapped beside the photo. */
  onMiss: () => void;
  ref?: Ref<View>;
}

/**
 * How far from a mark a finger takes hold of it, and how far it must take it, on the screen. With a tool, only on its ring: the next hole may
 * be right beside it.
 */
const REACH = 24;
const RING = 12;
const LEAST_DRAG = 1;

/** The photo with its marks. A tap marks what the tool says, and a finger that begins on a mark drags that. */
export function AnnotationSurface({
  original,
  draft,
  tool,
  address,
  onMark,
  onMiss,
  ref,
}: AnnotationSurfaceProps) {
  const [frame, setFrame] = useState({ width: 0, height: 0 });
  const size = { width: original.pixelWidth, height: original.pixelHeight };
  const photo = framePhoto(size, frame);
  const marks = marksOf(draft);
  const page = useFormPage();

  function touchedMark({ nativeEvent: { locationX, locationY } }: GestureResponderEvent): Mark | undefined {
    const pixel = photo && pixelAt(photo, locationX, locationY);
    // MOVE means its own mark, wherever that is to go.
    if (!pixel || tool.startsWith('move:')) return undefined;
    return markWithin(marks, pixel, (tool === 'none' ? REACH : RING) / photo.scale);
  }

  const { marking, handlers } = useMarking({
    begin(event) {
      if (!photo) return null;
      const mark = touchedMark(event) ?? null;
      if (tool === 'none') return mark;
      const pixel = pixelAt(photo, event.nativeEvent.locationX, event.nativeEvent.locationY);
      const tapped = pixel && { tool, pixel: withinPhoto(size, pixel) };
      return mark && tapped ? { ...mark, tapped } : tapped;
    },
    moved: ({ x, y }, dx, dy) => withinPhoto(size, { x: x + dx / photo!.scale, y: y + dy / photo!.scale }),
    end(marked) {
      const before = marked.tool !== tool && marks.find((mark) => mark.tool === marked.tool);
      const isLeft = before && distance(before.pixel, marked.pixel) * photo!.scale < LEAST_DRAG;
      if (!isLeft) onMark(marked);
    },
    miss: onMiss,
    grabPage: (fromY) => page?.grab(fromY) ?? (() => {}),
  });

  return (
    <View
      accessibilityLabel="Target photo annotation surface"
      onLayout={({ nativeEvent }) => setFrame(nativeEvent.layout)}
      onStartShouldSetResponder={(event) =>
        photo !== null && (tool !== 'none' || touchedMark(event) !== undefined)
      }
      ref={ref}
      style={[styles.frame, tool !== 'none' && keepsPageStill]}
      {...handlers}
    >
      {photo && (
        <>
          <View
            style={[
              styles.photo,
              { height: photo.height, left: photo.left, top: photo.top, width: photo.width },
            ]}
          >
            <Image source={{ uri: address }} style={StyleSheet.absoluteFill} />
          </View>
          {marks.map((mark) => (
            <MarkCircle
              key={mark.tool}
              mark={mark}
              place={placeOf(photo, mark.tool === marking?.tool ? marking.pixel : mark.pixel)}
            />
          ))}
          <Loupe
            address={address}
            frame={frame}
            marks={marks.filter((mark) => mark.tool !== marking?.tool)}
            moves={marking?.tapped && marks.find((mark) => mark.tool === marking.tool)}
            photo={photo}
            pixel={marking?.pixel}
          />
        </>
      )}
    </View>
  );
}

const distance = (a: PixelPoint, b: PixelPoint) => Math.hypot(a.x - b.x, a.y - b.y);

/** A ring, through which the hole and its neighbours stay in sight. */
function MarkCircle({ mark: { kind, label }, place: { x, y } }: { mark: Mark; place: PlanePoint }) {
  const color = MARK_COLORS[kind];
  return (
    <View style={[styles.reach, { left: x - REACH, top: y - REACH }, letsTouchThrough]}>
      <View style={[styles.mark, { borderColor: color }]} />
      <Text style={[styles.markLabel, { backgroundColor: color }]}>{label}</Text>
    </View>
  );
}

/** A browser would scroll the page with the finger that marks. */
const keepsPageStill = Platform.select({
  web: { touchAction: 'none', userSelect: 'none' } as ViewStyle,
  default: {},
});
/** On the phone, a touch tells its place within whatever it hits: that must be the surface. */
const letsTouchThrough: ViewStyle = Platform.select({
  web: keepsPageStill,
  default: { pointerEvents: 'none' },
});

const styles = StyleSheet.create({
  frame: { backgroundColor: colors.border, borderRadius: 10, height: 430, overflow: 'hidden' },
  photo: { pointerEvents: 'none', position: 'absolute' },
  reach: {
    alignItems: 'center',
    height: 2 * REACH,
    justifyContent: 'center',
    position: 'absolute',
    width: 2 * REACH,
  },
  mark: { borderRadius: 12, borderWidth: 2, height: 24, width: 24 },
  markLabel: {
    ...strong(10),
    borderRadius: 4,
    color: colors.textOnStrong,
    left: REACH + 8,
    paddingHorizontal: 3,
    position: 'absolute',
    top: 4,
  },
});
