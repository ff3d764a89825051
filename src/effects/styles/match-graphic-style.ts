import { isEqual } from '../../base/equal';
import type { DocumentView } from '../../core/document/document-view';
import type { AppearanceItem, Effect, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { type GraphicStyle, type GraphicStyleFields, graphicStylesOf } from './graphic-styles';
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
  const look = graphicStyleOf(doc, node);
  const hasStroke = !!look.stroke || !!style.stroke;
  return (
    Object.keys(style).every(name => {
      const key = name as keyof GraphicStyleFields;
      if (style[key] === undefined || key === 'appearance' || key === 'groupAppearance') return true;
      if (key === 'strokeWidth' && !hasStroke) return true;
      return isAlike(look[key] ?? STYLE_MATCH_DEFAULTS[key] ?? null, style[key], COMPARABLE[key]);
    }) &&
    isAlike(look.appearance ?? [], style.appearance ?? [], comparableAppearance) &&
    isAlike(look.groupAppearance ?? [], style.groupAppearance ?? [], comparableAppearance)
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
  doc.walk(node => {
    if (node.graphicStyle === styleId && linkedGraphicStyle(doc, node)) linked.push(node);
  });
  return linked;
}

/** The ids of the styles that no object has or looks like. */
export function unusedGraphicStyles(doc: DocumentView): string[] {
  const unused = new Map(graphicStylesOf(doc).map(({ id, style }) => [id, style]));
  doc.walk(node => {
    if (node.type === 'layer') return;
    for (const [id, style] of unused)
      if (node.graphicStyle === id || matchesGraphicStyle(doc, node, style)) unused.delete(id);
  });
  return [...unused.keys()];
}

const COMPARABLE: { [key: string]: ((value: never) => unknown) | undefined } = {
  fill: comparablePaint,
  stroke: comparablePaint,
  effects: comparableEffects,
};

function isAlike<T>(a: T, b: T, comparable?: (value: never) => unknown): boolean {
  if (a === b) return true;
  return comparable ? isEqual(comparable(a as never), comparable(b as never)) : isEqual(a, b);
}

/** A colour counts by what it looks like, not by the swatch that it follows. */
function comparablePaint(paint: Paint | null | undefined): object | null {
  return paint ? without(paint, ['swatchId', 'cmyk', 'mode']) : null;
}

function comparableEffects(effects: readonly Effect[] = []): object[] {
  return effects.map(effect => without(effect, ['id']));
}

function comparableAppearance(items: readonly AppearanceItem[]): object[] {
  return items.map(item => ({
    ...without(item, []),
    fill: comparablePaint(item.fill),
    stroke: comparablePaint(item.stroke),
    effects: comparableEffects(item.effects),
  }));
}

/** The record without some of its fields, and without those that say nothing. */
function without(record: object, keys: readonly string[]): object {
  return Object.fromEntries(
    Object.entries(record).filter(([key, value]) => value !== undefined && !keys.includes(key)),
  );
}
