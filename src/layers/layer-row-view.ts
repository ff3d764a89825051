import type { Node } from '../core/document/node';
import { LAYER_COLORS } from '../core/document/node-defaults';
import { displayName } from '../core/live/display-name';
import { liveGeneratorOf } from '../core/live/live-kinds';
import { isHexColor, normalizeHex } from '../engines/paint/color';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import type { LayerRow } from './layer-rows';

/** The state of a row in the Layers panel. */
export interface LayerRowState {
  row: LayerRow;
  node: Node;
  /** The color of the node's layer. */
  color: string;
  height: number;
  selected: boolean;
  /** Whether a descendant is selected. */
  holdsSelected: boolean;
  picked: boolean;
  active: boolean;
  focused: boolean;
  /**
   * The thumbnail's URL, null for the node's icon, undefined for an empty placeholder, or false for no
   * thumbnail.
   */
  thumbnail: string | null | undefined | false;
}

/** The actions of a row's buttons, stored in `data-act`. */
export type RowAct = 'eye' | 'lock' | 'twisty' | 'target';

const SHAPE_ICONS = { rect: 'square', ellipse: 'circle', polygon: 'hexagon', star: 'star', line: 'spline' };
const TYPE_ICONS: Readonly<Record<string, string>> = { text: 'type', image: 'image', compound: 'combine' };

/** Returns the icon of a node without a thumbnail. */
function nodeIcon(node: Node): string {
  const own = liveGeneratorOf(node)?.icon;
  if (own) return own;
  if (node.type === 'group') return node.clip ? 'square-dashed' : 'group';
  if (node.type === 'path') return (node.shape && SHAPE_ICONS[node.shape.kind]) || 'spline';
  return TYPE_ICONS[node.type] ?? 'spline';
}

/**
 * The element of a row. It is reused while the row is visible and updated only where it differs, so that an
 * update doesn't interrupt a press, a drag or a rename.
 */
export class LayerRowView {
  readonly el: HTMLElement;
  readonly name = buildElement('span.row-name');
  private readonly eye = actButton('eye');
  private readonly lock = actButton('lock');
  private readonly twisty = actButton('twisty');
  private readonly target = actButton('target');
  private readonly thumb = buildElement('span.row-thumb');
  private shown: LayerRowState | null = null;

  constructor() {
    this.twisty.setAttribute('aria-hidden', 'true');
    this.el = buildElement(
      'div.layer-row',
      { role: 'treeitem', draggable: true },
      buildElement('span.row-color'),
      this.eye,
      this.lock,
      buildElement('span.row-indent'),
      this.twisty,
      this.thumb,
      this.name,
      this.target,
    );
  }

  get id(): string {
    return this.shown?.row.id ?? '';
  }

  show(state: LayerRowState): void {
    const old = this.shown;
    this.shown = state;
    const { row, node, height } = state;
    const { el } = this;
    if (old?.row.id !== row.id) {
      el.id = `lrow-${row.id}`;
      el.dataset.id = row.id;
    }
    if (old?.height !== height) el.style.height = `${height}px`;
    if (old?.color !== state.color) el.style.setProperty('--layer-color', layerColor(state.color));
    if (old?.node !== node || !isSameRow(old.row, row)) this.showNode(state);
    if (old?.thumbnail !== state.thumbnail || old?.node.type !== node.type) this.showThumbnail(state);
    el.classList.toggle('selected', state.selected);
    el.classList.toggle('picked', state.picked);
    el.classList.toggle('active-layer', state.active);
    el.classList.toggle('focused', state.focused);
    el.ariaSelected = String(state.selected || state.picked);
    const mark = state.selected ? 'full' : state.holdsSelected ? 'half' : '';
    if (this.target.dataset.mark !== mark) this.target.dataset.mark = mark;
  }

  private showNode({ row, node }: LayerRowState): void {
    const { el, eye, lock, twisty, target } = this;
    const name = displayName(node);
    const isLayer = node.type === 'layer';
    el.ariaLevel = String(row.depth + 1);
    el.ariaExpanded = row.hasKids ? String(row.open) : null;
    el.ariaLabel = `${name}${node.hidden ? ', hidden' : ''}${node.locked ? ', locked' : ''}`;
    el.style.setProperty('--depth', String(row.depth));
    el.classList.toggle('is-layer', isLayer);
    el.classList.toggle('template', isLayer && !!node.template);
    el.classList.toggle('dim', !!node.hidden || row.dimHidden);
    el.classList.toggle('dim-lock', row.dimLocked);

    const isOutline = isLayer && !!node.outline;
    setIcon(eye, node.hidden ? '' : isOutline ? 'eye-off' : 'eye');
    eye.ariaLabel = node.hidden ? 'Show' : 'Hide';
    setIcon(lock, node.locked ? 'lock' : '');
    lock.ariaLabel = node.locked ? 'Unlock' : 'Lock';
    setIcon(twisty, row.hasKids ? (row.open ? 'chevron-down' : 'chevron-right') : '');
    target.ariaLabel = `Select ${name}`;
    this.showName(node, name);
  }

  /** Adds an icon for the type if the name only describes the content. */
  private showName(node: Node, name: string): void {
    const typeName = liveGeneratorOf(node)?.typeName;
    if (!typeName) {
      this.name.textContent = name;
      return;
    }
    const label = `${typeName[0]}${typeName.slice(1).toLowerCase()}:`;
    const mark = buildElement(
      'span.row-kind',
      { role: 'img', 'aria-label': label },
      icon(nodeIcon(node), 12),
    );
    this.name.replaceChildren(mark, name);
  }

  private showThumbnail({ node, thumbnail }: LayerRowState): void {
    const { thumb } = this;
    thumb.hidden = thumbnail === false && node.type === 'layer';
    thumb.classList.toggle('picture', typeof thumbnail === 'string');
    if (typeof thumbnail === 'string') {
      const image = thumb.querySelector('img') ?? buildElement('img', { alt: '', draggable: 'false' });
      image.src = thumbnail;
      if (!image.isConnected) thumb.replaceChildren(image);
    } else if (thumbnail === undefined || node.type === 'layer') thumb.replaceChildren();
    else thumb.replaceChildren(icon(nodeIcon(node), 12));
  }
}

function isSameRow(a: LayerRow, b: LayerRow): boolean {
  return (
    a.depth === b.depth &&
    a.hasKids === b.hasKids &&
    a.open === b.open &&
    a.dimHidden === b.dimHidden &&
    a.dimLocked === b.dimLocked
  );
}

function actButton(act: RowAct): HTMLButtonElement {
  return buildElement(`button.row-${act}`, {
    type: 'button',
    tabIndex: -1,
    dataset: { act },
  });
}

/** Cloning an icon is much faster than creating it, which matters while scrolling. */
const icons = new Map<string, SVGSVGElement>();

function setIcon(button: HTMLElement, name: string): void {
  if (button.dataset.icon === name) return;
  button.dataset.icon = name;
  if (name && !icons.has(name)) icons.set(name, icon(name, 14));
  button.replaceChildren(...(name ? [icons.get(name)!.cloneNode(true)] : []));
}

/** Validates a layer color from a document, because other CSS values could load external resources. */
function layerColor(color: string): string {
  return isHexColor(color) ? normalizeHex(color) : LAYER_COLORS[0];
}
