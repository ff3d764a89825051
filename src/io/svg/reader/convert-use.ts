import { invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { hrefId, hrefOf } from '../../../engines/svg/parse-svg';
import { viewBoxTransform } from '../../../engines/svg/view-box';
import { isCutOff, looksHandedDown } from './computed-style';
import { decorate } from './decorate';
import { titleOf } from './element-names';
import { type PaintStyle, paintStyle } from './paint-styles';
import {
  atOnce,
  elementTransform,
  Lengths,
  type Steps,
  type SvgSource,
  viewBoxOf,
  type WalkContext,
} from './svg-source';

/** References nested deeper than this are ignored. */
const MAX_USES = 24;

/** Noted on groups that show a symbol of the file, so that they can become instances of one symbol. */
export interface ImportedSymbol {
  /** Equal for groups that show the same symbol at the same size and in the same colors. */
  key: string;
  name: string;
  /** From the symbol's coordinates to the document. */
  m: Matrix;
  /** The symbol is defined but never shown, so no instance is created. */
  isUnused?: boolean;
}

declare module '../../../core/document/node' {
  interface GroupNode {
    importedSymbol?: ImportedSymbol;
  }
}

/** Converts a nested `svg` element. */
export function convertViewport(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const lengths = new Lengths(context, context.style);
  const given = (name: string) => element.getAttribute(name);
  return viewport(source, element, context, {
    x: lengths.x(given('x')),
    y: lengths.y(given('y')),
    w: lengths.x(given('width'), context.width),
    h: lengths.y(given('height'), context.height),
  });
}

/**
 * Converts the content of a nested `svg` or a symbol, fitted into a box and clipped to it unless the style
 * says otherwise.
 */
function* viewport(source: SvgSource, element: Element, context: WalkContext, box: Rect): Steps<string[]> {
  const { x, y, w, h } = box;
  if (!(w > 0 && h > 0)) return [];
  const viewBox = viewBoxOf(element.getAttribute('viewBox'));
  const aspect = element.getAttribute('preserveAspectRatio') ?? undefined;
  const fit = viewBox ? viewBoxTransform(viewBox, x, y, w, h, aspect) : translateMatrix(x, y);
  const [width, height] = viewBox ? [viewBox[2], viewBox[3]] : [w, h];
  const ctm = multiplyMatrix(context.ctm, fit);
  const ids = yield* source.walk.convertChildren(source, element, { ...context, ctm, width, height });
  return ids.length && isCutOff(context.style) ? source.art.clipToBox(ids, box, context.ctm) : ids;
}

/** Converts the element that a `use` element refers to. */
export function* convertUse(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { art } = source;
  const target = source.target(element);
  if (!target) {
    if (hrefOf(element)) art.warn('Some <use> references point outside the file and were skipped.');
    return [];
  }
  if (context.useStack.has(target) || target.contains(element) || context.useStack.size > MAX_USES) {
    art.warn('A recursive <use> reference was skipped.');
    return [];
  }
  const lengths = new Lengths(context, context.style);
  const place = translateMatrix(lengths.x(element.getAttribute('x')), lengths.y(element.getAttribute('y')));
  const inner: WalkContext = {
    ...context,
    ctm: multiplyMatrix(context.ctm, place),
    useStack: new Set(context.useStack).add(target),
    shown: undefined,
  };
  const show = (within: WalkContext) =>
    target.localName === 'symbol' || target.localName === 'svg'
      ? useViewport(source, element, target, within)
      : source.walk.convertElement(source, target, within);
  let look: PaintStyle | undefined;
  // Gradients and patterns of the reference span all of its content, which must be converted once to measure
  // it.
  const bounds = () => {
    const made = atOnce(show(inner));
    const box = art.boundsIn(invertMatrix(context.ctm), made);
    art.take(made);
    return box;
  };
  const shown = () => (look ??= paintStyle(source, context, bounds));
  return yield* show({ ...inner, shown });
}

/** Converts a referenced symbol or `svg` at the size that the `use` element states. */
function* useViewport(
  source: SvgSource,
  element: Element,
  target: Element,
  context: WalkContext,
): Steps<string[]> {
  const { art } = source;
  const style = source.styleOf(target, context.style);
  if (style.display === 'none') return [];
  const isSymbol = target.localName === 'symbol';
  if (isSymbol) source.shownSymbols.add(target);
  const lengths = new Lengths(context, context.style);
  const given = (name: string) => [element, target].map(each => each.getAttribute(name));
  const side = (name: string) => given(name).find(text => text && text.trim() !== 'auto') ?? null;
  const box = {
    x: lengths.x(target.getAttribute('x')),
    y: lengths.y(target.getAttribute('y')),
    w: lengths.x(side('width'), context.width),
    h: lengths.y(side('height'), context.height),
  };
  const own = elementTransform(target, style, context);
  const ctm = own ? multiplyMatrix(context.ctm, own) : context.ctm;
  let ids = yield* viewport(source, target, { ...context, ctm, style }, box);
  if (!ids.length) return [];
  if (isSymbol) {
    const viewBox = viewBoxOf(target.getAttribute('viewBox'));
    const aspect = target.getAttribute('preserveAspectRatio') ?? undefined;
    const fit = viewBox
      ? viewBoxTransform(viewBox, box.x, box.y, box.w, box.h, aspect)
      : translateMatrix(box.x, box.y);
    const importedSymbol = {
      key: [hrefId(hrefOf(element)), box.w, box.h, ...looksHandedDown(style)].join('|'),
      name: titleOf(target) || target.id,
      m: multiplyMatrix(ctm, fit),
    };
    ids = [art.group(ids, { importedSymbol })];
  }
  return yield* decorate(source, target, { ...context, ctm, style }, ids);
}
