import { clamp } from '../../base/numbers';
import { Document } from '../../core/document/document';
import type { RootRecord } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import {
  artboardLayout,
  DOCUMENT_LIMITS,
  type DocumentPreset,
} from '../../shell/panels/new-document-settings';
import { nextUntitledName } from '../format/file-names';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The settings of the last documents, the newest first. */
    newDocRecent?: DocumentPreset[];
    newDocSaved?: DocumentPreset[];
    newDocCategory?: string;
    newDocUnits?: string;
    newDocAdvancedOpen?: boolean;
  }
}

/** The next free "Untitled-N" name, without taking it. */
export function peekUntitledName(app: App): string {
  return nextName(app).name;
}

export function takeUntitledName(app: App): string {
  const { name, counter } = nextName(app);
  app.untitled = counter;
  return name;
}

/** Makes and opens a document. Settings may come from stored or imported records, so sizes are kept in range. */
export function createFromSettings(app: App, settings: DocumentPreset): Editor {
  const { minSize, maxSize, maxArtboards } = DOCUMENT_LIMITS;
  const { name, units, bleed, colorMode, rasterResolution, layout, previewMode } = settings;
  const size = (value: number) => clamp(Number(value) || minSize, minSize, maxSize);
  const [width, height] = [size(settings.width), size(settings.height)];
  const artboards = clamp(Math.round(Number(settings.artboards) || 1), 1, maxArtboards);

  const number = /^Untitled-(\d+)$/.exec(name)?.[1];
  if (number) app.untitled = Math.max(app.untitled, Number(number));
  const [spacing, subdivisions] = [app.prefs.get('gridSpacing'), app.prefs.get('gridSubdivisions')];
  const grid = spacing > 0 && subdivisions >= 1 ? { spacing, subdivisions } : null;
  const doc = Document.create({
    name,
    width,
    height,
    units,
    artboards,
    bleed,
    colorMode,
    rasterResolution,
    grid,
  });
  if (artboards > 1 && layout) {
    const places = artboardLayout(artboards, width, height, settings);
    const placed = doc.artboards.map((artboard, i) => ({ ...artboard, ...places[i] }));
    // The document isn't open yet: its first state is no undo step.
    doc.nodes.set('root', { ...doc.root, artboards: placed } satisfies RootRecord);
  }
  const editor = app.addDocument(doc);
  if (previewMode === 'pixel') editor.setViewOption('pixelPreview', true);
  return editor;
}

/** A document like the last one, without asking. */
export function newDocumentQuick(app: App): Editor {
  const last = app.prefs.get('newDocRecent')?.[0] ?? { width: 612, height: 792, units: 'pt' };
  return createFromSettings(app, { ...last, name: takeUntitledName(app) });
}

const nextName = (app: App) =>
  nextUntitledName(
    app.untitled,
    app.editors.map(editor => editor.name),
  );
