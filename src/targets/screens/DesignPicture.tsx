/*
 * Rebuilds a design's SVG text as absolutely placed views. Each opening tag is found by pattern,
 * its attributes are read into a record, and the entry of VIEWS with the tag's name turns them
 * into styles. Drawing units become view units on the way, and views are stacked in the order in
 * which the shapes were written, so later ones lie on top.
 */
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { outdoorColors as colors } from '../../ui/theme';
import { artworkLines, genericArtwork } from '../library/artwork';
import type { GenericTargetDesign } from '../library/designs';

const SIZE = 96;
/**
 * Matches opening and self-closing tags only; a closing tag has a slash before its name and is
 * passed over.
 */
const SHAPE = /<(\w+)([^>]*)>/g;
/**
 * Values must stand in double quotes; anything written otherwise is not seen.
 */
const ATTRIBUTE = /([\w-]+)="([^"]*)"/g;

/** What will be printed. A phone shows no SVG by itself, so the same drawing is made of plain views. */
export function DesignPicture({ design }: { design: GenericTargetDesign }) {
  const { heavy, fine } = artworkLines(design);
  const views = [...genericArtwork(design).matchAll(SHAPE)].flatMap(([, name, written]) => {
    const attributes: Record<string, string> = Object.fromEntries(
      [...written!.matchAll(ATTRIBUTE)].map(([, key, value]) => [key, value]),
    );
    // Line widths come in drawing units too. After scaling, a width below 1 is raised to 1 in the
    // next line, so that fine lines do not vanish at this small size.
    const line = scaled(attributes.class?.startsWith('heavy') ? heavy : fine);
    // A tag without an entry in VIEWS adds nothing, and what it says about its children is not
    // passed on to them.
    return VIEWS[name!]?.(attributes, Math.max(1, line)) ?? [];
  });
  return (
    <View aria-hidden style={styles.paper}>
      <View style={styles.drawing}>
        {views.map((view, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a drawing never changes
          <View key={index} style={[styles.shape, view]} />
        ))}
      </View>
    </View>
  );
}

type Attributes = Readonly<Record<string, string>>;

/**
 * The drawing is 100 units wide, so 50 becomes 48. A missing attribute becomes NaN, so shapes must
 * write out all their numbers.
 */
const scaled = (length: string | number | undefined) => (Number(length) * SIZE) / 100;

/** A grid stands behind what is aimed at. */
const inkOf = ({ class: look = '' }: Attributes) =>
  look.startsWith('grid') ? colors.borderSubtle : colors.text;

type Box = [x: number, y: number, width: number, height: number];

/** A view's border lies inside it, a drawn line on both sides of its edge. */
function box([x, y, width, height]: Box, attributes: Attributes, line: number): ViewStyle {
  // A dot is filled and has no border, so it keeps its exact size. Other shapes grow by half a
  // line on each side: x 10 and width 40 with a line of 2 become left 9 and width 42.
  if (attributes.class === 'dot') return { left: x, top: y, width, height, backgroundColor: colors.text };
  return {
    left: x - line / 2,
    top: y - line / 2,
    width: width + line,
    height: height + line,
    borderWidth: line,
  };
}

/**
 * Lays a flat bar over the middle of the line and turns it, since views rotate about their own
 * centre. From (0, 0) to (0, 96) with a height of 1, the bar starts at left -48 and top 47.5, and
 * a quarter turn stands it upright on the line.
 */
function stroke(
  [x1, y1]: readonly number[],
  [x2, y2]: readonly number[],
  attributes: Attributes,
  height: number,
): ViewStyle {
  const [across, down] = [x2! - x1!, y2! - y1!];
  const length = Math.hypot(across, down);
  return {
    backgroundColor: inkOf(attributes),
    height,
    left: (x1! + x2! - length) / 2,
    top: (y1! + y2! - height) / 2,
    transform: [{ rotate: `${Math.atan2(down, across)}rad` }],
    width: length,
  };
}

const VIEWS: Readonly<Record<string, (attributes: Attributes, line: number) => ViewStyle[]>> = {
  circle(attributes, line) {
    const [x, y, r] = [attributes.cx, attributes.cy, attributes.r].map(scaled) as [number, number, number];
    // The radius is more than half the side, with or without a border, so the corners always close
    // into a circle.
    return [{ ...box([x - r, y - r, 2 * r, 2 * r], attributes, line), borderRadius: r + line }];
  },
  rect(attributes, line) {
    const { x, y, width, height } = attributes;
    return [box([scaled(x), scaled(y), scaled(width), scaled(height)], attributes, line)];
  },
  line(attributes, line) {
    const { x1, y1, x2, y2 } = attributes;
    return [stroke([scaled(x1), scaled(y1)], [scaled(x2), scaled(y2)], attributes, line)];
  },
  // Understands one run of straight lines with absolute corners, written like M50 2L98 50L50 98Z:
  // a single space between the two numbers and none after a letter.
  path(attributes, line) {
    const { d = '' } = attributes;
    const points = d
      .replace(/[MZ]/g, '')
      .split('L')
      .map((point) => point.split(' ').map(scaled));
    // A closing Z adds the first corner again, so three corners give three strokes; without it
    // they give two.
    const corners = d.endsWith('Z') ? [...points, points[0]!] : points;
    // The slice drops the first corner, so index i points at the corner before the one being drawn
    // to.
    return corners.slice(1).map((corner, i) => stroke(corners[i]!, corner, attributes, line));
  },
};

const styles = StyleSheet.create({
  paper: { backgroundColor: colors.surface, borderRadius: 8, padding: 6 },
  drawing: { height: SIZE, width: SIZE },
  shape: { borderColor: colors.text, position: 'absolute' },
});
