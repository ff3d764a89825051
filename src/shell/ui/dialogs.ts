import { clamp } from '../../base/numbers';
import type { Rect } from '../../core/geometry/types';
import { buildElement } from './build-element';
import { type ConfirmOptions, type DialogButton, type DialogOptions, dialogHooks } from './dialog-types';
import { moveByHeader } from './move-by-header';
import { keepNoticesInReach } from './notices/notices';
import { iconButton } from './small-controls';
import { isTouchScreen } from './touch-screen';
import './dialogs.css';

/** From the first to the topmost one. */
const openDialogs: HTMLDialogElement[] = [];
let count = 0;
/** Between a dialog and what it keeps clear of, which may grow a little, and between it and the window's edge. */
const AWAY = 40;
const EDGE = 16;

/** Shows a modal dialog; resolves once it has closed, to its button's value or to nothing. */
export function showDialog(options: DialogOptions): Promise<unknown> {
  return dialogHooks.open ? dialogHooks.open(options, buildDialog) : buildDialog(options);
}

/** Shows a dialog without asking the hooks, which themselves end here. */
function buildDialog(options: DialogOptions): Promise<unknown> {
  const { title, body, buttons = [], className = '' } = options;
  const id = `dlg-${++count}`;
  let result: unknown;

  const close = (value?: unknown): void => {
    // Closing is told a moment later; until then nobody takes the answer back.
    if (!dialog.open) return;
    result = value;
    dialog.close();
  };
  const header = buildElement(
    'div.dialog-header',
    buildElement('h2.dialog-title', { id: `${id}-title` }, title),
    iconButton('x', 'Close', () => close()),
  );
  const content = buildElement('div.dialog-body', { id: `${id}-body` }, body);
  // A message is read out as a whole, while a form is gone through field by field.
  const describedBy = options.describedBy ?? (className === 'message' ? content.id : null);
  const footer = buttons.length
    ? buildElement(
        'div.dialog-footer',
        buttons.map(button => footerButton(button, close)),
      )
    : null;
  const dialog = buildElement(
    'dialog',
    {
      class: `dialog ${className}`.trim(),
      'aria-labelledby': `${id}-title`,
      'aria-describedby': describedBy,
      onkeydown: event => pressPrimary(event, footer),
    },
    header,
    content,
    footer,
  );
  dialog.addEventListener('cancel', event => {
    // A file field inside sends an event of the same name when its picker is dismissed.
    if (event.target !== dialog) return;
    event.preventDefault();
    close();
  });
  moveByHeader(dialog, header);

  document.body.append(dialog);
  dialog.showModal();
  if (options.beside) {
    dialog.classList.add('clear');
    keepClearOf(dialog, options.beside());
  }
  openDialogs.push(dialog);
  keepNoticesInReach();
  const first = options.initialFocus?.() ?? firstField(content) ?? primaryButton(footer);
  // The keyboard of a touch screen would cover all other fields. Enter on a keyboard beside it still answers.
  const covers = isTouchScreen() && holdsText(first) && content.querySelectorAll('input, select').length > 1;
  focusFirst(covers ? primaryButton(footer) : first);
  const closed = new Promise<unknown>(resolve => {
    dialog.addEventListener('close', () => {
      openDialogs.splice(openDialogs.indexOf(dialog), 1);
      keepNoticesInReach();
      options.onClose?.(result);
      dialog.remove();
      resolve(result);
    });
  });
  options.onOpen?.({ dialog, close, footer, content });
  return closed;
}

/** Asks yes or no: true, false, the extra button's value, or nothing when it was dismissed. */
export function confirmDialog(options: ConfirmOptions): Promise<unknown> {
  const { title, message, okLabel = 'OK', cancelLabel = 'Cancel', danger = false, extra } = options;
  const buttons: DialogButton[] = [
    { label: cancelLabel, value: false },
    // Enter must not confirm what can't be taken back.
    { label: okLabel, value: true, primary: !danger, danger },
  ];
  if (extra) buttons.unshift({ ...extra, left: true });
  return showDialog({ title, body: buildElement('p', message), buttons, className: 'message' });
}

export function alertDialog({ title, message }: { title: string; message: string }): Promise<unknown> {
  const buttons = [{ label: 'OK', value: true, primary: true }];
  return showDialog({ title, body: buildElement('p', message), buttons, className: 'message' });
}

