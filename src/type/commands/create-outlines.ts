import { frameAngleOf } from '../../core/bounds/frame-angle';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import { insteadOf } from '../../core/document/in-place-of';
import type { AppearanceItem, Effect, GroupNode, Node, TextNode } from '../../core/document/node';
import { makeEffect } from '../../core/live/effect-types';
import { hasPathEffectType, pathEffectDefinition } from '../../core/live/path-effect-registry';
import { groupOutlinesByPaint, outlineStyle, throughText } from '../../core/text/outlines-by-paint';
import { type TextOutlineItem, textOutlineItems } from '../../core/text/text-outlines';
import { placeAbove } from '../../editing/gestures/placement';
import { transactionsEnded } from '../../engines/geometry/results';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { ChosenObjects } from '../../geometry/commands/chosen-objects';
import type { App } from '../../shell/app/app';
import { selectedTextNodes } from '../attributes/type-targets';
import { endEditing } from '../editing/end-editing';
import { removeThreading } from '../stories/edit-threads';
import { isThreaded } from '../stories/story-frames';

/** A group that isn't inserted yet, with all that it holds. */
export interface OutlinedText {
  group: GroupNode;
  descendants: Node[];
}

/**
 * The text as a group of paths that look the same, one for each letter; `isPaintedAsWhole` when a group around it draws
 * lines that work on all letters together.
 */
export async function outlineTextNode(
  node: TextNode,
  { isPaintedAsWhole = false } = {},
): Promise<OutlinedText> {
  const letters = await textOutlineItems(node);
  const { opacity = 1, blendMode = 'normal', effects = [], appearance, opacityMask } = node;
  const parts = joinLetters(letters);
  // Letters of several colours can't be united, nor those with a stack: what is painted alike becomes one path there.
  const keepsPaints = parts.length > 1 || !!appearance;
  const items = isPaintedAsWhole || (keepsPaints && effects.some(isJoint)) ? parts : letters;
  const frameAngle = frameAngleOf(node);
  const group = createGroup([], {
    ...{ opacity, blendMode },
    effects: items === parts ? effects : effects.flatMap(each => (isJoint(each) ? [unite(), each] : each)),
    // Effects bend a turned text along its own lines.
    ...(frameAngle && { frameAngle }),
    ...(appearance && { appearance: appearance.map(item => asOutlined(node, item, items.length > 1)) }),
    ...(opacityMask && { opacityMask }),
  });
  const descendants = fillGroup(group, node, items, items === parts ? frameAngle : 0);
  const isReshaped = appearance && effects.some(({ type }) => hasPathEffectType(type));
  return isReshaped ? withInnerStack(group, descendants) : { group, descendants };
}

type Outlines = Pick<TextOutlineItem, 'contours' | 'fill' | 'stroke' | 'strokeWidth'>;

/** Makes a path of each item in a group, which answers all nodes. */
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

/** Effects on a group leave its own fills and strokes as they are; those on a text reshape them, too. */
function withInnerStack({ appearance, ...group }: GroupNode, descendants: readonly Node[]): OutlinedText {
  const inner = createGroup(group.children, { appearance, parent: group.id });
  const moved = descendants.map(node => (node.parent === group.id ? { ...node, parent: inner.id } : node));
  return { group: { ...group, children: [inner.id] }, descendants: [inner, ...moved] };
}

/** Whether a stack has fills or strokes with effects that reshape what they are drawn along. */
const reshapesItems = ({ appearance }: Node): boolean =>
  !!appearance?.some(({ hidden, effects = [] }) => !hidden && effects.some(reshapes));

const isJoint = ({ type, hidden }: Effect): boolean => !hidden && !!pathEffectDefinition(type)?.joint;

/** Before another effect, has that work on all letters as one. */
const unite = () => makeEffect('pathfinder')!;

const reshapes = ({ type, hidden }: Effect): boolean => !hidden && hasPathEffectType(type);

/** One path for all letters that are painted alike. */
const joinLetters = (letters: readonly TextOutlineItem[]) =>
  groupOutlinesByPaint(letters).map(({ subpaths, ...paints }) => ({ contours: subpaths, ...paints }));

/** A fill or stroke of a stack as texts show it, without brush and profile: paths would be drawn with them. */
function asOutlined(
  text: TextNode,
  { brush: _, brushPressure: __, widthProfile: ___, ...item }: AppearanceItem,
  hasLetters: boolean,
): AppearanceItem {
  const { fill, stroke, effects = [] } = item;
  return {
    ...item,
    // They go on reshaping the whole text, and not each letter by itself.
    ...(hasLetters && effects.some(reshapes) && { effects: [unite(), ...effects] }),
    ...(fill && { fill: throughText(text, fill) }),
    ...(stroke && { stroke: throughText(text, stroke) }),
  };
}

/**
 * Replaces the selected texts by their outlines, and keeps all selected that was so: the next command is often one on
 * texts and paths together. Nothing changes when one of them can't be outlined. With the key of the
 * last undo step it becomes part of that one.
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
  // What was edited while fonts were loading is outlined again.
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
    // Frames of the same threads that stay texts keep what they showed.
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
    chosen.become(chosen.top);
  };
  doc.transact(label, replaceTexts, { coalesce });
}
