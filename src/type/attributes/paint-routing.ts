import { wrap } from '../../base/plug';
import type { StyleFields } from '../../core/document/node';
import type { TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { commonOfTargets } from '../../editing/operations/apply-paint';
import { lettersOf } from '../../editing/operations/change-each';
import {
  changedLook,
  type Look,
  paintStyleHooks,
  type StylePatch,
  sharedPaints,
} from '../../editing/operations/paint-style-hooks';
import { MIXED, NODE_STYLE_KEYS, styleOverRange } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { isThreaded, storyFrames } from '../stories/story-frames';
import { changeCharAttrs, getCharAttrs, getCharStyles, setCharAttrs } from './type-attributes';
import { activeTypeSession } from './type-targets';

type PaintKey = keyof TextPaints;
const isPaintKey = (key: string): key is PaintKey => NODE_STYLE_KEYS.includes(key as PaintKey);

/** While text is edited, paint controls apply to the selected characters instead of the whole object. */
export function installPaintRouting(app: App): void {
  const isEdited = (editor: Editor) => editor === app.editor && !!activeTypeSession(app);

  const applyStyle = wrap(paintStyleHooks, 'applyStyle', earlier => (editor, patch, label, coalesce) => {
    const paints = Object.entries(patch).filter(([key]) => isPaintKey(key));
    const session = paints.length && editor === app.editor && activeTypeSession(app);
    if (!session) return !!earlier?.(editor, patch, label, coalesce);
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
  const changeEach = wrap(paintStyleHooks, 'changeEach', earlier => (editor, change, label, coalesce) => {
    const ofLetters = lettersOf(change);
    if (!Object.keys(ofLetters).length || !isEdited(editor))
      return !!earlier?.(editor, change, label, coalesce);
    changeCharAttrs(app, style => changedLook(style as Look, ofLetters) as TextPaints, { label, coalesce });
    return true;
  });
  const eachValue = wrap(
    paintStyleHooks,
    'eachValue',
    earlier => (editor, key) =>
      isPaintKey(key) && isEdited(editor)
        ? getCharStyles(app).map(style => style[key] ?? null)
        : earlier?.(editor, key),
  );
  const sharing = wrap(
    sharedPaints,
    'sharing',
    () => (doc, text) => (isThreaded(text) ? storyFrames(doc, text).filter(({ id }) => id !== text.id) : []),
  );
  app.own(applyStyle, commonStyle, changeEach, eachValue, sharing);
}

/** Whether a selected text may have characters with other paints than its own. */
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
