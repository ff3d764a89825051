import { wrap } from '../../base/plug';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { emptyNote } from '../../shell/ui/small-controls';
import { documentCmykProfile } from '../management/document-profiles';
import { inkModelOf } from './ink-model';
import { type InkReadout, inkReadout } from './ink-readout';
import { type Plate, separationPlates } from './separation-plates';
import { type SeparationsOptions, separationsOptions, setSeparationsOptions } from './separations-options';
import './separations-panel.css';

/** The id of the row for all four process plates. */
const COMPOSITE = 'cmyk';

interface PlateRow {
  el: HTMLElement;
  eye: HTMLButtonElement;
  value: HTMLElement;
}

/** Lists the plates of the active document and shows the amount of ink at the pointer. */
export class SeparationsPanel extends Panel {
  private readonly note = emptyNote('Open a document to preview its separations.');
  private readonly content = buildElement('div.separations');
  private readonly list = buildElement('div.plates', { role: 'list', 'aria-label': 'Plates' });
  private readonly total = buildElement('output');
  private readonly profile = buildElement('p.plates-profile');
  private readonly checks = {
    on: this.check('Preview separations', on => this.set({ on })),
    overprint: this.check('Overprint preview', on => {
      if (this.editor && !!this.editor.viewOptions.overprint !== on)
        void this.app.commands.run('view.overprint');
    }),
    usedOnly: this.check('Show used spot colors only', usedOnly => this.set({ usedOnly })),
    single: this.check('Show single plates in black', single => this.set({ single })),
  };
  private rows = new Map<string, PlateRow>();
  /** The plates that the rows were created for. */
  private listed = '';
  private pointer: Point | null = null;
  private readout: InkReadout | null = null;
  /** The document version of the readout. */
  private readVersion: number | undefined;
  private readonly scheduleReadout = oncePerFrame(() => {
    const { app, editor, pointer } = this;
    this.readVersion = editor?.doc.nodesVersion;
    this.readout = editor && pointer ? inkReadout(app, editor, pointer.x, pointer.y) : null;
    this.update();
  });

  override build(): void {
    const { app, checks } = this;
    this.content.append(
      checks.on.el,
      checks.overprint.el,
      this.list,
      buildElement('div.plates-total', 'Total ink', this.total),
      checks.usedOnly.el,
      checks.single.el,
      this.profile,
    );
    this.el.append(this.note, this.content);
    const follow = (event: ToolEvent | null): void => this.followPointer(event);
    app.own(
      wrap(app, 'setPointerStatus', earlier => event => {
        earlier?.(event);
        follow(event);
      }),
    );
  }

  override update(): void {
    const { app, editor, checks } = this;
    this.note.hidden = !!editor;
    this.content.hidden = !editor;
    if (!editor) return;
    const options = separationsOptions(editor);
    const { doc } = editor;
    // The artwork under the pointer can change even if the pointer doesn't move.
    if (options.on && this.pointer && !doc.tx && doc.nodesVersion !== this.readVersion)
      this.scheduleReadout();
    checks.on.input.checked = options.on;
    checks.overprint.input.checked = !!editor.viewOptions.overprint;
    checks.usedOnly.input.checked = options.usedOnly;
    checks.single.input.checked = options.single;
    this.showPlates(separationPlates(app, editor), options);
    const { label, til } = inkModelOf(documentCmykProfile(app, editor.doc));
    this.profile.textContent = `Profile: ${label}. Ink limit ${til}%.`;
  }

  override menu(): MenuSpec[] {
    const { editor } = this;
    const enabled = !!editor;
    const options = editor && separationsOptions(editor);
    return [
      {
        label: 'Preview Separations',
        enabled,
        checked: !!options?.on,
        run: () => this.set({ on: !options?.on }),
      },
      'view.overprint',
      '-',
      { label: 'Show All Plates', enabled, run: () => this.set({ hidden: [], on: true }) },
      {
        label: 'Show Used Spot Colors Only',
        enabled,
        checked: !!options?.usedOnly,
        run: () => this.set({ usedOnly: !options?.usedOnly }),
      },
      {
        label: 'Show Single Plates in Black',
        enabled,
        checked: !!options?.single,
        run: () => this.set({ single: !options?.single }),
      },
    ];
  }

