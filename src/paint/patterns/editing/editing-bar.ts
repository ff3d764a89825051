import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { icon } from '../../../shell/ui/icons';
import { iconButton } from '../../../shell/ui/small-controls';
import { editWithin, patternEditLayer } from './edit-layer';
import './editing-bar.css';

const bars = new WeakMap<App, HTMLElement>();

/** Shows the bar above the canvas with the name of the edited pattern and the buttons to finish or cancel. */
export function refreshEditingBar(app: App): void {
  const { editor, isolationBar, root } = app;
  const layer = editor && patternEditLayer(editor.doc);
  // A symbol that is edited inside the pattern has its own bar.
  const isShown = !!layer && !editWithin(editor.doc, layer);
  let bar = bars.get(app);
  if (!bar) {
    if (!isShown || !isolationBar) return;
    bars.set(app, (bar = buildBar(app)));
    isolationBar.after(bar);
  }
  root.classList.toggle('pattern-editing', isShown);
  bar.hidden = !isShown;
  if (layer) bar.querySelector('b')!.textContent = layer.pattern.name || 'Pattern';
}

function buildBar(app: App): HTMLElement {
  const run = (id: string) => () => app.commands.run(id);
  const button = (label: string, command: string, kind = '') =>
    buildElement('button', { type: 'button', class: `btn small ${kind}`, onclick: run(command) }, label);
  return buildElement(
    'div.isolation-bar.pattern-bar',
    { role: 'toolbar', 'aria-label': 'Pattern editing' },
    iconButton('chevron-left', 'Done Editing Pattern', run('pattern.done'), { shortcut: 'Esc' }),
    icon('pattern-swatch', 14),
    buildElement('b'),
    button('Save a Copy', 'pattern.saveCopy'),
    button('Cancel', 'pattern.cancel'),
    button('Done', 'pattern.done', 'primary'),
  );
}
