import { sameItems } from '../../../base/equal';
import { boundsVersion } from '../../../core/bounds/node-bounds';
import type { Editor } from '../../../core/editor/editor';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import { Panel } from '../../../shell/panels/panel';
import { buildElement, type ElementChild } from '../../../shell/ui/build-element';
import { numberField } from '../../../shell/ui/number-field';
import { segmentedControl } from '../../../shell/ui/segmented-control';
import { iconButton, panelSection, propertyRow, selectField } from '../../../shell/ui/small-controls';
import { rasterizePatternTile } from '../pattern-tiles';
import { type PatternEditLayer, type PatternEditState, patternEditLayer } from './edit-layer';
import { patternFromEditLayer, patternTileRect } from './edited-tile';
import { applyPatternOptions } from './pattern-editing';
import { PATTERN_TILE_TOOL } from './tile-overlay';
import './pattern-options-panel.css';

const TILE_TYPES = [
  { value: 'grid', label: 'Grid' },
  { value: 'brickRow', label: 'Brick by Row' },
  { value: 'brickColumn', label: 'Brick by Column' },
  { value: 'hexColumn', label: 'Hex by Column' },
  { value: 'hexRow', label: 'Hex by Row' },
];
const BRICK_OFFSETS = ['1/2', '1/3', '2/3', '1/4', '3/4', '1/5', '2/5', '3/5', '4/5'];
/** Columns x rows. */
const PREVIEW_COPIES = ['3x3', '5x5', '7x7', '9x9', '11x11', '1x3', '3x1'];
const DIM_AMOUNTS = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100];
const PREVIEW_SIDE = 64;

type Patch = Partial<PatternEditState>;
type Flag = 'sizeToArt' | 'moveWithArt' | 'dimCopies' | 'showTileEdge' | 'showSwatchBounds';

/** Updates a control to match the edited pattern. */
type Refresh = (state: PatternEditState, editor: Editor, layer: PatternEditLayer) => void;

let checkboxes = 0;

/** The options of the edited pattern. Without one, buttons to make or edit a pattern. */
export class PatternOptionsPanel extends Panel {
  linkSize = false;
  linkSpacing = false;
  private readonly refreshers: Refresh[] = [];
  private form!: HTMLElement;
  private none!: HTMLElement;
  private begin: { command: string; button: HTMLButtonElement }[] = [];

  override build(): void {
    const { app } = this;
    this.begin = [
      { command: 'pattern.make', label: 'Make Pattern' },
      { command: 'pattern.edit', label: 'Edit Pattern' },
    ].map(({ command, label }) => ({ command, button: this.button(label, command) }));
    this.none = buildElement(
      'div.pattern-none',
      buildElement(
        'p.panel-note',
        'Select artwork and make a pattern, or edit a pattern swatch. Its tile and layout settings appear here while you edit it.',
      ),
      buildElement(
        'div.pattern-line',
        this.begin.map(({ button }) => button),
      ),
    );
    const tool = iconButton(
      'pattern-tile-tool',
      'Pattern Tile Tool (drag the tile edges)',
      () => app.setTool(app.toolId === PATTERN_TILE_TOOL ? app.lastSelectionTool : PATTERN_TILE_TOOL),
      { pressed: false },
    );
    this.refreshers.push(() => tool.setAttribute('aria-pressed', String(app.toolId === PATTERN_TILE_TOOL)));
    this.form = buildElement(
      'div.pattern-form',
      buildElement(
        'div.pattern-line',
        tool,
        buildElement('p.hint', 'Drag the tile with the Pattern Tile tool, or set its size below.'),
      ),
      propertyRow('Name', this.nameField()),
      propertyRow('Tile Type', this.select('Tile Type', 'tileType', TILE_TYPES)),
      propertyRow(
        'Brick Offset',
        this.select('Brick Offset', 'brickOffset', itself(BRICK_OFFSETS), state =>
          state.tileType.startsWith('brick'),
        ),
      ),
      this.preview(),
      this.tileSection(),
      propertyRow('Overlap', this.overlap()),
      this.previewSection(),
      buildElement(
        'div.pattern-line',
        this.button('Save a Copy', 'pattern.saveCopy'),
        buildElement('span.spacer'),
        this.button('Cancel', 'pattern.cancel'),
        this.button('Done', 'pattern.done', 'primary'),
      ),
    );
    this.el.append(this.none, this.form);
  }

  override update(): void {
    const { app, editor } = this;
    const layer = editor && patternEditLayer(editor.doc);
    this.form.hidden = !layer;
    this.none.hidden = !!layer;
    if (layer) for (const refresh of this.refreshers) refresh(layer.pattern, editor, layer);
    else for (const { command, button } of this.begin) button.disabled = !app.commands.isEnabled(command);
  }

