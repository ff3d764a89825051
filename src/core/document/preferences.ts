import { Emitter } from '../../base/emitter';

/**
 * The preferences that belong to no single feature. Features add their own by declaration merging, and call
 * `declarePreferences` in the same module.
 */
export interface PreferenceValues {
  theme: string;
  /** Points that an arrow key moves the selection; ten times as far with Shift. */
  keyboardIncrement: number;
  units: string;
  previewBounds: boolean;
  scaleStrokes: boolean;
  scaleCorners: boolean;
  autoAddDelete: boolean;
  fillNewPencil: boolean;
  contextualTaskbar: boolean;
  toolbarColumns: 'auto' | 1 | 2;
  undoLevels: number;
  constrainAngle: number;
  cornerRadius: number;
  dockTab: string;
  dockOpen: boolean;
  openPanels: string[];
  recentFiles: RecentFileEntry[];
  alignmentGuides: boolean;
  showStartScreen: boolean;
  lastRect: { w: number; h: number } | null;
  lastEllipse: { w: number; h: number } | null;
  exportScale: number;

  doubleClickToIsolate: boolean;
  /** Screen pixels, as is `snapTolerance`. */
  selectionTolerance: number;
  selectBehind: boolean;
  anchorSize: number;
  strokeUnits: string;
  typeUnits: string;
  guideColor: string;
  guideStyle: 'lines' | 'dots';
  gridColor: string;
  gridStyle: 'lines' | 'dots';
  gridSpacing: number;
  gridSubdivisions: number;
  gridsInBack: boolean;
  alignmentGuideColor: string;
  alignmentGuideLabels: boolean;
  alignmentGuideHighlight: boolean;
  snapTolerance: number;
  autosaveEnabled: boolean;
  autosaveMinutes: number;
  /** Which file dialog opens: the program's own or that of the platform. */
  filesSaveDialog: 'tessary' | 'cirrane';
  filesUseDocuments: boolean;
  filesOfferSignIn: boolean;
  recentFilesMax: number;
  transformPatterns: boolean;
  showTooltips: boolean;
  zoomWithWheel: boolean;
  objectSelectionByPath: boolean;
  zoomToSelection: boolean;
  showMultiHandles: boolean;
  showArtboardNames: boolean;
  typeSizeIncrement: number;
  typeTrackingIncrement: number;
  typeBaselineIncrement: number;
  typePlaceholder: boolean;
  showRecentFonts: boolean;
  recentFontsCount: number;
  bareNumbersArePoints: boolean;
  showSliceNumbers: boolean;
  sliceLineColor: string;
  showPixelGrid: boolean;
  canvasColor: 'match' | 'white';

  /** The section in which the Preferences dialog opens. */
  prefsSection: string;
}

/** A file that was opened or saved. Cloud files have a path, local ones a stored handle. */
export interface RecentFileEntry {
  kind: 'cirrane' | 'local';
  path: string | null;
  name: string;
  /** Milliseconds since 1970. */
  when: number;
  handleId?: string;
}

/** The default of each preference. Features add theirs. */
const defaults: Partial<PreferenceValues> = {
  theme: 'system',
  keyboardIncrement: 1,
  units: 'pt',
  previewBounds: false,
  scaleStrokes: false,
  scaleCorners: false,
  autoAddDelete: true,
  fillNewPencil: false,
  contextualTaskbar: true,
  toolbarColumns: 'auto',
  dockTab: 'properties',
  dockOpen: true,
  openPanels: [],
  recentFiles: [],
  alignmentGuides: true,
  lastRect: null,
  lastEllipse: null,
  exportScale: 2,
  prefsSection: 'general',
  constrainAngle: 0,
  cornerRadius: 12,
  doubleClickToIsolate: true,
  selectionTolerance: 3,
  selectBehind: true,
  anchorSize: 6,
  strokeUnits: 'pt',
  typeUnits: 'pt',
  guideColor: 'cyan',
  guideStyle: 'lines',
  gridColor: 'default',
  gridStyle: 'lines',
  gridSpacing: 72,
  gridSubdivisions: 8,
  gridsInBack: true,
  alignmentGuideColor: 'magenta',
  alignmentGuideLabels: true,
  alignmentGuideHighlight: true,
  snapTolerance: 5,
  autosaveEnabled: true,
  autosaveMinutes: 2,
  filesSaveDialog: 'tessary',
  filesUseDocuments: true,
  filesOfferSignIn: true,
  recentFilesMax: 20,
  transformPatterns: true,
  showTooltips: true,
  zoomWithWheel: false,
  showStartScreen: true,
  objectSelectionByPath: false,
  zoomToSelection: true,
  showMultiHandles: true,
  showArtboardNames: true,
  typeSizeIncrement: 2,
  typeTrackingIncrement: 20,
  typeBaselineIncrement: 2,
  typePlaceholder: true,
  showRecentFonts: true,
  recentFontsCount: 10,
  bareNumbersArePoints: false,
  showSliceNumbers: true,
  sliceLineColor: '#e8590c',
  showPixelGrid: true,
  canvasColor: 'match',
  undoLevels: 200,
};

