import { type ReactNode, useEffect, useRef, useState } from 'react';
import { type GestureResponderEvent, Image, Platform, View, type ViewStyle } from 'react-native';
import { Button } from '../../ui/Button';
import type { Point, Size } from '../photo/sheet-photos';
import { reloadingStyles as styles } from './styles';

/** A sheet is this much wider than the screen when its handwriting is to be read. */
const ENLARGEMENT = 2.2;

interface MovablePhotoProps {
  address: string;
  /** What is looked at: with another one, the photo moves to its spot. */
  spotOf?: unknown;
  spotOn?: (photo: Size) => Point | null;
  /** More buttons beside its own. */
  children?: ReactNode;
}

const fingerAt = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): Point => ({
  x: pageX,
  y: pageY,
});

/** Where a photo begins along one side of its frame: the spot in the middle, and no gap at the edges. */
const edge = (frame: number, photo: number, spot: number): number =>
  photo <= frame ? (frame - photo) / 2 : Math.min(0, Math.max(frame - photo, frame / 2 - spot));

/** The photo of a form, larger than its frame: a finger moves it. */
export function MovablePhoto({ address, spotOf, spotOn, children }: MovablePhotoProps) {
  const [photo, setPhoto] = useState<Size | null>(null);
  const [frame, setFrame] = useState<Size>({ width: 0, height: 0 });
  const [isWhole, setWhole] = useState(false);
  const [moved, setMoved] = useState<{ from: unknown; spot: Point } | null>(null);
  const finger = useRef<Point>({ x: 0, y: 0 });
  useEffect(() => {
    let isWanted = true;
    Image.getSize(address, (width, height) => isWanted && setPhoto({ width, height }));
    return () => {
      isWanted = false;
    };
  }, [address]);

  const place = photo && placed(photo);
  function placed(size: Size) {
    const whole = Math.min(frame.width / size.width, frame.height / size.height);
    const scale = isWhole ? whole : (ENLARGEMENT * frame.width) / size.width;
    const middle = { x: size.width / 2, y: size.height / 2 };
    const spot = (moved?.from === spotOf ? moved?.spot : spotOn?.(size)) ?? middle;
    const [width, height] = [size.width * scale, size.height * scale];
    const left = edge(frame.width, width, spot.x * scale);
    const top = edge(frame.height, height, spot.y * scale);
    return { scale, style: { width, height, left, top } };
  }

  function move(event: GestureResponderEvent) {
    if (!place) return;
    const { scale, style } = place;
    const at = fingerAt(event);
    const [dx, dy] = [at.x - finger.current.x, at.y - finger.current.y];
    finger.current = at;
    const spot = {
      x: (frame.width / 2 - style.left - dx) / scale,
      y: (frame.height / 2 - style.top - dy) / scale,
    };
    setMoved({ from: spotOf, spot });
  }

  return (
    <View
      onLayout={({ nativeEvent }) => setFrame(nativeEvent.layout)}
      onResponderGrant={(event) => {
        finger.current = fingerAt(event);
      }}
      onResponderMove={move}
      onStartShouldSetResponder={() => true}
      style={[styles.photoFrame, keepsPageStill]}
    >
      {place && (
        <View style={[styles.photoPlace, place.style]}>
          <Image
            accessibilityLabel="The photographed form"
            source={{ uri: address }}
            style={styles.photoFill}
          />
        </View>
      )}
      <View style={styles.photoButtons}>
        {children}
        <Button
          compact
          label={isWhole ? 'ENLARGE' : 'WHOLE SHEET'}
          onPress={() => setWhole(!isWhole)}
          variant="ghost"
        />
      </View>
    </View>
  );
}

/** A browser would scroll with the finger, or drag the picture out. */
const keepsPageStill = Platform.select({
  web: { touchAction: 'none', userSelect: 'none' } as ViewStyle,
  default: {},
});
