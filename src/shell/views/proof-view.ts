import { roundTo } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import './proof-view.css';

/** A color proof: a filter that simulates another output device or kind of vision. */
export interface ProofSetup {
  label: string | ((app: App) => string);
  /** The color space of the filter. */
  space: 'sRGB' | 'linearRGB';
  /** The SVG filter primitives that are used without color management. */
  body: string;
  /** True if the proof only works with color management. */
  needsHook?: boolean;
  /** True if color management registers the command. */
  ownCommand?: boolean;
}

/** Hooks of color management. */
export const proofHooks: {
  /** Returns the primitives of an exact filter. */
  body?(key: string): string | null | undefined;
  /** Returns true if the editor's canvas already draws proof colors itself. */
  canvas?(editor: Editor): boolean;
} = {};

const IDENTITY = '<feColorMatrix type="matrix" values="1 0 0 0 0 0 1 0 0 0 0 0 1 0 0 0 0 0 1 0"/>';
const linear = (channel: string, slope: number, intercept: number): string =>
  `<feFunc${channel} type="linear" slope="${slope}" intercept="${intercept}"/>`;
const PRESS =
  '<feColorMatrix type="saturate" values="0.8"/>' +
  `<feComponentTransfer>${linear('R', 0.9, 0.045)}${linear('G', 0.9, 0.04)}${linear('B', 0.88, 0.035)}</feComponentTransfer>`;

/** Returns a filter with one matrix row each for red, green and blue. */
function matrix(...rows: [r: number, g: number, b: number][]): string {
  const values = [...rows.flatMap(row => [...row, 0, 0]), 0, 0, 0, 1, 0].map(value => roundTo(value, 6));
  return `<feColorMatrix type="matrix" values="${values.join(' ')}"/>`;
}

/** In menu order. */
export const PROOF_SETUPS: Record<string, ProofSetup> = {
  cmyk: { label: 'Working CMYK (approximate press)', space: 'sRGB', body: PRESS },
  mac18: { label: 'Legacy Mac RGB (Gamma 1.8)', space: 'sRGB', body: IDENTITY, needsHook: true },
  srgb: { label: 'Internet Standard RGB (sRGB)', space: 'sRGB', body: IDENTITY, needsHook: true },
  monitor: { label: 'Monitor RGB', space: 'sRGB', body: IDENTITY, needsHook: true },
  grayscale: { label: 'Grayscale', space: 'sRGB', body: '<feColorMatrix type="saturate" values="0"/>' },
  protanopia: {
    label: 'Color Blindness: Protanopia',
    space: 'linearRGB',
    body: matrix(
      [0.152286, 1.052583, -0.204868],
      [0.114503, 0.786281, 0.099216],
      [-0.003882, -0.048116, 1.051998],
    ),
  },
  deuteranopia: {
    label: 'Color Blindness: Deuteranopia',
    space: 'linearRGB',
    body: matrix(
      [0.367322, 0.860646, -0.227968],
      [0.280085, 0.672501, 0.047413],
      [-0.01182, 0.04294, 0.968881],
    ),
  },
  tritanopia: {
    label: 'Color Blindness: Tritanopia',
    space: 'linearRGB',
    body: matrix(
      [1.255528, -0.076749, -0.178779],
      [-0.078411, 0.930809, 0.147602],
      [0.004733, 0.691367, 0.3039],
    ),
  },
  custom: { label: 'Custom', space: 'sRGB', body: IDENTITY, needsHook: true, ownCommand: true },
};

/** The element with the filters that canvases and swatches use. */
let filterElement: HTMLElement | null = null;

/**
 * Applies the proof of each editor to its canvas, and that of the active editor to the swatches of the
 * interface.
 */
export function applyProofView(app: App, { refresh = false }: { refresh?: boolean } = {}): void {
  const active = app.editor?.viewOptions.proofColors ? app.editor : null;
  const proofing = app.editors.filter(({ viewOptions }) => viewOptions.proofColors);
  if (proofing.length) writeFilters(new Set(proofing.map(setupOf)), refresh);
  for (const [editor, view] of app.views) {
    const proofs = editor.viewOptions.proofColors && !proofHooks.canvas?.(editor);
    view.art.style.filter = proofs ? filterOf(editor) : '';
  }
  // Popovers and dialogs are outside the root element of the app.
  for (const { classList, style } of [app.root, document.documentElement]) {
    classList.toggle('proof-colors', !!active);
    if (active) style.setProperty('--proof-filter', filterOf(active));
    else style.removeProperty('--proof-filter');
  }
}

const setupOf = ({ viewOptions }: Editor): string => viewOptions.proof || 'cmyk';
const filterOf = (editor: Editor): string => `url(#tq-proof-${setupOf(editor)})`;

/** Writes only the filters in use, since exact ones take time to compute. */
function writeFilters(setups: ReadonlySet<string>, refresh: boolean): void {
  if (!filterElement?.isConnected) {
    filterElement = buildElement('div.proof-filters', { 'aria-hidden': 'true' });
    document.body.append(filterElement);
  }
  const isThere = (key: string) => !!filterElement!.querySelector(`#tq-proof-${key}`);
  if (refresh || ![...setups].every(isThere)) filterElement.innerHTML = proofFilterSvg(setups);
}

function proofFilterSvg(setups: ReadonlySet<string>): string {
  const filters = Object.entries(PROOF_SETUPS).flatMap(([key, setup]) => {
    if (!setups.has(key)) return [];
    const exact = proofHooks.body?.(key);
    const space = exact ? 'sRGB' : setup.space;
    return `<filter id="tq-proof-${key}" x="0" y="0" width="100%" height="100%" color-interpolation-filters="${space}">${exact || setup.body}</filter>`;
  });
  return `<svg width="0" height="0"><defs>${filters.join('')}</defs></svg>`;
}
