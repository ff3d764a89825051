/*
 * Connects pattern paints to the app: canvas drawing, panel previews, SVG and PDF output, swatch
 * libraries and pattern editing. The hooks are registered at once, but the drawing and export code
 * sits in a separately imported chunk that each hook asks for when it is called. While that chunk
 * isn't available, the hooks return null, the unchanged node or an empty list. What is plugged or
 * wrapped is handed to `app.own`.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug, wrap } from '../../base/plug';
import { definitionKinds } from '../../core/document/definitions';
import { type ArtworkPlace, artworkElsewhere } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { isLiveNode } from '../../core/live/live-kinds';
import { hasPathEffects } from '../../core/live/path-effects';
import { drawHooks } from '../../core/render/draw-hooks';
import {
  editTiles,
  PATTERN_KIND,
  type PatternSwatch,
  patternsOf,
} from '../../engines/paint/pattern-definitions';
import { exportBakers, pdfOverprintWriters, pdfPaintWriters, svgPaintWriters } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { paintCssRenderers } from '../../shell/ui/paint-swatch';
import { installPatternEditing } from './editing/install-pattern-editing';
import { registerPatternIcons } from './pattern-icons';

/** In the order of `builtinPatternLibraries`. */
const LIBRARY_NAMES = ['Patterns: Geometric', 'Patterns: Nature', 'Patterns: Lines and Grids'];

/**
 * Shared by all hooks below, so they use the same loaded chunk.
 */
const artwork = artworkModule(() => import('./pattern-artwork'));

/** Adds pattern paints to the canvas, to panels and to exports. */
export function installPatternPaints(app: Pick<App, 'own' | 'editor'>): void {
  // The canvas hook is common to all paint types, so it passes other paints on to the earlier
  // hook. The other wrapped hooks are keyed by "pattern" and ignore any earlier one.
  app.own(
    wrap(
      drawHooks,
      'paintStyle',
      earlier => (context, doc, node, paint, glyphMatrix) =>
        paint.type === 'pattern'
          ? (now(artwork)?.patternCanvasPaint(context, doc, node, paint, glyphMatrix) ?? null)
          : (earlier?.(context, doc, node, paint, glyphMatrix) ?? null),
    ),
    wrap(
      paintCssRenderers,
      'pattern',
      () => paint => now(artwork)?.patternCssBackground(paint, app.editor?.doc ?? null) ?? null,
    ),
    wrap(
      svgPaintWriters,
      'pattern',
      () =>
        (...paint) =>
          now(artwork)?.writePatternSvg(...paint) ?? null,
    ),
    wrap(
      pdfPaintWriters,
      'pattern',
      () => (painter, context, paint) => now(artwork)?.writePatternPdf(painter, context, paint) ?? null,
    ),
    wrap(
      pdfOverprintWriters,
      'pattern',
      () =>
        (...paint) =>
          now(artwork)?.writePatternCopies(...paint) ?? null,
    ),
    plug(exportBakers, {
      key: 'pattern',
      test: isPatternPainted,
      // Don't expand patterns that are only drawn: the background would show between adjacent copies.
      bake: (node, view, extra, drawn) =>
        drawn ? node : (now(artwork)?.bakePatternFill(node, view, extra) ?? node),
    }),
    plug(artworkElsewhere, PATTERN_TILES),
  );
}

/**
 * Returns whether the node itself has a pattern paint. The generated artwork of live objects is tested
 * separately.
 */
function isPatternPainted(node: Node): boolean {
  // Text can be painted per run, so a pattern on a single run is enough for the whole node to
  // count.
  const { type, fill, stroke } = node;
  if (type !== 'path' && type !== 'compound' && type !== 'text') return false;
  const paints = [
    fill,
    stroke,
    ...(type === 'text' ? (node.runs ?? []).flatMap(run => [run.fill, run.stroke]) : []),
  ];
  return paints.some(paint => paint?.type === 'pattern') && !isLiveNode(node) && !hasPathEffects(node);
}

export const PATTERN_TILES: ArtworkPlace = {
  // A pattern whose view isn't available yet adds nothing to the list, instead of a gap.
  views: doc => patternsOf(doc).flatMap(pattern => now(artwork)?.patternArtDocument(doc, pattern) ?? []),
  edit: editTiles,
};

/** Installs pattern paints, libraries and editing. */
export function installPatterns(app: App): void {
  registerPatternIcons();
  installPatternPaints(app);
  // The names are listed without importing the libraries. The first fetch imports them, and each
  // entry then picks its library by index, so both lists must keep the same order.
  const libraries = loadOnce(async () => (await import('./pattern-libraries')).builtinPatternLibraries());
  app.own(
    plug(definitionKinds, PATTERN_KIND),
    wrap(app, 'extraSwatchLibraries', earlier => () => [
      ...(earlier?.() ?? []),
      ...LIBRARY_NAMES.map((name, i) => ({ name, fetch: async () => (await libraries())[i] })),
    ]),
  );
  installPatternEditing(app);
  rememberSeenPatterns(app);
}

/**
 * Remembers the patterns of all open documents, for panels that show a paint without knowing its document.
 */
function rememberSeenPatterns(app: App): void {
  // The list handled last, compared by identity, so that frequent events cost little while the
  // patterns are unchanged.
  let seen: readonly PatternSwatch[] | null = null;
  app.on('chrome', () => {
    const patterns = app.editor && patternsOf(app.editor.doc);
    // `seen` isn't updated while the chunk is missing, so the same patterns are tried again at the
    // next event.
    if (!patterns || patterns === seen || !artwork.value) return;
    seen = patterns;
    artwork.value.rememberPatterns(patterns);
  });
}
