import { isEqual } from '../../base/equal';
import { type DocumentView, documentsElsewhere, walkArtwork } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { type GraphicStyle, type GraphicStyleFields, graphicStylesOf } from './graphic-styles';
import { isSameAppearance, looksSame } from './looks-same';
import { graphicStyleOf } from './read-graphic-style';

/** What objects look like that say nothing else. */
const STYLE_MATCH_DEFAULTS: GraphicStyleFields = {
  fill: null,
  stroke: null,
  strokeWidth: 1,
  strokeCap: 'butt',
  strokeJoin: 'miter',
  miterLimit: 10,
  strokeAlign: 'center',
  dash: [],
  dashOffset: 0,
  opacity: 1,
  blendMode: 'normal',
  effects: [],
};

/** Whether an object looks as the style says. */
export function matchesGraphicStyle(doc: DocumentView, node: Node, style: GraphicStyleFields): boolean {
  // Single objects have the fields of a style themselves, and there may be thousands of them.
  const look: GraphicStyleFields = node.type === 'group' ? graphicStyleOf(doc, node) : node;
  const hasStroke = !!look.stroke || !!style.stroke;
  return (
    Object.keys(style).every(name => {
      const key = name as keyof GraphicStyleFields;
      if (style[key] === undefined || key === 'appearance' || key === 'groupAppearance') return true;
      if (key === 'strokeWidth' && !hasStroke) return true;
      return looksSame(key, look[key] ?? STYLE_MATCH_DEFAULTS[key] ?? null, style[key]);
    }) &&
    isEqual(look.brush ?? null, style.brush ?? null) &&
    isEqual(look.widthProfile, style.widthProfile) &&
    isSameAppearance(look.appearance, style.appearance) &&
    isSameAppearance(look.groupAppearance, style.groupAppearance)
  );
}

/** The style that an object is linked to; whoever changes its look ends the link. */
export function linkedGraphicStyle(doc: DocumentView, node: Node): GraphicStyle | null {
  if (!node.graphicStyle) return null;
  const style = graphicStylesOf(doc).find(({ id }) => id === node.graphicStyle);
  return style && matchesGraphicStyle(doc, node, style.style) ? style : null;
}

/** The objects that follow a style. */
export function linkedObjectsOf(doc: DocumentView, styleId: string): Node[] {
  const linked: Node[] = [];
  walkArtwork(doc, node => {
    if (node.graphicStyle === styleId && linkedGraphicStyle(doc, node)) linked.push(node);
  });
  return linked;
}

/** The ids of the styles that no object has or looks like, not even in a pattern. */
export function unusedGraphicStyles(doc: DocumentView): string[] {
  const unused = new Map(graphicStylesOf(doc).map(({ id, style }) => [id, style]));
  const strikeUsed = (view: DocumentView) => (node: Node) => {
    if (node.type === 'layer') return;
    for (const [id, style] of unused)
      if (node.graphicStyle === id || matchesGraphicStyle(view, node, style)) unused.delete(id);
  };
  walkArtwork(doc, strikeUsed(doc));
  for (const view of documentsElsewhere(doc)) view.walk(strikeUsed(view));
  return [...unused.keys()];
}
