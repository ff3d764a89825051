import type { Node } from '../../../core/document/node';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import { parsePathData } from '../../../engines/svg/path-data';
import { notedText } from '../noted-texts';
import { spokenIn } from '../spoken-texts';
import { rebuildAppearanceStack } from './appearance-stack';
import { convertFlowText } from './convert-flow-text';
import { convertImage } from './convert-image';
import { convertShape } from './convert-shape';
import { convertText } from './convert-text';
import { convertUse, convertViewport } from './convert-use';
import { decorate } from './decorate';
import { isLayer, isMeant, nameOf } from './element-names';
import { parsedData } from './filters';
import { shownTransform } from './own-box';
import { placeOutlines, SHAPE_NAMES } from './shape-outlines';
import type { Steps, SvgSource, WalkContext } from './svg-source';

const SVG = 'http://www.w3.org/2000/svg';

/** Deeper nesting would overflow the stack. Real drawings never get there. */
const MAX_DEPTH = 300;

/** Elements that aren't rendered themselves, though others may refer to them. */
const SKIPPED = new Set([
  'defs',
  'title',
  'desc',
  'metadata',
  'style',
  'script',
  'clipPath',
  'mask',
  'linearGradient',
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
  'namedview',
  'mpath',
  'hatch',
  'meshgradient',
  'solidcolor',
]);
const HTML_SKIPPED = 'Embedded HTML (foreignObject) is not supported and was skipped.';
const ANIMATIONS = new Set(['animate', 'animateTransform', 'animateMotion', 'set']);

/**
 * Returns whether an element is a shadow that the writer has drawn separately. Its object also notes it as an
 * effect.
 */
const isShadow = (element: Element) => element.hasAttribute('data-shadow');
export const isSkipped = (element: Element) => SKIPPED.has(element.localName) || isShadow(element);

/** Elements that a `switch` may choose from. */
const DRAWN: ReadonlySet<string> = new Set([
  ...SHAPE_NAMES,
  'svg',
  'g',
  'a',
  'switch',
  'use',
  'text',
  'image',
  'foreignObject',
]);

/** Converts the children of an element. Those that can't be converted are left out with a warning. */
export function* convertChildren(source: SvgSource, parent: Element, context: WalkContext): Steps<string[]> {
  const ids: string[] = [];
  for (let child = parent.firstElementChild; child; child = child.nextElementSibling) {
    for (const id of yield* convertSafely(source, child, context)) ids.push(id);
    yield;
  }
  return ids;
}

/** Converts an element. If that fails, returns no nodes and adds a warning. */
export function* convertSafely(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  try {
    return yield* convertElement(source, element, context);
  } catch (error) {
    source.art.warn('Some elements could not be read and were skipped.');
    console.warn('SVG import:', error);
    return [];
  }
}

/** Converts an element with its descendants. */
export function* convertElement(source: SvgSource, element: Element, parent: WalkContext): Steps<string[]> {
  const { art } = source;
  const name = element.localName;
  if (!art.enter()) return [];
  if (element.namespaceURI && element.namespaceURI !== SVG) return [];
  if (isSkipped(element)) return [];
  if (ANIMATIONS.has(name)) art.warn('Animations were ignored.');
  if (name === 'foreignObject') art.warn(HTML_SKIPPED);
  if (ANIMATIONS.has(name) || name === 'foreignObject') return [];
  if (!isMeant(element)) return [];
  const style = source.styleOf(element, parent.style);
  const isHidden = style.display === 'none';
  // Hidden layers are imported as hidden, since people may still need them.
  if (isHidden && !isLayer(element)) return [];
  const own = yield* shownTransform(source, element, style, parent);
  const ctm = own ? multiplyMatrix(parent.ctm, own) : parent.ctm;
  if (!ctm.every(Number.isFinite)) return [];
  if (parent.depth > MAX_DEPTH) throw new RangeError('Elements stand too deep in each other');
  const context = { ...parent, ctm, style, depth: parent.depth + 1 };
  const ids = yield* convertByName(source, element, context);
  if (!ids.length) return ids;
  const [only, ...others] = ids.map(id => art.nodes.get(id)!);
  if (!others.length && !only.name) only.name = nameOf(element);
  const shown = withSpoken(source, element, yield* decorate(source, element, context, ids));
  if (isHidden) for (const id of shown) art.update(id, { hidden: true });
  if (isLayer(element) && shown.length === 1) art.sublayers.add(shown[0]);
  return shown;
}

