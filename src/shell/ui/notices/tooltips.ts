import { clamp } from '../../../base/numbers';
import { buildElement } from '../build-element';
import './tooltips.css';

const POINTER_DELAY = 550;
const FOCUS_DELAY = 300;
/** Tooltips of wider elements open below them. */
const WIDE = 60;

/**
 * Shows the `data-tip` text of whatever the pointer rests on or the keyboard reaches. There is one tooltip for
 * the whole page; `data-tooltips="off"` on its root element silences it.
 */
export function installTooltips(root: Document | HTMLElement = document, signal?: AbortSignal): void {
  const tip = buildElement('div.tooltip', { id: 'app-tooltip', role: 'tooltip', popover: 'manual' });
  document.body.append(tip);
  signal?.addEventListener('abort', () => tip.remove());
  let pending: ReturnType<typeof setTimeout> | undefined;
  let shownFor: HTMLElement | null = null;
  let described = false;
  /** Whoever has pressed an element knows it: it stays silent until the pointer has been elsewhere. */
  let pressed: HTMLElement | null = null;

  /** Shortcuts also lead to controls, but then nobody is looking for one. */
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
    // The top layer, so that it also shows over dialogs.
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
    // After a tap, touch screens tell of a mouse that isn't there.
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
 * Beside narrow elements, such as those of a vertical bar, and below all others (above them at the window's
 * bottom, so as not to cover them); always inside the window.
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