  private set(change: Partial<SeparationsOptions>): void {
    if (!this.editor) return;
    setSeparationsOptions(this.editor, change);
    this.update();
  }

  /** Toggles a plate. With `only`, hides all others, or shows them all if they were already hidden. */
  private togglePlate(id: string, only = false): void {
    const { app, editor } = this;
    if (!editor) return;
    const { hidden } = separationsOptions(editor);
    const others = separationPlates(app, editor).flatMap(plate => (plate.id === id ? [] : plate.id));
    const isHidden = (plate: string) => hidden.includes(plate);
    const without = (plates: readonly string[]) => hidden.filter(each => !plates.includes(each));
    let next: string[];
    if (only) next = others.every(isHidden) && !isHidden(id) ? [] : others;
    else if (id !== COMPOSITE) next = isHidden(id) ? without([id]) : [...hidden, id];
    else next = [...without(PROCESS_INKS), ...(PROCESS_INKS.some(isHidden) ? [] : PROCESS_INKS)];
    this.set({ hidden: next, on: true });
  }

  private followPointer(event: ToolEvent | null): void {
    this.pointer = event && Number.isFinite(event.x) ? { x: event.x, y: event.y } : null;
    if (this.visible && this.editor && separationsOptions(this.editor).on) this.scheduleReadout();
  }

  private showPlates(plates: readonly Plate[], { on, hidden }: SeparationsOptions): void {
    // Rows are only rebuilt if the plates change, which keeps the keyboard focus.
    const listed = JSON.stringify(plates);
    if (listed !== this.listed) {
      this.listed = listed;
      const composite: Plate = { id: COMPOSITE, name: 'CMYK', color: '', spot: false };
      this.rows = new Map([composite, ...plates].map(plate => [plate.id, this.plateRow(plate)]));
      this.list.replaceChildren(...[...this.rows.values()].map(({ el }) => el));
    }
    this.list.classList.toggle('dimmed', !on);
    const readout = on ? this.readout : null;
    const isShown = (id: string) =>
      id === COMPOSITE ? !PROCESS_INKS.some(ink => hidden.includes(ink)) : !hidden.includes(id);
    for (const [id, { eye, value }] of this.rows) {
      const shown = isShown(id);
      const name = id === COMPOSITE ? 'CMYK' : `${plates.find(plate => plate.id === id)!.name} plate`;
      if (eye.ariaPressed !== String(shown)) eye.replaceChildren(icon(shown ? 'eye' : 'eye-off', 14));
      eye.ariaPressed = String(shown);
      eye.ariaLabel = `${shown ? 'Hide' : 'Show'} ${name}`;
      value.textContent = percent(readout && inkOf(readout, id));
    }
    const sum = readout && [...plates].reduce((ink, { id }) => ink + (inkOf(readout, id) ?? 0), 0);
    this.total.textContent = percent(sum);
  }

  private plateRow({ id, name, color, spot }: Plate): PlateRow {
    const isComposite = id === COMPOSITE;
    const tip = isComposite
      ? 'Show or hide the process plates'
      : 'Show or hide (Alt+click: show only this plate)';
    const eye = buildElement('button.icon-btn', {
      type: 'button',
      'data-tip': tip,
      onclick: event => this.togglePlate(id, event.altKey && !isComposite),
    });
    const value = buildElement('output');
    const el = buildElement(
      'div.plate',
      { role: 'listitem', dataset: { plate: id } },
      eye,
      buildElement('span.plate-chip', { style: { background: color || null } }),
      buildElement('span.plate-name', name),
      value,
    );
    el.classList.toggle('composite', isComposite);
    el.classList.toggle('spot', spot);
    return { el, eye, value };
  }

  private check(label: string, change: (on: boolean) => void) {
    const input = buildElement('input', { type: 'checkbox' });
    input.addEventListener('change', () => change(input.checked));
    return { input, el: buildElement('label.plates-check', input, label) };
  }
}

function inkOf(readout: InkReadout, plate: string): number | undefined {
  if (PROCESS_INKS.includes(plate as ProcessInk)) return readout[plate as ProcessInk];
  return readout.spots.find(({ id }) => id === plate)?.value;
}

const percent = (value: number | null | undefined): string =>
  value === null || value === undefined ? '' : `${Math.round(value)}%`;
