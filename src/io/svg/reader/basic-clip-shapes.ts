/*
 * Turns the value of a CSS basic shape into anchors, placed in the same coordinates as the box it
 * is given. A pattern splits the value into a function name and its arguments, and each kind of
 * shape then reads its lengths against the width or height of the box. Circles and ellipses need
 * their centre first, because a missing radius is measured from there to the sides. Nothing is
 * kept between calls.
 */
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Anchor, Rect } from '../../../core/geometry/types';
import { svgLength } from '../../../engines/svg/lengths';
import { diagonalOf } from './svg-source';

/**
 * The arguments may not contain parentheses, so a value with a nested function such as `calc()`
 * doesn't match and gives null. Text after the closing parenthesis is ignored.
 */
const SHAPE = /^\s*(circle|ellipse|inset|polygon)\(([^()]*)\)/i;

/** Returns the outline of a CSS shape such as `circle(40% at 50% 0)` in a box; null for any other value. */
export function basicClipShape(value: string, box: Rect): Anchor[] | null {
  const [, name, inside] = SHAPE.exec(value) ?? [];
  const words = (text = '') => text.trim().split(/\s+/).filter(Boolean);
  switch (name?.toLowerCase()) {
    case 'circle':
    case 'ellipse': {
      const [size, place] = inside.split(/\bat\b/i);
      const [cx, cy] = centerOf(words(place), box);
      const [rx, ry] = radiiOf(words(size), name.toLowerCase() === 'circle', cx, cy, box);
      return ellipseAnchors(cx - rx, cy - ry, 2 * rx, 2 * ry);
    }
    case 'inset': {
      const [edges, round] = inside.split(/\bround\b/i);
      // Each default refers to the values before it, as in the CSS shorthand: `10 20` gives top
      // 10, right 20, bottom 10 and left 20.
      const [top = '0', right = top, bottom = top, left = right] = words(edges);
      const [x0, x1] = [left, right].map(text => svgLength(text, { ref: box.w }));
      const [y0, y1] = [top, bottom].map(text => svgLength(text, { ref: box.h }));
      const radius = svgLength(words(round)[0], { ref: box.w });
      // Insets that together exceed the box would give a negative size, so it stops at 0. In a box
      // 100 wide, 70 from the left and 50 from the right leave 0 instead of -20.
      const [w, h] = [Math.max(0, box.w - x0 - x1), Math.max(0, box.h - y0 - y1)];
      return roundedRectAnchors(box.x + x0, box.y + y0, w, h, radius);
    }
    case 'polygon':
      // Only pairs whose first word has a digit count as points, which drops a leading fill rule
      // such as `evenodd`. The list can end up empty.
      return inside
        .split(',')
        .map(words)
        .filter(point => point.length === 2 && /\d/.test(point[0]))
        .map(([left, top]) => {
          const x = box.x + svgLength(left, { ref: box.w });
          const y = box.y + svgLength(top, { ref: box.h });
          return makeAnchor(x, y);
        });
    default:
      return null;
  }
}

const SIDES: Readonly<Record<string, string>> = {
  left: '0%',
  top: '0%',
  center: '50%',
  right: '100%',
  bottom: '100%',
};

function centerOf([first = 'center', second = 'center']: string[], { x, y, w, h }: Rect): [number, number] {
  // Keywords may come in either order. For `top` alone, `second` is `center`, so the two are
  // swapped and a box of 200 by 100 gets its centre at 100, 0 from its corner.
  const isTurned = /top|bottom/.test(first) || /left|right/.test(second);
  const [left, top] = isTurned ? [second, first] : [first, second];
  return [
    x + svgLength(SIDES[left] ?? left, { ref: w, fallback: w / 2 }),
    y + svgLength(SIDES[top] ?? top, { ref: h, fallback: h / 2 }),
  ];
}

/** Returns the radii of a circle or ellipse. Missing ones extend to the nearest side. */
function radiiOf(words: string[], isCircle: boolean, cx: number, cy: number, box: Rect): [number, number] {
  // Distances stay positive even if the centre lies outside the box.
  const across = [cx - box.x, box.x + box.w - cx].map(Math.abs);
  const down = [cy - box.y, box.y + box.h - cy].map(Math.abs);
  const read = (word: string | undefined, sides: number[], ref: number) =>
    word === 'farthest-side' ? Math.max(...sides) : svgLength(word, { ref, fallback: Math.min(...sides) });
  // An ellipse measures each axis by itself, while a circle considers all four sides. With the
  // centre at 50, 50 of a 200 by 100 box, the distances are 50, 150, 50 and 50, so a circle gets
  // 150 for `farthest-side` and 50 if there is no size.
  if (!isCircle) return [read(words[0], across, box.w), read(words[1], down, box.h)];
  const radius = read(words[0], [...across, ...down], diagonalOf({ width: box.w, height: box.h }));
  return [radius, radius];
}
