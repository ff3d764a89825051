import { frameAngleOf } from '../../core/bounds/frame-angle';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import { insteadOf } from '../../core/document/in-place-of';
import type { AppearanceItem, Effect, GroupNode, Node, TextNode } from '../../core/document/node';
import { makeEffect } from '../../core/live/effect-types';
import { hasPathEffectType, pathEffectDefinition } from '../../core/live/path-effect-registry';
import { groupOutlinesByPaint, outlineStyle, throughText } from '../../core/text/outlines-by-paint';
import { type TextOutlineItem, textOutlineItems } from '../../core/text/text-outlines';
import { placeAbove } from '../../editing/gestures/placement';
import { transactionsEnded } from '../../editing/operations/results';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { ChosenObjects } from '../../geometry/commands/chosen-objects';
import type { App } from '../../shell/app/app';
import { selectedTextNodes } from '../attributes/type-targets';
import { endEditing } from '../editing/end-editing';
import { removeThreading } from '../stories/edit-threads';
import { isThreaded } from '../stories/story-frames';

/** A new group with its contents, before it is inserted. */
export interface OutlinedText {
  group: GroupNode;
  descendants: Node[];
}

/**
 * Converts a text to a group of paths that look the same, one per letter. Set `isPaintedAsWhole` if a
 * surrounding group has fills or strokes with effects for all letters together.
 */
export async function outlineTextNode(
  node: TextNode,
  { isPaintedAsWhole = false } = {},
): Promise<OutlinedText> {
  const letters = await textOutlineItems(node);
  const { opacity = 1, blendMode = 'normal', effects = [], appearance, opacityMask } = node;
  const parts = joinLetters(letters);
  // Letters with several colors or an appearance can't be united. Those with the same paint become one path
  // instead.
  const keepsPaints = parts.length > 1 || !!appearance;
  const items = isPaintedAsWhole || (keepsPaints && effects.some(isJoint)) ? parts : letters;
  const frameAngle = frameAngleOf(node);
  const group = createGroup([], {
    opacity,
    blendMode,
    effects: items === parts ? effects : effects.flatMap(each => (isJoint(each) ? [unite(), each] : each)),
    // Effects follow the baseline of a rotated text.
    ...(frameAngle && { frameAngle }),
    ...(appearance && { appearance: appearance.map(item => asOutlined(node, item, items.length > 1)) }),
    ...(opacityMask && { opacityMask }),
  });
  const descendants = fillGroup(group, node, items, items === parts ? frameAngle : 0);
  const isReshaped = appearance && effects.some(({ type }) => hasPathEffectType(type));
  return isReshaped ? withInnerStack(group, descendants) : { group, descendants };
}

type Outlines = Pick<TextOutlineItem, 'contours' | 'fill' | 'stroke' | 'strokeWidth'>;

/** Adds a path for each item to a group. Returns all new nodes. */
function fillGroup(group: GroupNode, text: TextNode, items: readonly Outlines[], frameAngle: number): Node[] {
  const descendants: Node[] = [];
  let outlinesBefore = 0;
  for (const item of items) {
    const style = outlineStyle(text, item);
    const [contour, ...others] = item.contours;
    const own = {
      parent: group.id,
      ...(text.effects?.length && outlinesBefore && { outlinesBefore }),
      ...(frameAngle && { frameAngle }),
    };
    outlinesBefore += item.contours.length;
    if (!others.length) {
      const path = createPath(contour.anchors, contour.closed, style, own);
      descendants.push(path);
      group.children.push(path.id);
      continue;
    }
    const compound = createCompound([], style, own);
    for (const { anchors, closed } of item.contours) {
      const path = createPath(
        anchors,
        closed,
        { ...style, fill: null, stroke: null },
        { parent: compound.id },
      );
      descendants.push(path);
      compound.children.push(path.id);
    }
    descendants.push(compound);
    group.children.push(compound.id);
  }
  return descendants;
}

/**
 * Moves the appearance to an inner group. Effects of a group don't change its own fills and strokes, but
 * those of a text do.
 */
