import { isFiniteNumber } from '../../base/numbers';
import type { Document } from '../../core/document/document';
import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import type { AppearanceItem, Effect } from '../../core/document/node';
import {
  DEFAULT_RASTER_OPTIONS,
  PPI_RANGE,
  RASTER_COLOR_MODELS,
  type RasterOptions,
} from '../../engines/filters/raster-options';
import type { GraphicStyleFields } from '../styles/graphic-styles';

declare module '../../core/document/node' {
  interface RootRecord {
    /** The settings for raster effects and rasterized artwork, apart from `rasterResolution`. */
    rasterOptions?: Omit<RasterOptions, 'resolution'>;
  }
}

/** Returns the raster settings of a document. Invalid values are replaced with the defaults. */
export function documentRasterSettings({ root }: DocumentView): RasterOptions {
  const { rasterResolution: resolution, rasterOptions } = root;
  const { colorModel, background, antialias, padding }: Partial<RasterOptions> = rasterOptions ?? {};
  const [least, most] = PPI_RANGE;
  const isSound = isFiniteNumber(resolution) && resolution >= least && resolution <= most;
  return {
    colorModel: RASTER_COLOR_MODELS.find(({ value }) => value === colorModel)?.value ?? 'rgb',
    resolution: isSound ? resolution : DEFAULT_RASTER_OPTIONS.resolution,
    background: background === 'white' ? 'white' : 'transparent',
    antialias: antialias !== false,
    padding: isFiniteNumber(padding) ? Math.max(0, padding) : 0,
  };
}

/** Changes the raster settings and updates all effects that use them. Must run inside a transaction. */
export function applyDocumentRasterSettings(doc: Document, changes: Partial<RasterOptions>): void {
  const settings = { ...documentRasterSettings(doc), ...changes };
  const { resolution, ...rasterOptions } = settings;
  doc.updateRoot({ rasterResolution: resolution, rasterOptions });
  walkArtwork(doc, node => {
    const look = followingLook(node, settings);
    if (look) doc.update(node.id, look);
  });
  const { graphicStyles } = doc.root;
  if (!graphicStyles?.some(({ style }) => followingLook(style, settings))) return;
  doc.updateRoot({
    graphicStyles: graphicStyles.map(each => ({
      ...each,
      style: { ...each.style, ...followingLook(each.style, settings) },
    })),
  });
}

type Look = Pick<GraphicStyleFields, 'effects' | 'appearance' | 'groupAppearance'>;

/** Returns the changes to an object or style that uses the document's settings, or null if it doesn't. */
function followingLook(look: Look, settings: RasterOptions): Look | null {
  const changed: Look = {};
  if (look.effects?.some(followsDocument)) changed.effects = followingEffects(look.effects, settings);
  for (const key of ['appearance', 'groupAppearance'] as const)
    if (look[key]?.some(({ effects }) => effects?.some(followsDocument)))
      changed[key] = look[key].map(item => followingItem(item, settings));
  return Object.keys(changed).length ? changed : null;
}

function followingItem(item: AppearanceItem, settings: RasterOptions): AppearanceItem {
  return item.effects ? { ...item, effects: followingEffects(item.effects, settings) } : item;
}

function followingEffects(effects: readonly Effect[], settings: RasterOptions): Effect[] {
  return effects.map(effect => (followsDocument(effect) ? { ...effect, ...settings } : effect));
}

function followsDocument({ type, useDocument }: Effect): boolean {
  return type === 'rasterize' && !!useDocument;
}
