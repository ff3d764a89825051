import { artworkModule, now } from '../base/artwork-modules';
import { plug, wrap } from '../base/plug';
import { generationHooks } from '../core/live/generation-count';
import { registerLiveKind } from '../core/live/live-kinds';
import { drawnAhead } from '../core/live/settled-artwork';
import { textOutlineHook } from '../core/live/styled-subpaths';
import { svgWriterHooks } from '../io/export-hooks';
import type { App } from '../shell/app/app';
import '../geometry/effects/geometry-effects';
import './distort-effects';
import './raster/rasterize-effect';
import './video/video-effects';
import { filtersAhead, hasPixelEffects } from './pixel-effect';
import { RASTER_COMMANDS } from './raster/raster-commands';
import { textEffects, textEffectsKind } from './text-effects-kind';
import { installVectorEffectCommands } from './vector-effect-commands';

const effectPictures = artworkModule(() => import('./raster/write-effect-raster'));

/** Installs the effects on outlines and pixels. */
export function installVectorEffects(app: App): void {
  registerLiveKind('textEffects', textEffectsKind);
  app.own(wrap(textOutlineHook, 'text', () => (_doc, node) => now(textEffects)?.textEffectItems(node)));
  app.own(
    plug(svgWriterHooks.element, (node, writer, depth) =>
      hasPixelEffects(node) ? now(effectPictures)?.writeEffectRaster(node, writer, depth) : null,
    ),
  );
  app.own(plug(drawnAhead, filtersAhead));
  tellOfLimits(app);
  installVectorEffectCommands(app);
  app.commands.register(RASTER_COMMANDS);
}

/**
 * Notifies the user when an object is drawn without an effect because of its size. Doesn't repeat this for
 * every change of the object.
 */
function tellOfLimits(app: App): void {
  const told = new Map<string, number>();
  const tell = wrap(generationHooks, 'exceeded', () => (node, { message }) => {
    const id = node.source ?? node.id;
    const now = performance.now();
    if (now - (told.get(id) ?? Number.NEGATIVE_INFINITY) > SILENCE) app.notify(message);
    told.set(id, now);
  });
  app.own(tell);
}

/** The time without such changes after which the notification can appear again, in milliseconds. */
const SILENCE = 10_000;