function withInnerStack({ appearance, ...group }: GroupNode, descendants: readonly Node[]): OutlinedText {
  const inner = createGroup(group.children, { appearance, parent: group.id });
  const moved = descendants.map(node => (node.parent === group.id ? { ...node, parent: inner.id } : node));
  return { group: { ...group, children: [inner.id] }, descendants: [inner, ...moved] };
}

/** Whether a node has visible fills or strokes with effects that change their shape. */
const reshapesItems = ({ appearance }: Node): boolean =>
  !!appearance?.some(({ hidden, effects = [] }) => !hidden && effects.some(reshapes));

const isJoint = ({ type, hidden }: Effect): boolean => !hidden && !!pathEffectDefinition(type)?.joint;

/** Unites all letters before another effect is applied to them. */
const unite = () => makeEffect('pathfinder')!;

const reshapes = ({ type, hidden }: Effect): boolean => !hidden && hasPathEffectType(type);

/** Creates one path for all letters with the same paint. */
const joinLetters = (letters: readonly TextOutlineItem[]) =>
  groupOutlinesByPaint(letters).map(({ subpaths, ...paints }) => ({ contours: subpaths, ...paints }));

/** Returns a fill or stroke as text shows it. Texts ignore brushes and width profiles, but paths wouldn't. */
function asOutlined(
  text: TextNode,
  { brush: _, brushPressure: __, widthProfile: ___, ...item }: AppearanceItem,
  hasLetters: boolean,
): AppearanceItem {
  const { fill, stroke, effects = [] } = item;
  return {
    ...item,
    // Their effects apply to the whole text, not to each letter.
    ...(hasLetters && effects.some(reshapes) && { effects: [unite(), ...effects] }),
    ...(fill && { fill: throughText(text, fill) }),
    ...(stroke && { stroke: throughText(text, stroke) }),
  };
}

/**
 * Replaces the selected texts with outlines and selects these. Changes nothing if one of them can't be
 * outlined. With `coalesce`, the change joins the last undo step with this key.
 */
export async function createOutlines(
  app: App,
  { label = 'Create Outlines', coalesce }: { label?: string; coalesce?: string } = {},
): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  endEditing(app);
  const ids = selectedTextNodes(editor).map(({ id }) => id);
  if (!ids.length) return;
  const chosen = new ChosenObjects(editor);
  await app.textFontsReady?.(doc);
  const outlined = new Map<string, { layout: TextLayout; outlines: OutlinedText }>();
  // Texts that were edited while fonts were loading are outlined again.
  for (let stale = ids; stale.length; ) {
    for (const id of stale) {
      const text = doc.get(id);
      if (text?.type !== 'text') continue;
      const outlines = await outlineTextNode(text, {
        isPaintedAsWhole: doc.ancestors(id).some(each => reshapesItems(each) || each.effects?.some(isJoint)),
      });
      outlined.set(id, { outlines, layout: layoutText(text) });
    }
    await transactionsEnded(doc);
    stale = [...outlined].flatMap(([id, { layout }]) => {
      const text = doc.get(id);
      return text?.type === 'text' && layoutText(text) !== layout ? [id] : [];
    });
  }
  if (coalesce) doc.continueStep(coalesce);
  const replaceTexts = () => {
    // Other frames of these threads keep their visible text.
    removeThreading(
      doc,
      [...outlined.keys()].filter(id => isThreaded(doc.get(id))),
    );
    for (const [id, { outlines }] of outlined) {
      const place = placeAbove(doc, id, new Set([id]));
      const text = doc.get(id);
      if (!place || !text) continue;
      const { node, descendants } = insteadOf(text, {
        node: outlines.group,
        descendants: outlines.descendants,
      });
      doc.remove(id);
      doc.insert(node, place.parentId, place.index - 1, descendants);
    }
    chosen.become([...outlined.keys()].filter(id => doc.has(id)));
  };
  doc.transact(label, replaceTexts, { coalesce });
}
