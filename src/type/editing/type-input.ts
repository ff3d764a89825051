import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { TypeSession } from './type-session';
import './type-input.css';

let typeInput: HTMLTextAreaElement | null = null;

/** Returns the invisible field that receives keys, input methods, and clipboard events for the text. */
export function ensureTypeInput(app: App): HTMLTextAreaElement {
  if (typeInput?.isConnected) return typeInput;
  /** Calls a handler only while text is being edited. */
  const toSession =
    <E extends Event>(handle: (session: TypeSession, event: E) => void) =>
    (event: E) => {
      if (app.typeSession) handle(app.typeSession, event);
    };
  const input = buildElement('textarea.tq-type-input', {
    rows: 1,
    tabindex: '-1',
    'aria-label': 'Text',
    autocapitalize: 'off',
    autocomplete: 'off',
    autocorrect: 'off',
    spellcheck: 'false',
    // A closing dialog returns the focus to this field, even if it has ended text editing.
    onfocus: () => {
      if (!app.typeSession) app.canvasHost.focus({ preventScroll: true });
    },
    onbeforeinput: toSession<InputEvent>((session, event) => session.onBeforeInput(event)),
    oninput: toSession<Event>((session, event) => session.onInput(event as InputEvent)),
    oncompositionstart: toSession(session => session.onCompositionStart()),
    oncompositionend: toSession(session => session.onCompositionEnd()),
    oncopy: toSession<ClipboardEvent>((session, event) => session.onCopy(event, false)),
    oncut: toSession<ClipboardEvent>((session, event) => session.onCopy(event, true)),
    onpaste: toSession<ClipboardEvent>((session, event) => session.onPaste(event)),
  });
  // Browsers only offer Copy and Cut if the field has a selection. The text's own selection is on the canvas.
  for (const type of ['beforecopy', 'beforecut'])
    input.addEventListener(
      type,
      toSession((_, event) => event.preventDefault()),
    );
  // After a click on the canvas, typing continues in the text.
  app.canvasHost.addEventListener(
    'focus',
    toSession(session => session.focus()),
  );
  app.canvasHost.append(input);
  typeInput = input;
  return input;
}
