import { counted } from '../../base/counted';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isLiveNode } from '../../core/live/live-kinds';
import type { App } from '../../shell/app/app';

/** The texts among the selected objects and in their groups. */
export function selectedTexts(editor: Editor): Node[] {
  const { doc } = editor;
  return editor
    .topSelection()
    .flatMap(id => [doc.get(id)!, ...doc.descendants(id)])
    .filter(({ type }) => type === 'text');
}

/**
 * Counts the selected texts, and answers what says that a command on paths has passed over them: beside the shapes that it
 * has changed, nobody would see that a telephone number is missing.
 */
export function textsLeftOut(app: App, editor: Editor): () => void {
  const { doc } = editor;
  // Live groups take part with all that they show.
  const { length } = selectedTexts(editor).filter(
    text => !text.hidden && !doc.ancestors(text.id).some(above => above.hidden || isLiveNode(above)),
  );
  const [stays, them] = length === 1 ? ['stays as it is', 'it'] : ['stay as they are', 'them'];
  return () => {
    if (length)
      app.notify(`${counted(length, 'text')} ${stays}. Type > Create Outlines makes paths of ${them}.`);
  };
}
