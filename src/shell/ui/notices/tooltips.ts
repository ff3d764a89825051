import { clamp } from '../../../base/numbers';
import { buildElement } from '../build-element';
import './tooltips.css';

const POINTER_DELAY = 550;
const FOCUS_DELAY = 300;
/** Tooltips of elements wider than this open below them, in pixels. */
const WIDE = 60;

/**
 * Shows the `data-tip` text of the element under the pointer or with keyboard focus. `data-tooltips="off"` on
 * the root element of the page disables all tooltips.
 */
export function installTooltips(root: Document | HTMLElement = document, signal?: AbortSignal): void {
  const tip = buildElement('div.tooltip', { id: 'app-tooltip', role: 'tooltip', popover: 'manual' });
  document.body.append(tip);
  signal?.addEventListener('abort', () => tip.remove());
  let pending: ReturnType<typeof setTimeout> | undefined;
  let shownFor: HTMLElement | null = null;
  let described = false;
  /** The last pressed element. It shows no tooltip until the pointer has left it. */
  let pressed: HTMLElement | null = null;

  /** True after navigation keys. Focus changes by shortcuts show no tooltip. */
  let isLooking = false;

  const hide = (): void => {
    clearTimeout(pending);
    if (!shownFor) return;
    tip.hidePopover();
    if (described) shownFor.removeAttribute('aria-describedby');
    shownFor = null;
  };
  const show = (target: HTMLElement): void => {
    hide();
    const text = target.dataset.tip;
    const gone = !target.isConnected || !tip.isConnected;
    if (!text || gone || document.documentElement.dataset.tooltips === 'off') return;
    tip.textContent = text;
    // In the top layer, it also appears above dialogs.
    tip.showPopover();
    place(tip, target);
    shownFor = target;
    described = !target.hasAttribute('aria-describedby') && text !== accessibleName(target);
    if (described) target.setAttribute('aria-describedby', tip.id);
  };
  const showSoon = (target: HTMLElement, delay: number): void => {
    clearTimeout(pending);
    pending = setTimeout(show, delay, target);
  };

  const on = <E extends Event>(name: string, listener: (event: E) => void, capture = false): void =>
    root.addEventListener(name, listener as EventListener, { capture, signal });
  on<PointerEvent>('pointerover', event => {
    const target = tipTarget(event);
    if (target !== pressed) pressed = null;
    // After a tap, touch screens also send mouse events.
    if (!target || event.pointerType === 'touch' || matchMedia('(hover: none)').matches) hide();
    else if (target !== shownFor && target !== pressed) showSoon(target, POINTER_DELAY);
  });
  on<PointerEvent>('pointerout', event => {
    const target = tipTarget(event);
    if (target && !target.contains(event.relatedTarget as Node | null)) hide();
  });
  on<FocusEvent>('focusin', event => {
    const target = tipTarget(event);
    if (target && isLooking && (event.target as Element).matches(':focus-visible'))
      showSoon(target, FOCUS_DELAY);
  });
  on('focusout', hide);
  on<PointerEvent>(
    'pointerdown',
    event => {
      pressed = tipTarget(event);
      hide();
    },
    true,
  );
  const onKey = ({ key }: KeyboardEvent): void => {
    isLooking = /^(Tab|Arrow|Home|End)/.test(key);
    if (key === 'Escape') hide();
  };
  on('keydown', onKey, true);
}

function tipTarget(event: Event): HTMLElement | null {
  return event.target instanceof Element ? event.target.closest<HTMLElement>('[data-tip]') : null;
}

function accessibleName(element: HTMLElement): string {
  return element.getAttribute('aria-label') ?? element.textContent.trim();
}

/**
 * Places a tooltip beside a narrow element, as in a vertical bar, and otherwise below it, or above if there
 * is no space. Keeps it inside the window.
 */
function place(tip: HTMLElement, target: HTMLElement): void {
  const anchor = target.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = tip;
  const below =
    target.closest('[data-tip-below]') || window.innerWidth - anchor.left < width + 40 || anchor.width > WIDE;
  const left = below ? anchor.left + (anchor.width - width) / 2 : anchor.right + 8;
  const fitsBelow = anchor.bottom + 6 + height + 4 <= window.innerHeight;
  const top = !below
    ? anchor.top + (anchor.height - height) / 2
    : fitsBelow
      ? anchor.bottom + 6
      : anchor.top - height - 6;
  tip.style.left = `${Math.round(clamp(left, 4, window.innerWidth - width - 4))}px`;
  tip.style.top = `${Math.round(clamp(top, 4, window.innerHeight - height - 4))}px`;
}