/**
 * Sets the defaults of a feature's preferences, without storing them. Call it in the module that adds the
 * keys to `PreferenceValues`, so that everybody who reads them has loaded it.
 */
export function declarePreferences(values: Partial<PreferenceValues>): void {
  Object.assign(defaults, values);
}

/** Stored keys of earlier versions and their names today. */
const PREFERENCE_RENAMES: Readonly<Record<string, keyof PreferenceValues>> = {
  smartGuides: 'alignmentGuides',
  smartGuideColor: 'alignmentGuideColor',
  smartGuideHighlight: 'alignmentGuideHighlight',
  smartGuideLabels: 'alignmentGuideLabels',
};

/** Earlier names of the sections that `prefsSection` can hold. */
const PREFS_SECTION_RENAMES: Readonly<Record<string, string>> = { smart: 'alignment' };

/** The part of the browser's `Storage` that preferences need. */
export interface PreferenceStorage {
  getItem(key: string): string | null;
  setItem(key: string, text: string): void;
}

export interface PreferenceEvents {
  change: { key: keyof PreferenceValues; value: unknown };
  /** Writing to storage failed; the values last until the page is closed. */
  unwritten: undefined;
}

const STORAGE_KEY = 'tessary:prefs';

/** Above this number of characters, as with large libraries, writing takes noticeably long. */
const LARGE = 200_000;
/**
 * Milliseconds for which a plain value then waits for others. Lists don't wait, since other windows may add
 * to them.
 */
const WRITE_DELAY = 400;

/**
 * The settings of all features, stored as one record. Never shows an error: without storage the values last
 * until the page is closed.
 */
export class Preferences extends Emitter<PreferenceEvents> {
  readonly storage: PreferenceStorage | null;
  /**
   * The stored and changed values. Writing here changes what `get` returns, but neither saves nor emits an
   * event.
   */
  readonly values: Partial<PreferenceValues>;
  /** Keys that this window has set and not written yet. */
  private readonly unsaved = new Set<string>();
  /** The last text read or written, and the text of each key, so that only changed values are serialized. */
  private known: { text: string; parts: ReadonlyMap<string, string> } = { text: '{}', parts: new Map() };

  private waiting: ReturnType<typeof setTimeout> | undefined;

  constructor(storage: PreferenceStorage | null = defaultPreferenceStorage()) {
    super();
    globalThis.addEventListener?.('pagehide', () => this.waiting && this.save());
    this.storage = storage;
    const values = parsed(readText(storage) ?? '{}');
    this.carryOver(values);
    this.values = values as Partial<PreferenceValues>;
    if (this.unsaved.size) this.save();
  }

  /** Returns the value of a key. Falls back to its default if nothing valid is stored. */
  get<K extends keyof PreferenceValues>(key: K): PreferenceValues[K] {
    const value = this.values[key];
    return (isLike(value, defaults[key]) ? value : defaults[key]) as PreferenceValues[K];
  }

  /** Returns all values, including defaults. */
  all(): Partial<PreferenceValues> {
    return { ...defaults, ...this.values };
  }

  /**
   * Whether a value from elsewhere has the type of the key's default, or of its current value if there is no
   * default.
   */
  accepts(key: string, value: unknown): boolean {
    const name = key as keyof PreferenceValues;
    return isLike(value, defaults[name] ?? this.values[name]);
  }

  /** Sets and saves a value, then emits `change`. Does nothing if the value is the same. */
  set<K extends keyof PreferenceValues>(key: K, value: PreferenceValues[K]): void {
    if (value === this.get(key)) return;
    this.values[key] = value;
    this.unsaved.add(key);
    if (typeof value !== 'object' && this.known.text.length > LARGE)
      this.waiting ??= setTimeout(() => this.save(), WRITE_DELAY);
    else this.save();
    this.emit('change', { key, value });
  }

