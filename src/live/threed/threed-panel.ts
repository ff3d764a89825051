import { loadOnce } from '../../base/load-once';
import { normalizeEffect } from '../../core/live/effect-types';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import type { ThreeDFormat } from './export/threed-export';
import { lightPage } from './light-page';
import { materialPage, SAMPLE_COLOR } from './material-page';
import { objectPage } from './object-page';
import { threeDSourceItems } from './source-items';
import { changeThreeD, pasteThreeD, removeThreeD, threeDObjects, threeDTargets } from './threed-actions';
import { findAnyThreeDEffect, type ThreeDEffect, threeDKindDefaults } from './threed-effect';
import { THREE_D_KINDS } from './threed-presets';
import { type ApplyThreeD, SettingRows } from './threed-rows';
import './threed-panel.css';

const exporting = loadOnce(() => import('./export/threed-export'));

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The settings copied by "Copy 3D Settings". */
    threeDClipboard?: ThreeDEffect;
  }
}

const STEPS = { ArrowRight: 1, ArrowLeft: -1 };

/** The panel that applies 3D effects to the selected objects and edits their settings. */
export class ThreeDPanel extends Panel {
  private readonly apply: ApplyThreeD = (change, live) => {
    changeThreeD(this.app, change, live);
    this.update();
  };
  private readonly rows = new SettingRows(this.apply);
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly kinds = THREE_D_KINDS.map(({ id, label, hint }) => ({
    id,
    button: buildElement(
      'button.threed-kind',
      { type: 'button', 'data-tip': hint, onclick: () => this.app.commands.run(`effect.3d.${id}`) },
      icon(`three-d-${id}`, 22),
      label,
    ),
  }));
  private readonly pages = [
    this.page('object', 'Object', 'three-d', objectPage(this.rows, this.apply)),
    this.page(
      'material',
      'Material',
      'three-d-material',
      materialPage(this.rows, this.apply, () => this.base()),
    ),
    this.page('light', 'Light', 'three-d-light', lightPage(this.rows, this.apply)),
  ];
  private readonly settings = buildElement('fieldset.threed-settings');

  override build(): void {
    const tabs = this.pages.map(({ tab }) => tab);
    const tabList = buildElement(
      'div.threed-tabs',
      {
        role: 'tablist',
        'aria-label': '3D settings',
        onkeydown: event => {
          stepFocus(event, tabs, STEPS);
          const reached =
            event.defaultPrevented && this.pages.find(({ tab }) => tab === document.activeElement);
          if (reached) this.showTab(reached.id);
        },
      },
      tabs,
    );
    const kinds = { role: 'group', 'aria-label': '3D type' };
    const button = (label: string, onclick: () => unknown) =>
      buildElement('button.btn', { type: 'button', onclick }, label);
    this.settings.append(
      tabList,
      ...this.pages.map(({ panel }) => panel),
      buildElement(
        'div.threed-footer',
        button('Remove 3D', () => removeThreeD(this.editor)),
        button('Expand', () => this.app.commands.run('object.expandAppearance')),
      ),
    );
    this.el.append(
      this.note,
      buildElement(
        'div.threed-kinds',
        kinds,
        this.kinds.map(kind => kind.button),
      ),
      this.settings,
    );
    this.showTab('object');
  }

  showTab(id: string): void {
    for (const { id: own, tab, panel } of this.pages) {
      tab.ariaSelected = String(own === id);
      panel.hidden = own !== id;
      if (own === id)
        setTabStop(
          this.pages.map(page => page.tab),
          tab,
        );
    }
  }

  override update(): void {
    if (!this.built) return;
    const { editor } = this;
    const hasTargets = threeDObjects(editor).length > 0;
    const hasCandidates = threeDTargets(editor).length > 0;
    const text = this.status(hasCandidates);
    if (this.note.textContent !== text) this.note.textContent = text;
    this.note.hidden = hasTargets;
    const effect = this.current();
    for (const { id, button } of this.kinds) {
      button.disabled = !hasCandidates;
      button.ariaPressed = String(hasTargets && id === effect.kind);
    }
    this.settings.hidden = !hasTargets;
    if (hasTargets) this.rows.refresh(effect, editor!.doc.root.units ?? 'pt');
  }

  override menu(): MenuSpec[] {
    const { app, editor } = this;
    const enabled = threeDObjects(editor).length > 0;
    const effect = this.current();
    const { threeDClipboard } = app;
    const quality = (detail: ThreeDEffect['detail'], label: string): MenuSpec => ({
      label,
      enabled,
      checked: enabled && effect.detail === detail,
      choice: true,
      run: () => this.apply({ detail }),
    });
    return [
      {
        label: 'Copy 3D Settings',
        enabled,
        run: () => {
          app.threeDClipboard = { ...effect };
        },
      },
      {
        label: 'Paste 3D Settings',
        enabled: !!threeDClipboard && threeDTargets(editor).length > 0,
        run: () => threeDClipboard && pasteThreeD(app, threeDClipboard),
      },
      {
        label: 'Reset to Defaults',
        enabled,
        run: () => {
          const { type: _, hidden: __, ...defaults } = threeDKindDefaults(effect.kind);
          this.apply(defaults);
        },
      },
      '-',
      {
        label: 'Mesh Quality',
        submenu: [quality('low', 'Low (fast)'), quality('medium', 'Medium'), quality('high', 'High')],
      },
      '-',
      { id: 'object.expandAppearance', label: 'Expand' },
      { label: 'Remove 3D', enabled, run: () => removeThreeD(editor) },
      '-',
      { label: 'Export as OBJ...', enabled, run: () => this.export('obj') },
      { label: 'Export as glTF Binary...', enabled, run: () => this.export('glb') },
    ];
  }

  private async export(format: ThreeDFormat): Promise<void> {
    const { exportThreeDTargets } = await exporting();
    await exportThreeDTargets(this.app, threeDObjects(this.editor), format);
  }

  /** Returns the settings of the first selected 3D object, or the defaults. */
  private current(): ThreeDEffect {
    const [first] = threeDObjects(this.editor);
    const effect = first && (normalizeEffect(findAnyThreeDEffect(first)) as ThreeDEffect);
    return effect ?? threeDKindDefaults('extrude');
  }

  private base(): string {
    const [first] = threeDObjects(this.editor);
    if (!first) return SAMPLE_COLOR;
    return (
      this.current().color || (threeDSourceItems(this.editor!.doc, first).items[0]?.color ?? SAMPLE_COLOR)
    );
  }

  private status(hasCandidates: boolean): string {
    if (!this.editor) return 'Open a document to work in 3D.';
    if (hasCandidates) return 'Choose a 3D type to turn the selection into a 3D object.';
    return 'Select artwork to give it depth.';
  }

  private page(id: string, label: string, iconName: string, content: HTMLElement[]) {
    const panel = buildElement('div', { id: `threed-${id}`, role: 'tabpanel', 'aria-label': label }, content);
    const tab = buildElement(
      'button',
      { type: 'button', role: 'tab', 'aria-controls': panel.id, onclick: () => this.showTab(id) },
      icon(iconName, 15),
      label,
    );
    return { id, tab, panel };
  }
}
