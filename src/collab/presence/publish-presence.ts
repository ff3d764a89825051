import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';

const MAX_SELECTION = 100;

/** Shares the user's pointer, selection and visible area with the other participants. */
export function publishPresence(app: App): void {
  const collab = app.collab!;
  const ofEditor = ({ selection, view }: Editor) => ({
    selection: [...selection].slice(0, MAX_SELECTION),
    view: view.visibleRect(),
    commenting: app.toolId === 'comment' ? (true as const) : undefined,
  });
  eachEditor(app, editor => {
    const session = () => collab.sessionOf(editor);
    editor.on('selection', () => session()?.setLocalState({ selection: ofEditor(editor).selection }));
    editor.on('view', () => {
      if (!session()) return;
      session()!.setLocalState({ view: ofEditor(editor).view });
      collab.viewMoved(editor);
    });
  });
  collab.on('change', editor => collab.sessionOf(editor)?.setLocalState(ofEditor(editor)));
  app.on('tool', () => {
    if (app.editor) collab.sessionOf(app.editor)?.setLocalState(ofEditor(app.editor));
  });
  app.on('complete', () => {
    const listening = { signal: app.ended };
    const point = (event: PointerEvent): void => {
      const session = event.pointerType !== 'touch' && collab.sessionOf(app.editor);
      if (session) session.setLocalState({ cursor: app.eventToDoc(event) });
    };
    const leave = () => collab.sessionOf(app.editor)?.setLocalState({ cursor: undefined });
    app.canvasHost.addEventListener('pointermove', point, listening);
    app.canvasHost.addEventListener('pointerleave', leave, listening);
  });
}
