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
import { type AnnotationTool, nextMark, TOOL_CHOICES } from '../tools';
import { AskedPoint } from './AskedPoint';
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
  /** A question stands over the photo, which may lie out of sight. */
  onAsk: () => void;
  ref?: Ref<View>;
}

/**
 * How far from a mark a finger takes hold of it, and how far it must take it, on the screen. With a tool, only on its ring: the next hole may
 * be right beside it.
 */
const REACH = 24;
const RING = 12;
const LEAST_DRAG = 1;

/**
 * The photo with its marks. A tap marks what the tool says, and a finger that begins on a mark drags that. Without a tool, the next mark that
 * is missing is at hand once there is one: a finger that rests sets it, and one that taps is asked.
 */
export function AnnotationSurface({
  original,
  draft,
  tool,
  address,
  onMark,
  onMiss,
  onAsk,
  ref,
}: AnnotationSurfaceProps) {
  const [frame, setFrame] = useState({ width: 0, height: 0 });
  const size = { width: original.pixelWidth, height: original.pixelHeight };
  const photo = framePhoto(size, frame);
  const marks = marksOf(draft);
  const page = useFormPage();
  const next = tool === 'none' ? nextMark(marks) : null;
  const [lastAsked, setAsked] = useState<{ marking: Marking; draft: TargetPhotoReviewDraft } | null>(null);
  const asked = tool === 'none' && lastAsked?.draft === draft ? lastAsked.marking : undefined;

  function touchedPixel({ nativeEvent: { locationX, locationY } }: GestureResponderEvent) {
    const pixel = photo && pixelAt(photo, locationX, locationY);
    return pixel && withinPhoto(size, pixel);
  }

  function touchedMark(event: GestureResponderEvent): Mark | undefined {
    const pixel = touchedPixel(event);
    // MOVE means its own mark, wherever that is to go.
    if (!photo || !pixel || tool.startsWith('move:')) return undefined;
    return markWithin(marks, pixel, (tool === 'none' ? REACH : RING) / photo.scale);
  }

  const { marking, handlers } = useMarking({
    begin(event) {
      setAsked(null);
      const pixel = touchedPixel(event);
      if (!pixel) return null;
      const mark = touchedMark(event);
      const tapped: Marking = next
        ? { tool: next.tool, pixel, guess: next.isAtHand ? 'at hand' : 'asked' }
        : { tool, pixel };
      // Only holes lie beside other marks.
      const mayBeBoth = !next || next.tool === 'shot';
      return mark ? { ...mark, tapped: mayBeBoth ? tapped : undefined } : tapped;
    },
    moved: ({ x, y }, dx, dy) => withinPhoto(size, { x: x + dx / photo!.scale, y: y + dy / photo!.scale }),
    end(marked) {
      const before = marked.tool !== tool && marks.find((mark) => mark.tool === marked.tool);
      const isLeft = before && distance(before.pixel, marked.pixel) * photo!.scale < LEAST_DRAG;
      if (!isLeft) onMark(marked);
    },
    ask(marked) {
      setAsked({ marking: marked, draft });
      onAsk();
    },
    miss: onMiss,
    grabPage: (fromY) => page?.grab(fromY) ?? (() => {}),
  });

  return (
    <View>
      <View
        accessibilityLabel="Target photo annotation surface"
        onLayout={({ nativeEvent }) => setFrame(nativeEvent.layout)}
        onStartShouldSetResponder={(event) =>
          photo !== null && (tool !== 'none' || touchedPixel(event) !== null)
        }
        ref={ref}
        style={[styles.frame, (!next || next.isAtHand) && keepsPageStill]}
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
              photo={photo}
              pixel={(marking ?? asked)?.pixel}
              told={marking ? toldOf(marking, marks) : undefined}
            />
          </>
        )}
      </View>
      {asked && photo && (
        <AskedPoint
          isHigh={placeOf(photo, asked.pixel).y < 0.65 * frame.height}
          onNo={() => setAsked(null)}
          onYes={() => onMark(asked)}
          tool={asked.tool}
        />
      )}
    </View>
  );
}

/** A finger that takes hold of a mark may have meant a hole beside it, and one without a tool something else. */
function toldOf(
  { tool, tapped, guess }: Marking,
  marks: readonly Mark[],
): { text: string; kind: Mark['kind'] } | undefined {
  const moved = tapped ? marks.find((mark) => mark.tool === tool) : undefined;
  if (moved) return { text: `MOVES ${moved.label}`, kind: moved.kind };
  const next = guess ? TOOL_CHOICES.find(({ value }) => value === tool) : undefined;
  return next && { text: next.label, kind: tool === 'aim' ? 'aim' : 'fiducial' };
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
