import { pluralCount } from '../../base/plural-count';
import { UserError } from '../../base/user-error';
import {
  appearanceItemPaint,
  appearanceStrokeProps,
  effectiveAppearance,
  normalizeAppearance,
} from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import { changeEverywhere } from '../../core/document/document-view';
import type { AppearanceItem, Node, NodePatch, StyleFields } from '../../core/document/node';
import { paintedMembers } from '../../core/document/painted-members';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToNode } from '../../editing/operations/apply-paint';
import { groupPaints, type StylePatch } from '../../editing/operations/paint-style-hooks';
import { tellPanelEdit } from '../../editing/operations/panel-edits';
import { modeEffects } from '../../geometry/commands/compound-shape';
import type { App } from '../../shell/app/app';
import { effectTargets } from '../appearance/effect-places';
import { type GraphicStyleFields, graphicStylesOf, setGraphicStyles } from './graphic-styles';
import { keepPaintPlaces } from './keep-paint-places';
import { linkedObjectsOf } from './match-graphic-style';
import { graphicStyleOf, mergeGraphicStyles } from './read-graphic-style';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether graphic styles replace the colors of individual characters. */
    graphicStylesOverrideCharColor: boolean;
  }
}
declarePreferences({ graphicStylesOverrideCharColor: true });

/** The stroke attributes that a style resets unless it defines them. */
const BLANK_STYLE_STROKE_FIELDS: StylePatch = {
  strokeCap: 'butt',
  strokeJoin: 'miter',
  miterLimit: 10,
  strokeAlign: 'center',
  dash: [],
  dashOffset: 0,
  dashAlign: undefined,
  arrowStart: null,
  arrowEnd: null,
  brush: undefined,
  brushPressure: undefined,
  widthProfile: undefined,
  appearance: undefined,
};

export interface ApplyStyleOptions {
  /** The id of the style that the objects are linked to. */
  styleId?: string;
  /** Whether texts keep the colors of their characters. The paints of the style are then placed beneath. */
  keepCharColor?: boolean;
  /** Whether gradients and patterns keep their position on each object. */
  keepPlaces?: boolean;
}

/** Applies the appearance of a style to objects. Must run inside a transaction. */
function applyGraphicStyleFields(
  doc: Document,
  nodes: readonly Node[],
  style: GraphicStyleFields,
  { styleId, keepCharColor = false, keepPlaces = false }: ApplyStyleOptions = {},
): void {
  const { effects = [], opacity = 1, blendMode = 'normal', groupAppearance, ...paints } = style;
  const leaf: StylePatch = { ...BLANK_STYLE_STROKE_FIELDS, ...paints };
  const whole: StylePatch = { effects, opacity, blendMode, graphicStyle: styleId };
  const restyle = (node: Node, patch: StylePatch): void =>
    applyStyleToNode(doc, node, keepPlaces ? keepPaintPlaces(patch, node) : patch);
  for (const node of nodes) {
    if (node.type === 'group') {
      const effects = [...modeEffects(node), ...(whole.effects ?? [])];
      restyleContents(doc, node, leaf, restyle);
      doc.update(node.id, { ...whole, effects, appearance: groupAppearance } as NodePatch);
    } else if (node.type === 'image') doc.update(node.id, whole as NodePatch);
    else if (node.type === 'text' && keepCharColor)
      doc.update(node.id, { ...whole, ...beneathCharacters(node, paints) } as NodePatch);
    else restyle(node, { ...leaf, ...whole });
  }
}

/** Applies a style to the selected objects and to new artwork. */
export function applyGraphicStyle(editor: Editor, style: GraphicStyleFields, styleId?: string): void {
  const label = 'Apply Graphic Style';
  // For styles of the document, recorded actions only need the id.
  tellPanelEdit(editor, 'graphicStyle', styleId ? { graphicStyle: styleId } : style, label);
  const { doc, prefs } = editor;
  const targets = effectTargets(editor);
  if (!targets.length) {
    takeAsCurrentStyle(editor, style);
    return;
  }
  const keepCharColor = !prefs.get('graphicStylesOverrideCharColor');
  doc.transact(label, () => {
    takeAsCurrentStyle(editor, style);
    applyGraphicStyleFields(doc, targets, style, { styleId, keepCharColor });
  });
}