  override menu(): MenuSpec[] {
    const layer = this.editor && patternEditLayer(this.editor.doc);
    const toggle = (label: string, flag: Flag, undoText: string, isOff = false): MenuSpec => ({
      label,
      checked: !!layer?.pattern[flag],
      enabled: !!layer && !isOff,
      run: () => this.apply({ [flag]: !layer?.pattern[flag] }, undoText),
    });
    return [
      { id: 'pattern.make', label: 'Make Pattern' },
      'pattern.edit',
      '-',
      { id: 'pattern.saveCopy', label: 'Save a Copy...' },
      { id: 'pattern.done', label: 'Exit Pattern Editing' },
      'pattern.cancel',
      '-',
      toggle('Size Tile to Art', 'sizeToArt', 'Size Tile to Art'),
      toggle('Move Tile with Art', 'moveWithArt', 'Move Tile with Art', layer?.pattern.sizeToArt),
      '-',
      toggle('Dim Copies', 'dimCopies', 'Pattern Preview'),
      toggle('Show Tile Edge', 'showTileEdge', 'Pattern Preview'),
      toggle('Show Swatch Bounds', 'showSwatchBounds', 'Pattern Preview'),
      '-',
      'pattern.tileEdgeColor',
    ];
  }

  /**
   * Sets the width or height of the tile and turns off Size Tile to Art. If they are linked, the tile keeps
   * its proportions.
   */
  setSize(key: 'width' | 'height', value: number): void {
    const layer = this.editor && patternEditLayer(this.editor.doc);
    if (!layer) return;
    const { w, h } = patternTileRect(this.editor.doc, layer);
    const size =
      key === 'width'
        ? { width: value, height: this.linkSize ? (value * h) / w : h }
        : { width: this.linkSize ? (value * w) / h : w, height: value };
    this.apply({ ...size, sizeToArt: false }, 'Tile Size');
  }

  private apply(patch: Patch, undoText?: string): void {
    if (!this.editor) return;
    applyPatternOptions(this.editor, patch, undoText);
    this.update();
  }

  private button(label: string, command: string, kind = ''): HTMLButtonElement {
    const run = () => this.app.commands.run(command);
    return buildElement('button', { type: 'button', class: `btn small ${kind}`, onclick: run }, label);
  }

  private nameField(): HTMLElement {
    const input: HTMLInputElement = buildElement('input', {
      type: 'text',
      'aria-label': 'Name',
      autocomplete: 'off',
      spellcheck: 'false',
      onchange: () => {
        const name = input.value.trim();
        if (name) this.apply({ name }, 'Rename Pattern');
      },
      onkeydown: (event: KeyboardEvent) => {
        event.stopPropagation();
        if (event.key === 'Enter') input.blur();
      },
    });
    this.refreshers.push(({ name }) => {
      if (document.activeElement !== input) input.value = name;
    });
    return input;
  }

  private select<K extends 'tileType' | 'brickOffset' | 'copies' | 'dim'>(
    label: string,
    key: K,
    options: readonly { value: string | number; label: string }[],
    isOn: (state: PatternEditState) => boolean = () => true,
    undoText?: string,
  ): HTMLElement {
    const field = selectField(label, options, null, chosen => {
      const { value } = options.find(option => String(option.value) === chosen)!;
      this.apply({ [key]: value }, undoText);
    });
    this.refreshers.push(state => {
      field.el.value = String(state[key]);
      field.el.disabled = !isOn(state);
    });
    return field.el;
  }

