import { plug, wrap } from '../../base/plug';
import type { Document } from '../../core/document/document';
import type { StyleFields, TextNode } from '../../core/document/node';
import type { TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToNode, commonOfTargets } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import { paintStyleHooks, type StylePatch } from '../../editing/operations/paint-style-hooks';
import { MIXED, NODE_STYLE_KEYS, styleOverRange } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { eyedropperHooks } from '../../tools/eyedropper/eyedropper-hooks';
import { isThreaded, storyFrames } from '../stories/story-frames';
import { getCharAttrs, setCharAttrs } from './type-attributes';
import { activeTypeSession, selectedTextNodes } from './type-targets';

type PaintKey = keyof TextPaints;
const isPaintKey = (key: string): key is PaintKey => NODE_STYLE_KEYS.includes(key as PaintKey);

/** While text is edited, the paint controls paint the selected characters instead of the whole object. */
export function installPaintRouting(app: App): void {
  const isEdited = (editor: Editor) => editor === app.editor && !!activeTypeSession(app);

  const applyStyle = wrap(paintStyleHooks, 'applyStyle', earlier => (editor, patch, label, coalesce) => {
    const paints = Object.entries(patch).filter(([key]) => isPaintKey(key));
    const session = paints.length && editor === app.editor && activeTypeSession(app);
    if (!session) {
      if (earlier?.(editor, patch, label, coalesce)) return true;
      if (paints.length) paintOtherFrames(editor, Object.fromEntries(paints), label, coalesce ?? null);
      return false;
    }
    const change = () => {
      editor.setStyle(patch as StylePatch & Partial<StyleFields>);
      setCharAttrs(app, Object.fromEntries(paints), { label, coalesce });
    };
    session.change(label, change, coalesce);
    return true;
  });
  const commonStyle = wrap(paintStyleHooks, 'commonStyle', earlier => (editor, key) => {
    if (!isPaintKey(key)) return earlier?.(editor, key);
    if (isEdited(editor)) return getCharAttrs(app)?.[key];
    const answer = earlier?.(editor, key);
    return answer === undefined && hasStyledText(editor) ? commonPaint(editor, key) : answer;
  });
  const eyedropper = plug(eyedropperHooks, {
    // The frames that are selected or clicked get it from the tool.
    apply(editor, style, from) {
      const isOwn = (frame: TextNode) => storyFrames(editor.doc, frame).some(({ id }) => id === from.id);
      const others = otherFrames(editor.doc, selectedTextNodes(editor));
      giveLetters(
        editor.doc,
        others.filter(frame => !isOwn(frame)),
        style,
      );
      return false;
    },
    give({ doc }, style, hit) {
      if (hit.type === 'text') giveLetters(doc, otherFrames(doc, [hit]), style);
      return false;
    },
  });
  app.own(applyStyle, commonStyle, eyedropper);
}

/**
 * Paints the frames that show the same stories as the selected ones. A story is seen in the paints of its first frame, and
 * the controls go by those of any other, so that all have the same.
 */
function paintOtherFrames(editor: Editor, paints: StylePatch, label: string, step: string | null): void {
  const { doc } = editor;
  const others = otherFrames(doc, selectedTextNodes(editor));
  if (!others.length) return;
  changeInStep(doc, label, step, () => {
    for (const frame of others) applyStyleToNode(doc, frame, paints);
  });
}

/** Gives frames what a style says about their letters. */
function giveLetters(doc: Document, frames: readonly TextNode[], style: StylePatch): void {
  const ofLetters = Object.entries(style).filter(([key]) => key === 'char' || isPaintKey(key));
  for (const frame of frames) applyStyleToNode(doc, frame, Object.fromEntries(ofLetters));
}

/** The further frames that show the stories of some. */
function otherFrames(doc: Document, frames: readonly TextNode[]): TextNode[] {
  const known = new Set(frames.map(({ id }) => id));
  const all = new Set(frames.filter(isThreaded).flatMap(frame => storyFrames(doc, frame)));
  return [...all].filter(({ id }) => !known.has(id));
}

/** Whether a target's characters may be painted differently from the target itself. */
function hasStyledText(editor: Editor): boolean {
  const answer = commonOfTargets(
    editor,
    'styled-texts',
    node => node.type === 'text' && (!!node.runs || isThreaded(node)),
  );
  return answer === true || answer === MIXED;
}

function commonPaint(editor: Editor, key: PaintKey): unknown {
  return commonOfTargets(editor, `text-paint:${key}`, node => {
    const value =
      node.type === 'text' ? styleOverRange(node, 0, Math.max(1, node.text.length))[key] : node[key];
    return value ?? null;
  });
}
