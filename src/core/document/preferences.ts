import { Emitter } from '../../base/emitter';

/**
 * The keys that the tables below hold. Whatever else a feature stores it adds in its own folder by declaration
 * merging, and calls `declarePreferences` beside it.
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
  /** Whose file dialog opens: the program's own or the platform's. */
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

/** A file that was opened or saved: one of the cloud by its path, a local one by its stored handle. */
export interface RecentFileEntry {
  kind: 'cirrane' | 'local';
  path: string | null;
  name: string;
  /** Milliseconds since 1970. */
  when: number;
  handleId?: string;
}

/** What the program itself starts with. */
const PREFERENCE_DEFAULTS = {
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
  undoLevels: 200,
  constrainAngle: 0,
  cornerRadius: 12,
  dockTab: 'properties',
  dockOpen: true,
  openPanels: [],
  recentFiles: [],
  alignmentGuides: true,
  showStartScreen: true,
  lastRect: null,
  lastEllipse: null,
  exportScale: 2,
  prefsSection: 'general',
} satisfies Partial<PreferenceValues>;

/** What the Preferences dialog edits, with the values that its reset writes back. */
export const PREFERENCES_DIALOG_DEFAULTS = {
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
} satisfies Partial<PreferenceValues>;

const defaults: Partial<PreferenceValues> = { ...PREFERENCE_DEFAULTS, ...PREFERENCES_DIALOG_DEFAULTS };

/**
 * Says what a feature's keys are until somebody sets them; nothing is stored for it. Belongs in the module that adds
 * the keys to `PreferenceValues`, so that whoever reads them has loaded it.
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

/** The part of the page's small key-value store that preferences need. */
export interface PreferenceStorage {
  getItem(key: string): string | null;
  setItem(key: string, text: string): void;
}

export interface PreferenceEvents {
  change: { key: keyof PreferenceValues; value: unknown };
  /** The storage took no more; the values hold for this run. */
  unwritten: undefined;
}

const STORAGE_KEY = 'tessary:prefs';

/** Beyond so many characters, as with large libraries, writing the record can be felt. */
const LARGE = 200_000;
/** A plain value then waits so long for others, in milliseconds. Lists don't: other windows may be adding to them. */
const WRITE_DELAY = 400;

/**
 * The settings of all features in one stored record. The store never shows an error: without storage its
 * values hold for this run, and `set` and `save` answer whether they were written.
 */
export class Preferences extends Emitter<PreferenceEvents> {
  readonly storage: PreferenceStorage | null;
  /** What was stored or set. Writing a member here changes what `get` returns without saving and without an event. */
  readonly values: Partial<PreferenceValues>;
  /** The keys that this window has set, and those among them whose value isn't written yet. */
  private readonly own = new Set<string>();
  private readonly unsaved = new Set<string>();
  /** The stored text as it was last read or written, with the text of each key: only what changes is written anew. */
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

  /** What was set, or the default of the key; that also where something else than such a value is stored. */
  get<K extends keyof PreferenceValues>(key: K): PreferenceValues[K] {
    const value = this.values[key];
    return (isLike(value, defaults[key]) ? value : defaults[key]) as PreferenceValues[K];
  }

  /** What holds now: all defaults, and what was set. */
  all(): Partial<PreferenceValues> {
    return { ...defaults, ...this.values };
  }

  /** Whether a value from elsewhere is of the kind that a key has by default, or else of that which it has now. */
  accepts(key: string, value: unknown): boolean {
    const name = key as keyof PreferenceValues;
    return isLike(value, defaults[name] ?? this.values[name]);
  }

  /**
   * Changes and saves a value and then emits `change`; the very same value again does nothing. Answers
   * whether the value is safely stored by now.
   */
  set<K extends keyof PreferenceValues>(key: K, value: PreferenceValues[K]): boolean {
    if (value === this.get(key)) return !this.unsaved.has(key);
    this.values[key] = value;
    this.touch(key);
    const waits = typeof value !== 'object' && this.known.text.length > LARGE;
    const saved = waits ? this.saveSoon() : this.save();
    this.emit('change', { key, value });
    return saved;
  }