  private checkbox(label: string, flag: Flag, undoText: string, isOn = (_: PatternEditState) => true) {
    const id = `po-${++checkboxes}`;
    const input: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      id,
      onchange: () => this.apply({ [flag]: input.checked }, undoText),
    });
    this.refreshers.push(state => {
      input.checked = state[flag];
      input.disabled = !isOn(state);
    });
    return buildElement('div.pattern-line', input, buildElement('label', { for: id }, label));
  }

  private length(label: string, min: number | undefined, take: (value: number) => void) {
    const field = numberField({ label, ariaLabel: label, min, onCommit: take });
    this.refreshers.push((_, { doc }) => field.setUnit(doc.root.units || 'pt'));
    return field;
  }

  private link(label: string, flag: 'linkSize' | 'linkSpacing'): HTMLElement {
    const toggle = () => {
      this[flag] = !this[flag];
      button.setAttribute('aria-pressed', String(this[flag]));
    };
    const button = iconButton('link', label, toggle, { pressed: this[flag] });
    return button;
  }

  private tileSection(): HTMLElement {
    const width = this.length('Width', 0.01, value => this.setSize('width', value));
    const height = this.length('Height', 0.01, value => this.setSize('height', value));
    const space = (key: 'hSpacing' | 'vSpacing') => (value: number) =>
      this.apply(this.linkSpacing ? { hSpacing: value, vSpacing: value } : { [key]: value });
    const across = this.length('H Spacing', undefined, space('hSpacing'));
    const down = this.length('V Spacing', undefined, space('vSpacing'));
    this.refreshers.push((state, { doc }, layer) => {
      const { w, h } = patternTileRect(doc, layer);
      width.set(w);
      height.set(h);
      across.set(state.hSpacing);
      down.set(state.vSpacing);
      for (const { input } of [across, down]) input.disabled = !state.sizeToArt;
    });
    return panelSection(
      'Tile',
      pair(width.el, height.el, this.link('Keep width and height proportional', 'linkSize')),
      this.checkbox('Size Tile to Art', 'sizeToArt', 'Pattern Options'),
      this.checkbox('Move Tile with Art', 'moveWithArt', 'Pattern Options', ({ sizeToArt }) => !sizeToArt),
      pair(across.el, down.el, this.link('Use the same spacing both ways', 'linkSpacing')),
    );
  }

  private overlap(): HTMLElement {
    const across = segmentedControl(
      'Horizontal overlap',
      [
        { value: 'left', label: 'Left in Front', icon: 'overlap-left' },
        { value: 'right', label: 'Right in Front', icon: 'overlap-right' },
      ],
      null,
      value => this.apply({ overlapH: value }),
    );
    const down = segmentedControl(
      'Vertical overlap',
      [
        { value: 'top', label: 'Top in Front', icon: 'overlap-top' },
        { value: 'bottom', label: 'Bottom in Front', icon: 'overlap-bottom' },
      ],
      null,
      value => this.apply({ overlapV: value }),
    );
    this.refreshers.push(({ overlapH, overlapV }) => {
      across.set(overlapH);
      down.set(overlapV);
    });
    return line(across.el, down.el);
  }

  private previewSection(): HTMLElement {
    const look = 'Pattern Preview';
    const copies = PREVIEW_COPIES.map(value => ({ value, label: value.replace('x', ' × ') }));
    const amounts = DIM_AMOUNTS.map(value => ({ value, label: `${value}%` }));
    const dim = this.checkbox('Dim Copies to', 'dimCopies', look);
    dim.append(this.select('Dim amount', 'dim', amounts, ({ dimCopies }) => dimCopies, look));
    return panelSection(
      'Preview',
      propertyRow('Copies', this.select('Copies', 'copies', copies, undefined, look)),
      dim,
      this.checkbox('Show Tile Edge', 'showTileEdge', look),
      this.checkbox('Show Swatch Bounds', 'showSwatchBounds', look),
    );
  }

  private preview(): HTMLElement {
    const canvas = buildElement('canvas.pattern-preview', { role: 'img', 'aria-label': 'Tile preview' });
    let shown: readonly unknown[] = [];
    this.refreshers.push((_, editor, layer) => {
      // Panels update much more often than the artwork changes.
      const state = [editor, editor.doc.nodesVersion, boundsVersion()];
      if (sameItems(state, shown)) return;
      shown = state;
      drawPreview(canvas, editor, layer);
    });
    return canvas;
  }
}

/** Draws the repeated pattern as it will look after Done, two tiles per side. */
function drawPreview(canvas: HTMLCanvasElement, { doc }: Editor, layer: PatternEditLayer): void {
  const side = PREVIEW_SIDE * Math.min(window.devicePixelRatio || 1, 2);
  canvas.width = canvas.height = side;
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, side, side);
  const pattern = patternFromEditLayer(doc, layer);
  const scale = side / (2 * Math.max(pattern.width, pattern.height));
  const tile = rasterizePatternTile(doc, pattern, scale);
  const style = tile && context.createPattern(tile.canvas, 'repeat');
  if (!style) return;
  const { width, height } = tile.canvas;
  style.setTransform(
    new DOMMatrix([(tile.cell.w * scale) / width, 0, 0, (tile.cell.h * scale) / height, 0, 0]),
  );
  context.fillStyle = style;
  context.fillRect(0, 0, side, side);
}

const line = (...children: ElementChild[]): HTMLElement => buildElement('div.pattern-line', children);

/** Two stacked fields with a button next to them that links them. */
const pair = (...children: ElementChild[]): HTMLElement => buildElement('div.pattern-pair', children);

const itself = (values: readonly string[]) => values.map(value => ({ value, label: value }));
