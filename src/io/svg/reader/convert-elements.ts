import type { Node, NodePatch } from '../../../core/document/node';
import { matrixScaleFactor, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { parseOpacity } from '../primitives/lengths';
import { hrefId, hrefOf } from '../primitives/parse-svg';
import { parsePathData } from '../primitives/path-data';
import { viewBoxTransform } from '../primitives/view-box';
import { rebuildAppearanceStack } from './appearance-stack';
import { BLEND_MODES } from './blend-modes';
import { applyClip, isGiven } from './clip-paths';
import { type ComputedStyle, isCutOff } from './computed-style';
import { convertImage } from './convert-image';
import { convertShape } from './convert-shape';
import { convertText } from './convert-text';
import { isMeant, nameOf } from './element-names';
import { filterEffects } from './filters';
import { applyMask } from './masks';
import { paintStyle } from './paint-styles';
import { placeOutlines } from './shape-outlines';
import {
  elementTransform,
  Lengths,
  type Steps,
  type SvgSource,
  viewBoxOf,
  type WalkContext,
} from './svg-source';

const SVG = 'http://www.w3.org/2000/svg';
const MAX_USES = 24;

/** Elements that show nothing where they stand; something else may refer to them. */
const SKIPPED = new Set([
  ...['defs', 'title', 'desc', 'metadata', 'style', 'script', 'clipPath', 'mask', 'linearGradient'],
  ...[
    'radialGradient',
    'pattern',
    'marker',
    'symbol',
    'filter',
    'font',
    'font-face',
    'cursor',
    'view',
    'stop',
  ],
  ...['namedview', 'mpath', 'hatch', 'meshgradient', 'solidcolor'],
]);
const ANIMATIONS = new Set(['animate', 'animateTransform', 'animateMotion', 'set']);

/** The group that a symbol of the file was shown as, by which such groups can become instances of one symbol. */
export interface ImportedSymbol {
  /** Equal for groups that show the same symbol at the same size. */
  key: string;
  name: string;
  /** From the symbol's coordinates to the document. */
  m: Matrix;
}

declare module '../../../core/document/node' {
  interface GroupNode {
    importedSymbol?: ImportedSymbol;
  }
}

/** What an element became. */
interface Converted {
  ids: string[];
  /** The only node is a group that stands for the element itself. */
  isOwnGroup?: boolean;
}

/** Converts all elements directly below one; what can't be converted is left out with a warning. */
export function* convertChildren(source: SvgSource, parent: Element, context: WalkContext): Steps<string[]> {
  const ids: string[] = [];
  for (let child = parent.firstElementChild; child; child = child.nextElementSibling) {
    for (const id of yield* convertSafely(source, child, context)) ids.push(id);
    yield;
  }
  return ids;
}

/** Converts an element; one that fails shows nothing. */
export function* convertSafely(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  try {
    return yield* convertElement(source, element, context);
  } catch (error) {
    source.art.warn('Some elements could not be read and were skipped.');
    console.warn('SVG import:', error);
    return [];
  }
}

function* convertElement(source: SvgSource, element: Element, parent: WalkContext): Steps<string[]> {
  const { art } = source;
  const name = element.localName;
  if (!art.enter()) return [];
  if (element.namespaceURI && element.namespaceURI !== SVG) return [];
  if (SKIPPED.has(name)) return [];
  if (ANIMATIONS.has(name)) art.warn('Animations were ignored.');
  if (name === 'foreignObject') art.warn('Embedded HTML (foreignObject) is not supported and was skipped.');
  if (ANIMATIONS.has(name) || name === 'foreignObject') return [];
  if (!isMeant(element)) return [];
  const style = source.styleOf(element, parent.style);
  if (style.display === 'none') return [];
  const own = elementTransform(element, style, parent);
  const ctm = own ? multiplyMatrix(parent.ctm, own) : parent.ctm;
  const context = { ...parent, ctm, style };
  const { ids, isOwnGroup } = yield* convertByName(source, element, context);
  return ids.length ? yield* decorate(source, element, context, parent.style, ids, isOwnGroup) : ids;
}

function* convertByName(source: SvgSource, element: Element, context: WalkContext): Steps<Converted> {
  const { visibility } = context.style;
  switch (element.localName) {
    case 'svg':
      return { ids: yield* viewport(source, element, context, viewportBox(element, context)) };
    case 'g':
    case 'a':
      return yield* convertGroup(source, element, context);
    case 'switch':
      return { ids: yield* firstShown(source, element, context) };
    case 'use':
      return { ids: yield* convertUse(source, element, context) };
    case 'path':
    case 'rect':
    case 'circle':
    case 'ellipse':
    case 'line':
    case 'polyline':
    case 'polygon':
      return { ids: isVisible(visibility) ? yield* convertShape(source, element, context) : [] };
    case 'text':
      return { ids: visibility === 'hidden' ? [] : yield* convertText(source, element, context) };
    case 'image':
      return { ids: visibility === 'hidden' ? [] : yield* convertImage(source, element, context) };
    default:
      return { ids: yield* convertChildren(source, element, context) };
  }
}

function isVisible(visibility: string): boolean {
  return visibility !== 'hidden' && visibility !== 'collapse';
}

function* convertGroup(source: SvgSource, element: Element, context: WalkContext): Steps<Converted> {
  const { art } = source;
  const ids = yield* convertChildren(source, element, context);
  if (!ids.length) return { ids };
  const isStack = element.hasAttribute('data-appearance');
  if (isStack && (ids.length > 1 || element.hasAttribute('data-appearance-d'))) {
    const shown = [...element.children].filter(child => !SKIPPED.has(child.localName));
    const outline = (data: string) => placeOutlines(parsePathData(data), context.ctm);
    const id = rebuildAppearanceStack(art.nodes, shown, ids, { stack: element, outline });
    if (id) return { ids: [id] };
  }
  return { ids: [art.group(ids, { name: nameOf(element) })], isOwnGroup: true };
}

function* firstShown(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    const ids = yield* convertSafely(source, child, context);
    if (ids.length) return ids;
  }
  return [];
}

