import { plug, wrap } from '../../base/plug';
import type { StyleFields } from '../../core/document/node';
import type { TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import {
  changedLook,
  type Look,
  lettersOf,
  type PaintStyleHook,
  paintStyleHooks,
  type StylePatch,
  sharedPaints,
} from '../../editing/operations/paint-style-hooks';
import { NODE_STYLE_KEYS } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { isThreaded, storyFrames } from '../stories/story-frames';
import { changeCharAttrs, getCharAttrs, getCharStyles, setCharAttrs } from './type-attributes';
import { activeTypeSession } from './type-targets';

type PaintKey = keyof TextPaints;
const isPaintKey = (key: string): key is PaintKey => NODE_STYLE_KEYS.includes(key as PaintKey);

/** While text is edited, paint controls apply to the selected characters instead of the whole object. */
export function installPaintRouting(app: App): void {
  const isEdited = (editor: Editor) => editor === app.editor && !!activeTypeSession(app);
  const letters: PaintStyleHook = {
    of: 'letters',
    applyStyle(editor, patch, label, coalesce) {
      const paints = Object.entries(patch).filter(([key]) => isPaintKey(key));
      const session = paints.length && editor === app.editor && activeTypeSession(app);
      if (!session) return false;
      const change = () => {
        editor.setStyle(patch as StylePatch & Partial<StyleFields>);
        setCharAttrs(app, Object.fromEntries(paints), { label, coalesce });
      };
      session.change(label, change, coalesce);
      return true;
    },
    commonStyle: (editor, key) =>
      isPaintKey(key) && isEdited(editor) ? getCharAttrs(app)?.[key] : undefined,
    changeEach(editor, change, label, coalesce) {
      const ofLetters = lettersOf(change);
      if (!Object.keys(ofLetters).length || !isEdited(editor)) return false;
      changeCharAttrs(app, style => changedLook(style as Look, ofLetters) as TextPaints, { label, coalesce });
      return true;
    },
    eachValue: (editor, key) =>
      isPaintKey(key) && isEdited(editor) ? getCharStyles(app).map(style => style[key] ?? null) : undefined,
  };
  app.own(
    plug(paintStyleHooks, letters),
    wrap(
      sharedPaints,
      'sharing',
      () => (doc, text) =>
        isThreaded(text) ? storyFrames(doc, text).filter(({ id }) => id !== text.id) : [],
    ),
  );
}
