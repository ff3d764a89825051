import { clamp } from '../../base/numbers';
import { artboardGap } from '../../core/document/artboard-gap';
import { Document } from '../../core/document/document';
import type { RootRecord } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { UNITS } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { pressSwatches } from '../../engines/paint/press-swatches';
import type { App } from '../../shell/app/app';
import { normalizeBleed } from '../format/bleed';
import { nextUntitledName } from '../format/file-names';
import { artboardLayout, DOCUMENT_LIMITS, type DocumentPreset } from './new-document-settings';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Settings of recent documents, newest first. */
    newDocRecent: DocumentPreset[];
    newDocSaved: DocumentPreset[];
    /** Null until the user has chosen one. */
    newDocCategory: string | null;
    /** Null before the first document. */
    newDocUnits: string | null;
    newDocAdvancedOpen: boolean;
  }
}
declarePreferences({
  newDocRecent: [],
  newDocSaved: [],
  newDocCategory: null,
  newDocUnits: null,
  newDocAdvancedOpen: false,
});

/** Returns the next free "Untitled-N" without reserving it. */
export function peekUntitledName(app: App): string {
  return nextName(app).name;
}

export function takeUntitledName(app: App): string {
  const { name, counter } = nextName(app);
  app.untitled = counter;
  return name;
}

/** Creates and opens a document. */
export function createFromSettings(app: App, preset: DocumentPreset): Editor {
  const settings = withinLimits(preset);
  const { name, width, height, artboards, layout, previewMode } = settings;
  const number = /^Untitled-(\d+)$/.exec(name)?.[1];
  if (number) app.untitled = Math.max(app.untitled, Number(number));
  const [spacing, subdivisions] = [app.prefs.get('gridSpacing'), app.prefs.get('gridSubdivisions')];
  const grid = spacing > 0 && subdivisions >= 1 ? { spacing, subdivisions } : null;
  const doc = Document.create({ ...settings, grid });
  if (artboards > 1 && layout) {
    const places = artboardLayout(artboards, width, height, settings);
    const placed = doc.artboards.map((artboard, i) => ({ ...artboard, ...places[i] }));
    // Changed directly, without an undo step, since the document isn't open yet.
    doc.nodes.set('root', { ...doc.root, artboards: placed } satisfies RootRecord);
  }
  const editor = app.addDocument(doc);
  // Needs an active document, whose color profile determines how inks look.
  if (settings.colorMode === 'CMYK')
    doc.amendWithoutHistory('root', { swatches: pressSwatches(doc.root.swatches) });
  if (previewMode === 'pixel') editor.setViewOption('pixelPreview', true);
  return editor;
}

/** Limits settings to valid ranges, since stored or imported presets may contain anything. */
function withinLimits(preset: DocumentPreset) {
  const { minSize, maxSize, maxArtboards, maxBleed } = DOCUMENT_LIMITS;
  const within = (value: unknown, min: number, max: number) => clamp(Number(value) || min, min, max);
  const { top, bottom, left, right } = normalizeBleed(preset.bleed);
  const side = (value: number) => within(value, 0, maxBleed);
  const bleed = { top: side(top), bottom: side(bottom), left: side(left), right: side(right) };
  const units = Object.hasOwn(UNITS, preset.units) ? preset.units : 'pt';
  return {
    ...preset,
    name: String(preset.name),
    width: within(preset.width, minSize, maxSize),
    height: within(preset.height, minSize, maxSize),
    units,
    artboards: Math.round(within(preset.artboards, 1, maxArtboards)),
    bleed,
    colorMode: preset.colorMode === 'CMYK' ? ('CMYK' as const) : ('RGB' as const),
    rasterResolution: within(preset.rasterResolution, 72, 2400),
    spacing: within(preset.spacing ?? artboardGap({ bleed, units }), 0, maxSize),
    columns: Math.round(within(preset.columns, 0, maxArtboards)),
  };
}

/** Creates a document like the last one, without a dialog. */
export function newDocumentQuick(app: App): Editor {
  const last = app.prefs.get('newDocRecent')[0] ?? { width: 612, height: 792, units: 'pt' };
  return createFromSettings(app, { ...last, name: takeUntitledName(app) });
}

const nextName = (app: App) =>
  nextUntitledName(
    app.untitled,
    app.editors.map(editor => editor.name),
  );
