import { deepEqual } from '../../base/equal';
import { type DocumentView, documentsElsewhere, walkArtwork } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { type GraphicStyle, type GraphicStyleFields, graphicStylesOf } from './graphic-styles';
import { isSameAppearance, looksSame } from './looks-same';
import { graphicStyleOf } from './read-graphic-style';

/** The default appearance of objects. */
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

/** Whether an object looks exactly like a style. */
export function matchesGraphicStyle(doc: DocumentView, node: Node, style: GraphicStyleFields): boolean {
  // Most objects have the same fields as a style, so no copy is needed. There can be thousands of them.
  const look: GraphicStyleFields = node.type === 'group' ? graphicStyleOf(doc, node) : node;
  const hasStroke = !!look.stroke || !!style.stroke;
  return (
    Object.keys(style).every(name => {
      const key = name as keyof GraphicStyleFields;
      if (style[key] === undefined || key === 'appearance' || key === 'groupAppearance') return true;
      if (key === 'strokeWidth' && !hasStroke) return true;
      return looksSame(key, look[key] ?? STYLE_MATCH_DEFAULTS[key] ?? null, style[key]);
    }) &&
    deepEqual(look.brush ?? null, style.brush ?? null) &&
    deepEqual(look.widthProfile, style.widthProfile) &&
    isSameAppearance(look.appearance, style.appearance) &&
    isSameAppearance(look.groupAppearance, style.groupAppearance)
  );
}

/**
 * Returns the style that an object is linked to. Returns null if its appearance was changed, which ends the
 * link.
 */
export function linkedGraphicStyle(doc: DocumentView, node: Node): GraphicStyle | null {
  if (!node.graphicStyle) return null;
  const style = graphicStylesOf(doc).find(({ id }) => id === node.graphicStyle);
  return style && matchesGraphicStyle(doc, node, style.style) ? style : null;
}

export function linkedObjectsOf(doc: DocumentView, styleId: string): Node[] {
  const linked: Node[] = [];
  walkArtwork(doc, node => {
    if (node.graphicStyle === styleId && linkedGraphicStyle(doc, node)) linked.push(node);
  });
  return linked;
}

/** Returns the ids of the styles that no object uses or looks like, including objects in patterns. */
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
