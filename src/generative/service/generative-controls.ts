import { clamp } from '../../base/numbers';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { smallButton } from '../../shell/ui/small-controls';
import { generativeAvailability } from './access';
import '../../shell/ui/notices/progress-notice.css';
import './generative-controls.css';

let count = 0;

/** Shows why the service is unavailable, with a Sign In button if that helps. */
export function generativeNotice(app: App): { el: HTMLElement; refresh(): boolean } {
  const message = buildElement('span');
  const signIn = buildElement(
    'button.btn.small.primary',
    { type: 'button', onclick: () => app.onSignIn?.() },
    icon('login', 14),
    'Sign In',
  );
  const el = buildElement(
    'div.generative-notice',
    { role: 'status', hidden: true },
    icon('info'),
    message,
    signIn,
  );
  const refresh = (): boolean => {
    const available = generativeAvailability(app);
    el.hidden = available.ok;
    message.textContent = available.ok ? '' : available.message;
    signIn.hidden = available.ok || available.reason !== 'signedOut' || !app.onSignIn;
    return available.ok;
  };
  return { el, refresh };
}

export interface GenerativeProgress {
  el: HTMLElement;
  /** Shows a share from 0 to 1. Until then, the progress is indeterminate. */
  set(share: number): void;
  setLabel(text: string): void;
  start(): void;
  stop(): void;
}

/** The progress of a request, with a Cancel button, for panels and dialogs. */
export function generativeProgress({
  label,
  onCancel,
}: {
  label: string;
  onCancel(): void;
}): GenerativeProgress {
  const text = buildElement('span.progress-label');
  const bar = buildElement('span.progress-bar');
  const percentage = buildElement('span.progress-percent');
  const el = buildElement(
    'div.generative-progress',
    {
      role: 'progressbar',
      hidden: true,
      'aria-label': label,
      'aria-valuemin': 0,
      'aria-valuemax': 100,
      onkeydown: event => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        onCancel();
      },
    },
    text,
    buildElement('span.progress-track', { 'aria-hidden': 'true' }, bar),
    percentage,
    smallButton('Cancel', onCancel),
  );
  const setLabel = (next: string): void => {
    text.textContent = `${next}...`;
  };
  return {
    el,
    set(share) {
      const percent = Math.round(clamp(share, 0, 1) * 100);
      el.classList.remove('unknown');
      bar.style.width = percentage.textContent = `${percent}%`;
      el.setAttribute('aria-valuenow', String(percent));
    },
    setLabel,
    start() {
      el.hidden = false;
      setLabel(label);
      el.classList.add('unknown');
      bar.style.width = percentage.textContent = '';
      el.removeAttribute('aria-valuenow');
    },
    stop: () => {
      el.hidden = true;
    },
  };
}

/** A drop-down list with a label above it. */
export function genSelectField(
  label: string,
  options: readonly { id: string; label: string }[],
  selectedId: string,
  onChange: (id: string) => void,
): { el: HTMLElement; sel: HTMLSelectElement } {
  const id = `generative-${++count}`;
  const sel: HTMLSelectElement = buildElement(
    'select.select',
    { id, value: selectedId, onchange: () => onChange(sel.value) },
    options.map(option => buildElement('option', { value: option.id }, option.label)),
  );
  return { el: buildElement('div.generative-field', buildElement('label', { for: id }, label), sel), sel };
}
