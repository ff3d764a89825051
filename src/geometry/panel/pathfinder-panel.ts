import { cachedSelectedPathItems } from '../../editing/operations/engine-shapes';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { shortcutDisplay, withLocalKeys } from '../../shell/commands/shortcuts';
import { Panel } from '../../shell/panels/panel';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { compoundShapeKind, selectedCompoundShapes } from '../commands/compound-shape';
import { isShapeMode, PATHFINDERS, pathfinderEntry, SHAPE_MODES } from '../commands/pathfinder-kinds';
import { pathfinderButton, refreshPathfinderButtons, toolbarRow } from './pathfinder-buttons';
import './pathfinder-panel.css';

/** The Pathfinder panel with a button for each operation. */
export class PathfinderPanel extends Panel {
  private readonly expand = this.button('Expand', 'pathfinder.expandCompoundShape');
  private readonly repeat = this.button('Repeat', 'path.repeatPathfinder');
  private readonly status = buildElement('p.pathfinder-status', { 'aria-live': 'polite' });

  override menu(): MenuSpec[] {
    return [
      'pathfinder.trap',
      'path.repeatPathfinder',
      'pathfinder.options',
      '-',
      'pathfinder.makeCompoundShape',
      'pathfinder.releaseCompoundShape',
      'pathfinder.expandCompoundShape',
    ];
  }

  protected override makeContent(): ElementChild {
    const { app } = this;
    const row = (label: string, entries: typeof SHAPE_MODES | typeof PATHFINDERS) =>
      toolbarRow(
        label,
        entries.map(entry => pathfinderButton(app, entry, 20)),
      );
    return [
      buildElement('h3.pathfinder-heading', 'Shape Modes:'),
      buildElement('div.pathfinder-line', row('Shape Modes', SHAPE_MODES), this.expand),
      buildElement('h3.pathfinder-heading', 'Pathfinders:'),
      row('Pathfinders', PATHFINDERS),
      buildElement(
        'div.pathfinder-line',
        this.repeat,
        this.button('Pathfinder Options...', 'pathfinder.options'),
      ),
      this.status,
    ];
  }

  override update(): void {
    const { app, editor } = this;
    refreshPathfinderButtons(app, this.el);
    this.expand.disabled = !app.commands.isEnabled('pathfinder.expandCompoundShape');
    this.repeat.disabled = !app.commands.isEnabled('path.repeatPathfinder');
    const label = app.lastPathfinder ? `Repeat ${pathfinderEntry(app.lastPathfinder).label}` : 'Repeat';
    this.repeat.textContent = label;
    this.repeat.dataset.tip = `${label} (${shortcutDisplay('Mod+4')})`;
    const status = editor ? this.selectionStatus() : '';
    // Setting the same text again would make screen readers repeat it.
    if (this.status.textContent !== status) this.status.textContent = status;
  }

  private selectionStatus(): string {
    const shapes = selectedCompoundShapes(this.editor);
    const mode = shapes.length === 1 ? compoundShapeKind(shapes[0]) : null;
    if (isShapeMode(mode)) return `Compound shape: ${pathfinderEntry(mode).label}`;
    if (shapes.length) return `${shapes.length} compound shapes selected`;
    const count = this.editor ? cachedSelectedPathItems(this.editor).length : 0;
    if (count > 1) return `${count} paths selected`;
    return withLocalKeys('Select two or more paths. Alt-click a shape mode for a live compound shape.');
  }

  private button(label: string, command: string): HTMLButtonElement {
    const onclick = () => this.app.commands.run(command);
    return buildElement('button.btn.small', { type: 'button', onclick }, label);
  }
}
