import { nextTask } from '../../base/time-slices';
import { buildElement } from './build-element';
import { type ConfirmOptions, type DialogButton, type DialogOptions, dialogHooks } from './dialog-types';
import { moveByHeader } from './move-by-header';
import { keepNoticesInReach } from './notices/notices';
import { iconButton } from './small-controls';
import { isTouchScreen } from './touch-screen';
import './dialogs.css';

/** All open dialogs, the topmost last. */
const openDialogs: HTMLDialogElement[] = [];
let count = 0;

/** Opens a modal dialog. Resolves to the value of the button that closed it, or to undefined. */
export function showDialog(options: DialogOptions): Promise<unknown> {
  return dialogHooks.open ? dialogHooks.open(options, buildDialog) : buildDialog(options);
}

/** Opens a dialog without calling the hooks. */
function buildDialog(options: DialogOptions): Promise<unknown> {
  const { title, body, buttons = [], className = '' } = options;
  const id = `dlg-${++count}`;
  let result: unknown;

  const close = (value?: unknown): void => {
    if (!dialog.open) return;
    result = value;
    dialog.close();
    // The browser's own `close` event comes after keys that are already waiting. These must find the answer.
    dialog.dispatchEvent(new Event('close'));
  };
  const header = buildElement(
    'div.dialog-header',
    buildElement('h2.dialog-title', { id: `${id}-title` }, title),
    iconButton('x', 'Close', () => close()),
  );
  const content = buildElement('div.dialog-body', { id: `${id}-body` }, body);
  // Screen readers read a message as a whole, but a form field by field.
  const describedBy = options.describedBy ?? (className === 'message' ? content.id : null);
  const footer = buttons.length
    ? buildElement(
        'div.dialog-footer',
        options.preview,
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
    // `cancel` events of file fields inside the dialog bubble up to here.
    if (event.target !== dialog) return;
    event.preventDefault();
    close();
  });
  moveByHeader(dialog, header);

  document.body.append(dialog);
  dialog.showModal();
  dialog.classList.toggle('has-preview', !!options.hasPreview);
  openDialogs.push(dialog);
  keepNoticesInReach();
  const first = options.initialFocus?.() ?? firstField(content) ?? primaryButton(footer);
  // On touch screens, focusing a text field opens the keyboard, which would cover the other fields.
  const covers = isTouchScreen() && holdsText(first) && content.querySelectorAll('input, select').length > 1;
  focusFirst(covers ? primaryButton(footer) : first);
  const closed = new Promise<unknown>(resolve => {
    const end = (): void => {
      openDialogs.splice(openDialogs.indexOf(dialog), 1);
      keepNoticesInReach();
      options.onClose?.(result);
      dialog.remove();
      resolve(result);
    };
    dialog.addEventListener('close', end, { once: true });
  });
  options.onOpen?.({ dialog, close, footer, content });
  return closed;
}

/**
 * Asks a yes/no question. Resolves to true, false, the value of the extra button, or undefined if dismissed.
 */
export function confirmDialog(options: ConfirmOptions): Promise<unknown> {
  const { title, message, okLabel = 'OK', cancelLabel = 'Cancel', danger = false, extra } = options;
  const buttons: DialogButton[] = [
    { label: cancelLabel, value: false },
    // Enter must not confirm dangerous actions.
    { label: okLabel, value: true, primary: !danger, danger },
  ];
  if (extra) buttons.unshift({ ...extra, left: true });
  return showDialog({ title, body: buildElement('p', message), buttons, className: 'message' });
}

export function alertDialog({ title, message }: { title: string; message: string }): Promise<unknown> {
  const buttons = [{ label: 'OK', value: true, primary: true }];
  return showDialog({ title, body: buildElement('p', message), buttons, className: 'message' });
}

/** Cancels all open dialogs, the topmost first. Returns false if there were none. */
export async function closeOpenDialogs(): Promise<boolean> {
  const dialogs = openDialogs.toReversed();
  if (!dialogs.length) return false;
  for (const dialog of dialogs) dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  // The commands that opened them end first.
  await new Promise(resolve => setTimeout(resolve));
  return true;
}

/** Resolves once no dialog is open. */
export async function untilNoDialog(): Promise<void> {
  for (let top = openDialogs.at(-1); top; top = openDialogs.at(-1)) {
    await new Promise(resolve => top.addEventListener('close', resolve, { once: true }));
    // The answer can lead to another dialog.
    await nextTask();
  }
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
 * Keeps key events inside the dialog. Enter presses the default button, unless the focused control uses the
 * key itself.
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
  // Apply the text that is still being typed.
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
