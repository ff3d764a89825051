import type { PixelSize } from '../../../base/image-bytes';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import { svgLength } from '../../../engines/svg/lengths';
import { parseTransformList } from '../../../engines/svg/transform-list';
import { viewBoxTransform } from '../../../engines/svg/view-box';
import { SVG_STYLE_DEFAULTS } from './computed-style';
import { readStyledGeometry } from './styled-geometry';
import { type SvgSource, viewBoxOf, type WalkContext } from './svg-source';

/** How the root element is shown. */
export interface RootView {
  context: WalkContext;
  /** The size stated by the file; null if the content determines it. */
  size: { width: number; height: number } | null;
  /** The unit of the stated size. */
  unit: string;
}

/**
 * Points per CSS pixel in files with a physical size: an inch has 96 pixels and 72 points. In files without
 * one, a pixel becomes a point.
 */
const POINTS = 72 / 96;

/** Reads the size and view box of a file, and sets the size of the outermost viewport in `source`. */
export function openRoot(source: SvgSource): RootView {
  const { svg } = source;
  readStyledGeometry(source);
  let [width, height] = [sideOf(svg, 'width'), sideOf(svg, 'height')];
  const viewBox =
    viewBoxOf(svg.getAttribute('viewBox')) ?? (width && height ? ([0, 0, width, height] as const) : null);
  if (viewBox) {
    const [, , w, h] = viewBox;
    if (!width && !height) [width, height] = [w, h];
    else if (!width) width = (height * w) / h;
    else if (!height) height = (width * h) / w;
  }
  source.width = viewBox?.[2] ?? (width || 100);
  source.height = viewBox?.[3] ?? (height || 100);
  const unit = unitOf(svg);
  if (unit !== 'px') [width, height] = [width * POINTS, height * POINTS];
  const size = width && height ? { width, height } : null;
  const aspect = svg.getAttribute('preserveAspectRatio') ?? undefined;
  const shown = viewBox && size && shownSize(viewBox, size);
  const fit = shown && viewBoxTransform(viewBox, 0, 0, shown.width, shown.height, aspect);
  const own = parseTransformList(svg.getAttribute('transform'));
  const style = source.styleOf(svg, SVG_STYLE_DEFAULTS);
  const ctm = fit ? multiplyMatrix(own, fit) : own;
  return {
    context: { ctm, style, width: source.width, height: source.height, depth: 0, useStack: new Set() },
    size,
    unit,
  };
}

/** View boxes that differ from the page by less than this were rounded, and must not scale the drawing. */
const ROUNDING = 0.05;

/** Returns the size at which a view box is shown on the page. */
function shownSize([, , width, height]: readonly number[], page: PixelSize): PixelSize {
  const isPage = Math.abs(width - page.width) < ROUNDING && Math.abs(height - page.height) < ROUNDING;
  return isPage ? { width, height } : page;
}

/** Returns a width or height in pixels; 0 if it is missing or relative to the page. */
function sideOf(svg: Element, name: string): number {
  const text = svg.getAttribute(name) ?? '';
  return /%|auto/.test(text) ? 0 : Math.max(0, svgLength(text));
}

function unitOf(svg: Element): string {
  const sides = ['width', 'height'].map(name => svg.getAttribute(name) ?? '');
  const [, unit = 'px'] = sides.map(text => /[\d.]\s*(pt|pc|in|mm|cm|q)\s*$/i.exec(text)).find(Boolean) ?? [];
  return unit.toLowerCase().replace('q', 'mm');
}
