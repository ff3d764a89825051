import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { TypeSession } from './type-session';
import './type-input.css';

let shared: HTMLTextAreaElement | null = null;

/** The one invisible field through which keys, input methods and the clipboard reach the text being edited. */
export function ensureTypeInput(app: App): HTMLTextAreaElement {
  if (shared?.isConnected) return shared;
  /** Only a live session hears of events. */
  const toSession =
    <E extends Event>(handle: (session: TypeSession, event: E) => void) =>
    (event: E) => {
      const session = app.typeSession;
      if (session && !session.ended) handle(session, event);
    };
  const input = buildElement('textarea.tq-type-input', {
    rows: 1,
    tabindex: '-1',
    'aria-label': 'Text',
    autocapitalize: 'off',
    autocomplete: 'off',
    autocorrect: 'off',
    spellcheck: 'false',
    // A dialog that closes gives the focus back to where it was, also when it has ended the editing.
    onfocus: () => {
      if (!app.typeSession || app.typeSession.ended) app.canvasHost.focus({ preventScroll: true });
    },
    onbeforeinput: toSession<InputEvent>((session, event) => session.onBeforeInput(event)),
    oninput: toSession<Event>((session, event) => session.onInput(event as InputEvent)),
    oncompositionstart: toSession(session => session.onCompositionStart()),
    oncompositionend: toSession(session => session.onCompositionEnd()),
    oncopy: toSession<ClipboardEvent>((session, event) => session.onCopy(event, false)),
    oncut: toSession<ClipboardEvent>((session, event) => session.onCopy(event, true)),
    onpaste: toSession<ClipboardEvent>((session, event) => session.onPaste(event)),
  });
  // The browser offers to copy and cut only where a field has a selection; the text's own is on the canvas.
  for (const type of ['beforecopy', 'beforecut'])
    input.addEventListener(
      type,
      toSession((_, event) => event.preventDefault()),
    );
  // Whatever is pressed on the canvas, what is typed next belongs to the text.
  app.canvasHost.addEventListener(
    'focus',
    toSession(session => session.focus()),
  );
  app.canvasHost.append(input);
  shared = input;
  return input;
}
