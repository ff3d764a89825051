import { deepEqual } from '../../base/equal';
import type { NodePatch, RootRecord, Sides } from '../../core/document/node';
import type { TransparencyGridSettings } from '../../core/render/document-grid';
import { type TypeOptions, typeOptionsOf } from '../../engines/type/layout/type-options';
import { normalizeBleed } from '../format/bleed';
import { transparencyGridOf } from './transparency-grid';

/** The settings in the Document Setup dialog, with lengths in points. Missing ones stay unchanged. */
export interface DocumentSetup {
  units?: string;
  bleed?: Sides;
  /** The index of the artboard to resize. */
  artboard?: number;
  width?: number;
  height?: number;
  showImagesInOutline?: boolean;
  transparencyGrid?: Partial<TransparencyGridSettings>;
  typeOptions?: Partial<TypeOptions>;
}

/** Lengths that differ by less than this, in points, count as equal. */
const SAME_LENGTH = 1e-6;

/** Returns only the settings that change. */
export function documentSetupPatch(root: RootRecord, setup: DocumentSetup): NodePatch {
  const patch: NodePatch = {};
  if (setup.units && setup.units !== root.units) patch.units = setup.units;
  if (setup.bleed && !deepEqual(setup.bleed, normalizeBleed(root.bleed))) patch.bleed = setup.bleed;

  const { artboard: index = -1, width: w, height: h } = setup;
  const board = root.artboards[index];
  const isOther = (a: number, b: number) => Math.abs(a - b) > SAME_LENGTH;
  if (board && w !== undefined && h !== undefined && (isOther(w, board.w) || isOther(h, board.h)))
    patch.artboards = root.artboards.with(index, { ...board, w, h });

  const { showImagesInOutline } = setup;
  if (showImagesInOutline !== undefined && showImagesInOutline !== !!root.showImagesInOutline)
    patch.showImagesInOutline = showImagesInOutline;

  const [type, grid] = [typeOptionsOf(root), transparencyGridOf(root)];
  const typeOptions = { ...type, ...setup.typeOptions };
  if (!deepEqual(typeOptions, type)) patch.typeOptions = typeOptions;
  const transparencyGrid = { ...grid, ...setup.transparencyGrid };
  if (!deepEqual(transparencyGrid, grid)) patch.transparencyGrid = transparencyGrid;
  return patch;
}
