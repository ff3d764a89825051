/*
 * Provides the frame for panels of type attributes: a subclass supplies the controls, and `update`
 * refreshes them. `build` has to run first, since it creates them. Without an editor the controls
 * are inert and keep their last values.
 */
import type { App } from '../../shell/app/app';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { hasTypeTarget } from '../../type/attributes/type-targets';
import type { TypeControls } from './type-control';

/** A panel of type attributes, with a note if they apply to new type. */
export abstract class TypeControlsPanel extends Panel {
  private controls!: TypeControls;
  private readonly note = buildElement('p.panel-note', { role: 'status' });

  protected abstract buildControls(app: App): TypeControls;

  override build(): void {
    this.controls = this.buildControls(this.app);
    this.el.append(this.controls.el, this.note);
  }

  override update(): void {
    const { app, editor } = this;
    this.controls.el.inert = !editor;
    if (editor) this.controls.refresh();
    const target = editor && hasTypeTarget(app) ? '' : 'Settings apply to new type.';
    const note = editor ? target : 'Open a document to set type.';
    // Writes only real changes, as screen readers can announce a status element whenever its
    // content is replaced.
    if (this.note.textContent !== note) this.note.textContent = note;
  }
}
