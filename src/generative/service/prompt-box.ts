import { buildElement } from '../../shell/ui/build-element';

/** A prompt field. Enter submits it; Shift+Enter inserts a line break. */
export function promptBox(
  onEnter: () => unknown,
  attributes: { rows: number; placeholder: string; value?: string; id?: string; 'aria-label'?: string },
): HTMLTextAreaElement {
  return buildElement('textarea', {
    maxLength: 600,
    ...attributes,
    onkeydown: event => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      onEnter();
    },
  });
}
