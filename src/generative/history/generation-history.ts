import { Emitter } from '../../base/emitter';
import { isRecord } from '../../base/is-record';
import { newId } from '../../core/document/ids';
import type { PreferenceStorage } from '../../core/document/preferences';
import type { TraceResult } from '../../engines/tracing/trace-result';

export type GenerationKind = 'vectors' | 'shapeFill' | 'pattern' | 'recolor' | 'text';

export const GENERATION_KINDS: Readonly<Record<GenerationKind, string>> = {
  vectors: 'Vectors',
  shapeFill: 'Shape Fill',
  pattern: 'Pattern',
  recolor: 'Recolor',
  text: 'Text',
};

/** One result of a generation: a traced picture, a palette or a text. */
export interface GenerationItem {
  result?: TraceResult;
  name?: string;
  colors?: string[];
  text?: string;
}

export interface GenerationEntry {
  id: string;
  kind: GenerationKind;
  prompt: string;
  /** The other settings of the request, in the feature's own format. */
  settings: Record<string, unknown>;
  /** Milliseconds since 1970. */
  time: number;
  items: GenerationItem[];
}

export type NewGeneration = Pick<GenerationEntry, 'kind'> & Partial<Omit<GenerationEntry, 'id' | 'time'>>;

declare module '../../shell/app/app' {
  interface AppExtras {
    generativeHistory?: GenerationHistory;
  }
}

export const GENERATION_HISTORY_KEY = 'tessary.generation-history';

const MOST_ENTRIES = 40;
const LONGEST_STORED = 3_000_000;

/** The generated results, newest first. They are stored in the browser as far as there is space. */
export class GenerationHistory extends Emitter<{ change: undefined }> {
  entries: GenerationEntry[];
  private readonly storage: PreferenceStorage | null;

  constructor(storage: PreferenceStorage | null) {
    super();
    this.storage = storage;
    this.entries = this.stored();
  }

  get(id: string): GenerationEntry | undefined {
    return this.entries.find(entry => entry.id === id);
  }

  add({ kind, prompt = '', settings = {}, items = [] }: NewGeneration): GenerationEntry {
    const entry = { id: newId('gen'), kind, prompt, settings: { ...settings }, time: Date.now(), items };
    this.change([entry, ...this.entries].slice(0, MOST_ENTRIES));
    return entry;
  }

  /** Returns false if there is no such entry. */
  remove(id: string): boolean {
    const kept = this.entries.filter(entry => entry.id !== id);
    if (kept.length === this.entries.length) return false;
    this.change(kept);
    return true;
  }

  /** Removes one result. Removing the last one removes the entry. */
  removeItem(id: string, index: number): boolean {
    const entry = this.get(id);
    if (!entry || !(index in entry.items)) return false;
    if (entry.items.length === 1) return this.remove(id);
    const less = { ...entry, items: entry.items.filter((_, i) => i !== index) };
    this.change(this.entries.map(each => (each === entry ? less : each)));
    return true;
  }

  clear(): void {
    if (this.entries.length) this.change([]);
  }

  /** Reloads the entries after another window has changed them. */
  reload(): void {
    this.entries = this.stored();
    this.emit('change');
  }

  private change(entries: GenerationEntry[]): void {
    this.entries = entries;
    try {
      this.storage?.setItem(GENERATION_HISTORY_KEY, storedText(entries));
    } catch {
      // Entries that can't be stored are kept until the page closes.
    }
    this.emit('change');
  }

  private stored(): GenerationEntry[] {
    try {
      const entries: unknown = JSON.parse(this.storage?.getItem(GENERATION_HISTORY_KEY) ?? '[]');
      return Array.isArray(entries) ? entries.filter(isEntry) : [];
    } catch {
      return [];
    }
  }
}

/** Returns the newest entries that fit into the storage, as JSON. Skips single entries that are too large. */
function storedText(entries: readonly GenerationEntry[]): string {
  const kept: string[] = [];
  let length = 2;
  for (const entry of entries) {
    const text = JSON.stringify(entry);
    if (text.length + 2 > LONGEST_STORED) continue;
    length += text.length + (kept.length ? 1 : 0);
    if (length > LONGEST_STORED) break;
    kept.push(text);
  }
  return `[${kept.join(',')}]`;
}

function isEntry(value: unknown): value is GenerationEntry {
  return (
    isRecord(value) &&
    !!value.id &&
    Object.hasOwn(GENERATION_KINDS, String(value.kind)) &&
    Array.isArray(value.items)
  );
}

/** Describes how long ago a time was. */
export function historyAge(time: number, now = Date.now()): string {
  const seconds = Math.max(0, Math.round((now - time) / 1000));
  if (seconds < 45) return 'just now';
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours} h ago` : new Date(time).toLocaleDateString();
}
