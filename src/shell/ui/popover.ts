import { clamp } from '../../base/numbers';
import { buildElement } from './build-element';
import { overlayHost } from './top-dialog';
import './popover.css';

export interface Popover {
  el: HTMLElement;
  close(): void;
}

/** The element beside which a popover opens, or any object with a position. */
export type PopoverAnchor = Pick<Element, 'getBoundingClientRect'>;

export interface PopoverOptions {
  label?: string;
  onClose?(): unknown;
  /** Where the popover opens, seen from its anchor. */
  placement?: 'left' | 'below';
}

let open: Popover | null = null;

/**
 * Opens a popover beside an anchor. A click outside, Escape or another popover closes it. After Escape, the
 * focus returns to where it was.
 */
export function openPopover(
  anchor: PopoverAnchor,
  content: HTMLElement,
  { label = 'Popover', onClose, placement = 'left' }: PopoverOptions = {},
): Popover {
  closePopover();
  const element = anchor instanceof Element ? anchor : null;
  const before = document.activeElement as HTMLElement;
  const el = buildElement(
    'div.popover',
    {
      role: 'dialog',
      'aria-label': label,
      tabindex: '-1',
      onkeydown: event => {
        if (event.key === 'Tab') keepFocusInside(event, el);
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        popover.close();
        before.focus({ preventScroll: true });
      },
    },
    content,
  );
  const pressOutside = (event: PointerEvent): void => {
    const target = event.target as Node;
    if (!el.contains(target) && !element?.contains(target)) popover.close();
  };
  let closed = false;
  const popover: Popover = {
    el,
    close() {
      if (open === popover) open = null;
      if (closed) return;
      closed = true;
      document.removeEventListener('pointerdown', pressOutside, true);
      el.remove();
      onClose?.();
    },
  };

  overlayHost().append(el);
  place(el, anchor.getBoundingClientRect(), placement === 'left');
  document.addEventListener('pointerdown', pressOutside, true);
  open = popover;
  (firstFocusable(content) ?? el).focus({ preventScroll: true });
  return popover;
}

/** Closes the open popover. Returns false if there was none. */
export function closePopover(): boolean {
  const wasOpen = !!open;
  open?.close();
  return wasOpen;
}

function place(el: HTMLElement, anchor: DOMRect, beside: boolean): void {
  const { offsetWidth: width, offsetHeight: height } = el;
  let left = beside ? anchor.left - width - 8 : anchor.left;
  const top = beside ? anchor.top - 8 : anchor.bottom + 6;
  if (left < 4) left = Math.min(window.innerWidth - width - 4, anchor.right + 8);
  el.style.left = `${clamp(left, 4, Math.max(4, window.innerWidth - width - 4))}px`;
  el.style.top = `${clamp(top, 4, Math.max(4, window.innerHeight - height - 4))}px`;
}

function firstFocusable(content: HTMLElement): HTMLElement | null {
  return (
    content.querySelector<HTMLElement>('[data-autofocus]') ??
    content.querySelector<HTMLElement>(':is(button, input):not([tabindex="-1"]), [tabindex="0"]')
  );
}

/**
 * Wraps the focus at the first and last control. The popover is the last element of the page, so Tab would
 * otherwise leave the window.
 */
function keepFocusInside(event: KeyboardEvent, el: HTMLElement): void {
  const stops = [...el.querySelectorAll<HTMLElement>('button, input, select, textarea, [tabindex]')].filter(
    each => each.tabIndex >= 0 && !each.matches(':disabled') && each.checkVisibility(),
  );
  const [first, last] = [stops[0], stops.at(-1)];
  const { activeElement } = document;
  const leaves = event.shiftKey ? activeElement === first || activeElement === el : activeElement === last;
  if (!leaves) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}