function* convertByName(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { visibility } = context.style;
  switch (element.localName) {
    case 'svg':
      return yield* convertViewport(source, element, context);
    case 'g':
    case 'a':
      return yield* convertGroup(source, element, context);
    case 'switch':
      return yield* firstMeant(source, element, context);
    case 'use':
      return yield* convertUse(source, element, context);
    case 'path':
    case 'rect':
    case 'circle':
    case 'ellipse':
    case 'line':
    case 'polyline':
    case 'polygon':
      return isVisible(visibility) ? yield* convertShape(source, element, context) : [];
    case 'text': {
      if (visibility === 'hidden') return [];
      const ids = yield* convertText(source, element, context);
      const whole = wholeText(source, element, context, ids);
      return whole ? [whole] : ids;
    }
    case 'flowRoot':
      return convertFlowText(source, element, context);
    case 'image':
      return visibility === 'hidden' ? [] : yield* convertImage(source, element, context);
    default:
      return yield* convertChildren(source, element, context);
  }
}

/**
 * Applies an element's accessible texts and link to its node. Adds a group if there are several nodes, or if
 * the node already has its own.
 */
function withSpoken({ art }: SvgSource, element: Element, ids: string[]): string[] {
  const own = spokenIn(element);
  if (!own) return ids;
  const only = ids.length === 1 ? art.nodes.get(ids[0])! : null;
  const isTaken = only && ((own.spoken && only.spoken) || (own.url && only.url));
  const id = only && !isTaken ? only.id : art.group(ids, { name: nameOf(element) });
  art.update(id, own);
  return [id];
}

function isVisible(visibility: string): boolean {
  return visibility !== 'hidden' && visibility !== 'collapse';
}

/**
 * Converts a `g` or `a`. Each `g` becomes a group, unless the writer has put it around the only element of an
 * object. An `a` only links its contents.
 */
function* convertGroup(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { art } = source;
  const isAround = element.hasAttribute('data-around');
  const stack = element.hasAttribute('data-appearance') ? element : context.stackAround;
  const inner = { ...context, stackAround: isAround ? stack : undefined, isInStack: !isAround };
  const ids = yield* convertChildren(source, element, stack ? inner : context);
  if (!ids.length) return ids;
  if (stack && !isAround && (ids.length > 1 || stack.hasAttribute('data-appearance-d'))) {
    const shown = [...element.children].filter(child => !isSkipped(child));
    const outline = (data: string) => placeOutlines(parsePathData(data), context.ctm);
    const id = rebuildAppearanceStack(art.nodes, shown, ids, { stack, outline });
    if (id) return [id];
  }
  const text = wholeText(source, element, context, ids);
  if (text) return [text];
  return isAround || element.localName === 'a' ? ids : [art.group(ids, { name: nameOf(element) })];
}

/**
 * Returns the text that the writer noted on an element, which replaces the pieces that it was written as.
 * Null if there is no valid note.
 */
function wholeText({ art }: SvgSource, element: Element, { ctm }: WalkContext, ids: string[]): string | null {
  const note = element.getAttribute('data-text');
  const text = note && notedText(parsedData(note), leavesOf(art.nodes, ids), ctm);
  if (!text) return null;
  art.take(ids);
  return art.add(text);
}

function leavesOf(nodes: ReadonlyMap<string, Node>, ids: readonly string[]): Node[] {
  return ids.flatMap(id => {
    const node = nodes.get(id)!;
    return node.type === 'group' ? leavesOf(nodes, node.children) : node;
  });
}

/**
 * Converts the first child that this program supports, even if it is invisible. HTML isn't supported, but a
 * simpler fallback usually follows it.
 */
function* firstMeant(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  for (const child of element.children) {
    if (!isDrawn(child) || !isMeant(child)) continue;
    if (child.localName !== 'foreignObject') return yield* convertSafely(source, child, context);
    source.art.warn(HTML_SKIPPED);
  }
  return [];
}

function isDrawn({ localName, namespaceURI }: Element): boolean {
  return (!namespaceURI || namespaceURI === SVG) && DRAWN.has(localName);
}