  /**
   * Takes a value afresh from storage. Whoever adds to a list that other windows may have changed meanwhile
   * reads it this way first, else their entries would be lost.
   */
  reread<K extends keyof PreferenceValues>(key: K): PreferenceValues[K] {
    const stored = this.unsaved.has(key) ? undefined : this.storedParts()?.get(key);
    if (stored !== undefined) this.values[key] = JSON.parse(stored);
    return this.get(key);
  }

  /**
   * Like `set`, but what can't be stored isn't kept either, and nobody but the caller learns of it. For what may be
   * large: as long as it waited for room, nothing else would be stored.
   */
  setIfStored<K extends keyof PreferenceValues>(key: K, value: PreferenceValues[K]): boolean {
    const parts = this.parts();
    if (!parts || !this.write(withPart(parts, key, value))) return false;
    this.values[key] = value;
    this.own.add(key);
    this.emit('change', { key, value });
    return true;
  }

  /** Stores what isn't yet; answers whether it could be written. */
  save(): boolean {
    clearTimeout(this.waiting);
    this.waiting = undefined;
    const parts = this.parts();
    if (!parts) return false;
    const isWritten = this.write(parts);
    if (!isWritten) this.emit('unwritten');
    return isWritten;
  }

  private saveSoon(): false {
    this.waiting ??= setTimeout(() => this.save(), WRITE_DELAY);
    return false;
  }

  /**
   * What this window has set, laid over what is stored by now, so that windows don't undo each other's settings. Null
   * without access to the storage.
   */
  private parts(): Map<string, string> | null {
    const stored = this.storedParts();
    if (!stored) return null;
    const parts = new Map(stored);
    for (const key of this.own)
      if (this.unsaved.has(key) || !parts.has(key))
        withPart(parts, key, this.values[key as keyof PreferenceValues]);
    for (const old of Object.keys(PREFERENCE_RENAMES)) parts.delete(old);
    return parts;
  }

  /** The text of each stored key; null without access to the storage. */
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

  private touch(key: string): void {
    this.own.add(key);
    this.unsaved.add(key);
  }

  /** Gives stored values of earlier versions their names of today. */
  private carryOver(values: Record<string, unknown>): void {
    for (const [old, current] of Object.entries(PREFERENCE_RENAMES)) {
      if (!Object.hasOwn(values, old)) continue;
      values[current] = values[old];
      delete values[old];
      this.touch(current);
    }
    const section = String(values.prefsSection);
    if (Object.hasOwn(PREFS_SECTION_RENAMES, section)) {
      values.prefsSection = PREFS_SECTION_RENAMES[section];
      this.touch('prefsSection');
    }
  }
}

/** Whether a stored value can stand in the place of the default. */
function isLike(value: unknown, usual: unknown): boolean {
  if (value === undefined) return false;
  if (usual === undefined || usual === null) return true;
  if (typeof usual === 'number') return Number.isFinite(value);
  // Choices among texts may also have numbers.
  if (typeof usual === 'string') return typeof value === 'string' || typeof value === 'number';
  return value !== null && typeof value === typeof usual && Array.isArray(value) === Array.isArray(usual);
}

/** The page's own store, or null where there is none or the browser refuses it. */
function defaultPreferenceStorage(): PreferenceStorage | null {
  try {
    return globalThis.localStorage ?? null;
  } catch {
    return null;
  }
}

/** Nothing is stored for a value that is absent. */
function withPart(parts: Map<string, string>, key: string, value: unknown): Map<string, string> {
  const part: string | undefined = JSON.stringify(value);
  if (part === undefined) parts.delete(key);
  else parts.set(key, part);
  return parts;
}

/** What is stored, as text; null when there is no access to it at all. */
function readText(storage: PreferenceStorage | null): string | null {
  try {
    return storage ? (storage.getItem(STORAGE_KEY) ?? '{}') : null;
  } catch {
    return null;
  }
}

/** The stored record, empty when its text can't be read. */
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
