import { createText } from '../../../core/document/create-node';
import { PARA_DEFAULTS } from '../../../core/document/node-defaults';
import { subpathsBounds } from '../../../core/geometry/curves';
import { charOf } from './character-attributes';
import { alignmentOf } from './convert-text';
import { paintStyle } from './paint-styles';
import { SHAPE_NAMES, shapeOutline } from './shape-outlines';
import { Lengths, type SvgSource, type WalkContext } from './svg-source';
import { withShownSizes } from './type-size';

/**
 * Converts a `flowRoot` to area type. This element comes from a draft of SVG 1.2 that browsers never
 * supported.
 */
export function convertFlowText(source: SvgSource, element: Element, context: WalkContext): string[] {
  const inner = (name: string) => [...element.children].filter(({ localName }) => localName === name);
  const region = inner('flowRegion')
    .flatMap(({ children }) => [...children])
    .find(({ localName }) => (SHAPE_NAMES as readonly string[]).includes(localName));
  const outline = region && shapeOutline(region, new Lengths(context, context.style));
  const frame = outline && subpathsBounds(outline.subpaths);
  const paragraphs = inner('flowPara');
  const text = paragraphs
    .map(each => each.textContent.replace(/\s+/g, ' ').trim())
    .join('\n')
    .trimEnd();
  if (!frame || !text.trim()) return [];
  const style = source.styleOf(paragraphs[0], context.style);
  const { x, y, w: width, h: height } = frame;
  const node = createText(text, x, y, {
    ...paintStyle(source, { ...context, style }, () => frame),
    kind: 'area',
    width,
    height,
    transform: context.ctm,
    char: charOf(style),
    para: { ...PARA_DEFAULTS, align: alignmentOf(style) },
  });
  return [source.art.add(withShownSizes(node))];
}