/** Cancels every open dialog, the topmost first; answers whether there was any. Waits a second at most. */
export async function closeOpenDialogs(): Promise<boolean> {
  const dialogs = openDialogs.toReversed();
  if (!dialogs.length) return false;
  const closed = dialogs.map(
    dialog => new Promise(resolve => dialog.addEventListener('close', resolve, { once: true })),
  );
  for (const dialog of dialogs) dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  await Promise.race([Promise.all(closed), new Promise(resolve => setTimeout(resolve, 1000))]);
  await new Promise(resolve => setTimeout(resolve));
  return true;
}

/** Puts a dialog where it covers least of a part of the window, as near to it as there is room. */
function keepClearOf(dialog: HTMLElement, part: Rect | null): void {
  if (!part || window.innerWidth <= 760) return;
  const { offsetWidth: w, offsetHeight: h } = dialog;
  const [middle, center] = [part.y + (part.h - h) / 2, part.x + (part.w - w) / 2];
  const places = [
    [part.x + part.w + AWAY, middle],
    [part.x - AWAY - w, middle],
    [center, part.y + part.h + AWAY],
    [center, part.y - AWAY - h],
  ].map(([x, y]) => {
    const left = clamp(x!, EDGE, Math.max(EDGE, window.innerWidth - EDGE - w));
    const top = clamp(y!, EDGE, Math.max(EDGE, window.innerHeight - EDGE - h));
    const covered =
      Math.max(0, Math.min(left + w, part.x + part.w) - Math.max(left, part.x)) *
      Math.max(0, Math.min(top + h, part.y + part.h) - Math.max(top, part.y));
    return { left, top, covered };
  });
  const least = Math.min(...places.map(({ covered }) => covered));
  const { left, top } = places.find(({ covered }) => covered === least)!;
  Object.assign(dialog.style, { margin: '0', left: `${left}px`, top: `${top}px` });
}

function footerButton(button: DialogButton, close: (value?: unknown) => void): HTMLButtonElement {
  let checking = false;
  const press = async (): Promise<void> => {
    if (checking) return;
    checking = true;
    try {
      if (button.validate && (await button.validate()) !== true) return;
      close(typeof button.value === 'function' ? button.value() : button.value);
    } finally {
      checking = false;
    }
  };
  const kinds = [button.primary && 'primary', button.danger && 'danger', button.left && 'left'];
  return buildElement(
    'button',
    {
      type: 'button',
      class: ['btn', ...kinds.filter(Boolean)].join(' '),
      disabled: button.disabled,
      onclick: press,
    },
    button.label,
  );
}

/**
 * Keys stay in the dialog. Enter presses the default button, where it has no meaning of its own, as on a tab, which is
 * chosen once it has the focus.
 */
function pressPrimary(event: KeyboardEvent, footer: HTMLElement | null): void {
  event.stopPropagation();
  const focus = event.target as HTMLElement;
  if (
    event.key !== 'Enter' ||
    event.isComposing ||
    focus.closest('textarea, button:not([role="radio"], [role="tab"]), summary, a[href]')
  )
    return;
  const button = primaryButton(footer);
  if (!button || button.disabled) return;
  event.preventDefault();
  // What was typed last counts.
  if (focus instanceof HTMLInputElement) focus.dispatchEvent(new Event('change', { bubbles: true }));
  button.click();
}

function primaryButton(footer: HTMLElement | null): HTMLButtonElement | null {
  return footer?.querySelector<HTMLButtonElement>('.primary') ?? null;
}

function firstField(content: HTMLElement): HTMLElement | null {
  const field = content.querySelector<HTMLElement>(
    ':is(input:not([type="hidden"]), select, textarea, button):not(:disabled, [tabindex="-1"])',
  );
  if (!(field instanceof HTMLInputElement) || field.type !== 'radio') return field;
  return content.querySelector<HTMLElement>(`input[name="${CSS.escape(field.name)}"]:checked`) ?? field;
}

function focusFirst(element: HTMLElement | null | undefined): void {
  element?.focus();
  if (holdsText(element)) element.select();
}

function holdsText(
  element: HTMLElement | null | undefined,
): element is HTMLInputElement | HTMLTextAreaElement {
  return (
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLInputElement && !/^(checkbox|radio|range|color|file|button)$/.test(element.type))
  );
}