/** Repeats a recorded step: applies a style of the document or an unnamed appearance. */
export function reapplyGraphicStyle(editor: Editor, { graphicStyle, ...look }: NodePatch): void {
  if (!graphicStyle) {
    applyGraphicStyle(editor, look as GraphicStyleFields);
    return;
  }
  const own = graphicStylesOf(editor.doc).find(({ id }) => id === graphicStyle);
  if (!own) throw new UserError('This document does not have the graphic style.');
  applyGraphicStyle(editor, own.style, own.id);
}

/**
 * Adds a style to the existing appearance of the selected objects, or of new artwork if nothing is selected.
 */
export function addGraphicStyle(editor: Editor, style: GraphicStyleFields): void {
  const { doc, prefs } = editor;
  const targets = effectTargets(editor);
  if (!targets.length) {
    takeAsCurrentStyle(editor, mergeGraphicStyles([editor.style, style]));
    return;
  }
  const keepCharColor = !prefs.get('graphicStylesOverrideCharColor');
  doc.transact('Add Graphic Style', () => {
    for (const node of targets) {
      const merged = mergeGraphicStyles([graphicStyleOf(doc, node), style]);
      applyGraphicStyleFields(doc, [node], merged, { keepCharColor });
    }
  });
}

/** Redefines a style from the first selected object and updates all linked objects. */
export function redefineGraphicStyle(app: App, styleId: string): void {
  const { editor } = app;
  const source = editor && effectTargets(editor)[0];
  if (!editor || !source) return;
  const { doc } = editor;
  const styles = graphicStylesOf(doc);
  const redefined = styles.find(({ id }) => id === styleId);
  if (!redefined) return;
  const style = graphicStyleOf(doc, source);
  let count = 0;
  doc.transact('Redefine Graphic Style', () => {
    // Linked objects are identified by their old appearance, so they must be updated before the style.
    changeEverywhere(doc, piece => {
      const followers = linkedObjectsOf(piece, styleId).filter(({ id }) => id !== source.id);
      applyGraphicStyleFields(piece, followers, style, { styleId, keepPlaces: true });
      count += followers.length;
    });
    setGraphicStyles(
      doc,
      styles.map(each => (each === redefined ? { ...each, style } : each)),
    );
    doc.update(source.id, { graphicStyle: styleId });
  });
  const others = count ? ` and ${pluralCount(count, 'linked object')}` : '';
  app.notify(`Redefined "${redefined.name}"${others}.`, { polite: true });
}

function restyleContents(
  doc: Document,
  group: Node,
  patch: StylePatch,
  restyle: (node: Node, patch: StylePatch) => void,
): void {
  if (groupPaints.values?.(doc, group, 'fill')) restyle(group, patch);
  else
    for (const child of paintedMembers(doc, group)) {
      if (child.type === 'group') restyleContents(doc, child, patch, restyle);
      else restyle(child, patch);
    }
}

function takeAsCurrentStyle(editor: Editor, { groupAppearance: _, ...style }: GraphicStyleFields): void {
  editor.setStyle({ ...BLANK_STYLE_STROKE_FIELDS, ...style } as Partial<StyleFields>);
}

/** Converts the paints of a style to items beneath the characters of a text. */
function beneathCharacters(text: Node, style: GraphicStyleFields): NodePatch {
  const path = { ...style, type: 'path' } as unknown as Node;
  const items = effectiveAppearance(path).flatMap((item): AppearanceItem | [] => {
    const paint = appearanceItemPaint(path, item);
    if (!paint || item.type === 'contents') return [];
    const { base: _, ...plain } = item;
    if (item.type === 'fill') return { ...plain, fill: paint };
    const stroke = appearanceStrokeProps(path, item);
    return Number(stroke.strokeWidth) > 0 ? ({ ...plain, ...stroke, stroke: paint } as AppearanceItem) : [];
  });
  return normalizeAppearance(text, [...items, { type: 'contents' }]);
}