  reset(key: keyof PreferenceValues): void {
    this.set(key, defaults[key] as never);
  }

  /**
   * Reads a value from storage again. Call it before adding to a list that other windows may have changed, or
   * their entries are lost.
   */
  reread<K extends keyof PreferenceValues>(key: K): PreferenceValues[K] {
    const stored = this.unsaved.has(key) ? undefined : this.storedParts()?.get(key);
    if (stored !== undefined) this.values[key] = JSON.parse(stored);
    return this.get(key);
  }

  /**
   * Like `set`, but discards a value that can't be stored, without emitting `unwritten`. Use it for large
   * values: while one waits for space, nothing else could be stored.
   */
  setIfStored<K extends keyof PreferenceValues>(key: K, value: PreferenceValues[K]): boolean {
    const parts = this.parts();
    if (!parts || !this.write(withPart(parts, key, value))) return false;
    this.values[key] = value;
    this.emit('change', { key, value });
    return true;
  }

  /** Writes all unsaved values. */
  save(): void {
    clearTimeout(this.waiting);
    this.waiting = undefined;
    const parts = this.parts();
    if (parts && !this.write(parts)) this.emit('unwritten');
  }

  /**
   * Returns the text of each key: what is stored by now, with this window's changes on top, so that windows
   * don't undo each other's settings. Null without access to storage.
   */
  private parts(): Map<string, string> | null {
    const stored = this.storedParts();
    if (!stored) return null;
    const parts = new Map(stored);
    for (const key of this.unsaved) withPart(parts, key, this.values[key as keyof PreferenceValues]);
    for (const old of Object.keys(PREFERENCE_RENAMES)) parts.delete(old);
    return parts;
  }

  /** Returns the stored text of each key; null without access to storage. */
  private storedParts(): ReadonlyMap<string, string> | null {
    const text = readText(this.storage);
    if (text === null) return null;
    if (text !== this.known.text) {
      const entries = Object.entries(parsed(text)).map(
        ([key, value]) => [key, JSON.stringify(value)] as const,
      );
      this.known = { text, parts: new Map(entries) };
    }
    return this.known.parts;
  }

  private write(parts: ReadonlyMap<string, string>): boolean {
    const members = Array.from(parts, ([key, part]) => `${JSON.stringify(key)}:${part}`);
    const text = `{${members.join(',')}}`;
    try {
      this.storage!.setItem(STORAGE_KEY, text);
    } catch {
      return false;
    }
    this.known = { text, parts };
    this.unsaved.clear();
    return true;
  }

  /** Renames stored keys and values of earlier versions. */
  private carryOver(values: Record<string, unknown>): void {
    for (const [old, current] of Object.entries(PREFERENCE_RENAMES)) {
      if (!Object.hasOwn(values, old)) continue;
      values[current] = values[old];
      delete values[old];
      this.unsaved.add(current);
    }
    const section = String(values.prefsSection);
    if (Object.hasOwn(PREFS_SECTION_RENAMES, section)) {
      values.prefsSection = PREFS_SECTION_RENAMES[section];
      this.unsaved.add('prefsSection');
    }
  }
}

/** Whether a stored value has the type of the default. */
function isLike(value: unknown, usual: unknown): boolean {
  if (value === undefined) return false;
  if (usual === undefined || usual === null) return true;
  if (typeof usual === 'number') return Number.isFinite(value);
  // A choice can have texts and numbers as values.
  if (typeof usual === 'string') return typeof value === 'string' || typeof value === 'number';
  return value !== null && typeof value === typeof usual && Array.isArray(value) === Array.isArray(usual);
}

/** Returns the browser's storage, or null if there is none or the browser denies access. */
function defaultPreferenceStorage(): PreferenceStorage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null;
  }
}

/** Removes the key if the value is undefined. */
function withPart(parts: Map<string, string>, key: string, value: unknown): Map<string, string> {
  const part: string | undefined = JSON.stringify(value);
  if (part === undefined) parts.delete(key);
  else parts.set(key, part);
  return parts;
}

/** Returns the stored text; null without access to storage. */
function readText(storage: PreferenceStorage | null): string | null {
  try {
    return storage ? (storage.getItem(STORAGE_KEY) ?? '{}') : null;
  } catch {
    return null;
  }
}

/** Parses the stored record. Returns an empty one if the text is invalid. */
function parsed(text: string): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(text);
    return stored && typeof stored === 'object' && !Array.isArray(stored)
      ? (stored as Record<string, unknown>)
      : {};
  } catch {
    return {};
  }
}
