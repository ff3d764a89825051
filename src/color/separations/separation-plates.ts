import type { Editor } from '../../core/editor/editor';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { PROCESS_INK_NAMES, PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import type { Three } from '../../engines/color/icc/solve-inks';
import { hexToRgb, rgbToHex } from '../../engines/paint/color';
import type { App } from '../../shell/app/app';
import {
  documentCmykProfile,
  documentRgbProfile,
  documentRgbToCmykTransform,
} from '../management/document-profiles';
import { lutTexture3d } from '../proof/lut-texture';
import type { ProofLook } from '../proof/plate-look';
import { inkModelOf } from './ink-model';
import { platesUsed } from './plates-used';
import { separationsOptions } from './separations-options';
import { type SpotInk, spotInks } from './spot-inks';

/** A printing plate. */
export interface Plate {
  /** `c`, `m`, `y`, `k`, or the swatch id of a spot ink. */
  id: string;
  name: string;
  /** `#rrggbb` */
  color: string;
  spot: boolean;
}

/**
 * Returns the process plates and the spot plates of a document. Unused spot inks are left out if the options
 * say so.
 */
export function separationPlates(app: App, editor: Editor): Plate[] {
  const { inks } = inkModelOf(documentCmykProfile(app, editor.doc));
  const process = PROCESS_INKS.map((id, i): Plate => {
    const [r, g, b] = inks[i].map(channel => channel * 255);
    return { id, name: PROCESS_INK_NAMES[id], color: rgbToHex({ r, g, b }), spot: false };
  });
  const spots = separationsOptions(editor).usedOnly ? usedSpotInks(app, editor) : spotInks(editor.doc);
  return [...process, ...spots.map(({ id, name, color }) => ({ id, name, color, spot: true }))];
}

/** Returns the spot inks used by visible artwork, or all if some artwork can't be generated. */
export function usedSpotInks(app: App, { doc }: Pick<Editor, 'doc'>): SpotInk[] {
  const inks = spotInks(doc);
  if (!inks.length) return inks;
  try {
    const { spots } = platesUsed(doc, documentCmykProfile(app, doc), documentRgbProfile(app, doc));
    return inks.filter(({ id }) => spots.has(id));
  } catch {
    return inks;
  }
}

/** Describes how the selected plates are shown. */
export interface SeparationsLook extends ProofLook {
  show: readonly boolean[];
  transform: ColorTransform;
  /** The spot inks to draw, up to the maximum that can be shown at once. */
  inks: readonly { id: string; absorb: Three }[];
}

/** Sample points per channel of the lookup table. */
const POINTS = 17;

/** Returns null if no conversion between the document's profiles exists. */
export function separationsParams(app: App, editor: Editor): SeparationsLook | null {
  const transform = documentRgbToCmykTransform(app, editor.doc);
  if (!transform) return null;
  const { hidden, single } = separationsOptions(editor);
  const { overprints, gain, blackRel } = inkModelOf(documentCmykProfile(app, editor.doc));
  const visible = separationPlates(app, editor).filter(({ id }) => !hidden.includes(id));
  const used = new Set(usedSpotInks(app, editor).map(({ id }) => id));
  const inks = visible
    .filter(({ id, spot }) => spot && used.has(id))
    .map(({ id, color }) => {
      const { r, g, b } = hexToRgb(color);
      return { id, absorb: [1 - r / 255, 1 - g / 255, 1 - b / 255] as Three };
    });
  const [only] = visible;
  return {
    mode: 'separations',
    lut: lutTexture3d(`sep:${transform.key}`, POINTS, transform.fast),
    show: PROCESS_INKS.map(ink => !hidden.includes(ink)),
    single:
      !single || visible.length !== 1 ? -1 : only.spot ? 4 : PROCESS_INKS.indexOf(only.id as ProcessInk),
    overprints,
    gain,
    blackRel,
    transform,
    inks,
  };
}
