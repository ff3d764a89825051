import type { TextStyle } from '../../../core/document/text-types';
import type { App } from '../../../shell/app/app';
import { answerFields, isLike } from '../../../shell/ui/recorded-answer';
import { assignNewStyle, isCaretTarget, restyleNewType, syncDefaultsWithNormal } from '../apply-style';
import { draftStyle } from '../edit-styles';
import { styleTargets, tellSession } from '../style-targets';
import { documentStyles, findStyle, NORMAL, STYLE_KINDS, type StyleKind } from '../text-styles';
import { StyleEdit } from './style-edit';
import { styleForm } from './style-form';

/** Creates a style from the targeted text and opens its options before it is added. */
export function newStyleWithOptions(app: App, kind: StyleKind): Promise<boolean> {
  if (!app.editor) return Promise.resolve(false);
  const applyNew = styleTargets(app).mode !== 'defaults';
  return openOptions(app, kind, draftStyle(app, kind), { isNew: true, applyNew });
}

/** Opens the options of a style with a preview. Returns whether the changes were kept. */
export async function styleOptionsDialog(app: App, kind: StyleKind, id: string): Promise<boolean> {
  const style = app.editor && findStyle(documentStyles(app.editor.doc)[kind], id);
  return !!style && openOptions(app, kind, style, { isNew: false, applyNew: false });
}

async function openOptions(
  app: App,
  kind: StyleKind,
  style: TextStyle,
  { isNew, applyNew }: { isNew: boolean; applyNew: boolean },
): Promise<boolean> {
  const { doc } = app.editor!;
  const { one } = STYLE_KINDS[kind];
  // At a caret, there is no text for the preview yet.
  const atCaret = isCaretTarget(styleTargets(app), kind);
  const assign = (made: TextStyle) => assignNewStyle(app, kind, made);
  const label = isNew ? `New ${one}` : `${one} Options`;
  const edit = new StyleEdit(doc, kind, style, label, applyNew && !atCaret ? assign : undefined);
  const form = styleForm(app, edit);
  try {
    const answer = () => {
      const { name, basedOn, attrs } = edit.style;
      return { name, basedOn, attrs };
    };
    const kept = (await app.dialogs.open({
      title: `${one} Options`,
      body: form.el,
      preview: form.preview,
      className: 'style-options',
      hasPreview: true,
      initialFocus: () => form.name,
      fields: answerFields(answer(), {
        name: { label: 'Name' },
        basedOn: {
          label: 'Based On',
          accepts: id => !id || !!findStyle(documentStyles(doc)[kind], String(id)),
        },
        attrs: { label: 'Attributes', accepts: attrs => isLike(attrs, {}) },
      }),
      buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: answer, validate: form.validate }],
    })) as Partial<TextStyle> | undefined;
    if (!kept) return false;
    edit.update(kept);
    const now = edit.keep();
    if (applyNew && atCaret) assign(edit.style);
    if (style.id === NORMAL) syncDefaultsWithNormal(app, now, kind);
    else restyleNewType(app, edit.lists, now);
    return true;
  } finally {
    edit.end();
    tellSession(app);
  }
}
