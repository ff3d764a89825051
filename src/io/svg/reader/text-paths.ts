import { flattenSubpath, subpathLength } from '../../../core/geometry/curves';
import type { Anchor, Point } from '../../../core/geometry/types';
import { svgLength } from '../../../engines/svg/lengths';
import { parsePathData } from '../../../engines/svg/path-data';
import { styleWhereDefined } from './defined-style';
import { placeOutlines, SHAPE_NAMES, shapeOutline } from './shape-outlines';
import { elementTransform, type Lengths, type SvgSource } from './svg-source';

/** The path that a piece of text follows, in the user space of its element. */
export interface TextPath {
  anchors: Anchor[];
  closed: boolean;
  isFlipped: boolean;
  length: number;
  /** The position of the text's anchor along the path. */
  start: number;
  end: Point;
}

/** Returns the path of a `textPath`; null if it has none. */
export function textPathOf(source: SvgSource, element: Element, lengths: Lengths): TextPath | null {
  const data = element.getAttribute('path');
  const written = data ? parsePathData(data) : [];
  const target = written.length ? null : source.target(element);
  const isShape = target && (SHAPE_NAMES as readonly string[]).includes(target.localName);
  const outline = isShape ? shapeOutline(target, lengths)?.subpaths : written;
  if (!outline?.length) return null;
  const own = target && elementTransform(target, styleWhereDefined(source, target), source);
  const [{ anchors, closed }] = own ? placeOutlines(outline, own) : outline;
  const length = subpathLength(anchors, closed);
  const start = svgLength(element.getAttribute('startOffset'), { ref: length });
  const end = flattenSubpath(anchors, closed).at(-1)!;
  return { anchors, closed, isFlipped: element.getAttribute('side') === 'right', length, start, end };
}