/** Gives what an element became its opacity, blend mode, filter, clipping and mask. */
export function* decorate(
  source: SvgSource,
  element: Element,
  context: WalkContext,
  parentStyle: ComputedStyle,
  made: string[],
  isOwnGroup = false,
): Steps<string[]> {
  const { art } = source;
  const { ctm, style } = context;
  const opacity = parseOpacity(style.opacity);
  const blendMode = BLEND_MODES.get(style['mix-blend-mode']);
  const effects = isGiven(style.filter) ? filterEffects(source, style.filter, matrixScaleFactor(ctm)) : [];
  let ids = made;
  let isGrouped = isOwnGroup;
  if (ids.length > 1 && (opacity < 1 || blendMode || effects.length)) {
    ids = [art.group(ids, { name: nameOf(element) })];
    isGrouped = true;
  }
  const node = ids.length === 1 ? art.nodes.get(ids[0]) : undefined;
  if (node) {
    const patch = decoration(node, { opacity, blendMode, effects });
    const name = isGrouped || node.name ? '' : nameOf(element);
    if (name) patch.name = name;
    if (Object.keys(patch).length) art.update(node.id, patch);
  }
  if (isGiven(style['clip-path']))
    ids = yield* applyClip(source, style['clip-path'], ids, context, parentStyle);
  if (ids.length && isGiven(style.mask))
    ids = yield* applyMask(source, style.mask, ids, context, parentStyle);
  return ids;
}

function decoration(
  node: Node,
  { opacity, blendMode, effects }: Pick<Node, 'opacity' | 'blendMode' | 'effects'>,
): NodePatch {
  return {
    ...(opacity! < 1 && { opacity: (node.opacity ?? 1) * opacity! }),
    ...(blendMode && { blendMode }),
    ...(effects?.length && { effects: [...(node.effects ?? []), ...effects] }),
  };
}

function viewportBox(element: Element, context: WalkContext): Rect {
  const lengths = new Lengths(context, context.style);
  const given = (name: string) => element.getAttribute(name);
  return {
    x: lengths.x(given('x')),
    y: lengths.y(given('y')),
    w: lengths.x(given('width'), context.width),
    h: lengths.y(given('height'), context.height),
  };
}

/** What stands in an inner `svg` or a symbol, shown in a box and cut off there unless the style says otherwise. */
function* viewport(source: SvgSource, element: Element, context: WalkContext, box: Rect): Steps<string[]> {
  const { x, y, w, h } = box;
  if (!(w > 0 && h > 0)) return [];
  const viewBox = viewBoxOf(element.getAttribute('viewBox'));
  const aspect = element.getAttribute('preserveAspectRatio') ?? undefined;
  const fit = viewBox ? viewBoxTransform(viewBox, x, y, w, h, aspect) : translateMatrix(x, y);
  const [width, height] = viewBox ? [viewBox[2], viewBox[3]] : [w, h];
  const ctm = multiplyMatrix(context.ctm, fit);
  const ids = yield* convertChildren(source, element, { ...context, ctm, width, height });
  return ids.length && isCutOff(context.style) ? source.art.clipToBox(ids, box, context.ctm) : ids;
}

function* convertUse(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { art } = source;
  const target = source.target(element);
  if (!target) {
    if (hrefOf(element)) art.warn('Some <use> references point outside the file and were skipped.');
    return [];
  }
  if (context.uses.has(target) || target.contains(element) || context.uses.size > MAX_USES) {
    art.warn('A recursive <use> reference was skipped.');
    return [];
  }
  const lengths = new Lengths(context, context.style);
  const place = translateMatrix(lengths.x(element.getAttribute('x')), lengths.y(element.getAttribute('y')));
  const inner = {
    ...context,
    ctm: multiplyMatrix(context.ctm, place),
    uses: new Set(context.uses).add(target),
    shown: () => paintStyle(source, context, () => null),
  };
  return target.localName === 'symbol' || target.localName === 'svg'
    ? yield* useViewport(source, element, target, inner)
    : yield* convertElement(source, target, inner);
}

/** Shows a symbol or an `svg` of the file at the size that the `use` element wants. */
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
      key: [hrefId(hrefOf(element)), box.w, box.h].join('|'),
      name: titleOf(target) || target.id,
      m: multiplyMatrix(ctm, fit),
    };
    ids = [art.group(ids, { importedSymbol })];
  }
  return yield* decorate(source, target, { ...context, ctm, style }, context.style, ids, isSymbol);
}

function titleOf(element: Element): string {
  const title = [...element.children].find(({ localName }) => localName === 'title');
  return title?.textContent.trim() ?? '';
}
