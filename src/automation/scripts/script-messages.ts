import type { Artboard } from '../../core/document/node';

/** Describes the document to the script, as `tq.doc`. */
export interface DocumentSummary {
  name: string;
  units?: string;
  artboards: Pick<Artboard, 'name' | 'x' | 'y' | 'w' | 'h'>[];
}

/** Messages from the program to the script's frame. */
export type ToScript =
  | { __tq: 'run'; source: string; doc: DocumentSummary }
  | { __tq: 'reply'; id: number; value?: unknown; error?: string };

/** Messages from the frame. They are untrusted, so use `readMessage`. */
export type FromScript =
  | { __tq: 'ready' }
  | { __tq: 'call'; id: number; method: string; args: unknown[] }
  | { __tq: 'done'; value?: string; error?: string };

export function readMessage(data: unknown): FromScript | null {
  if (typeof data !== 'object' || data === null) return null;
  const { __tq: kind, id, method, args, value, error } = data as Record<string, unknown>;
  const text = (given: unknown) => (given == null ? undefined : String(given));
  if (kind === 'ready') return { __tq: kind };
  if (kind === 'done') return { __tq: kind, value: text(value), error: text(error) };
  if (kind !== 'call' || typeof id !== 'number') return null;
  return { __tq: kind, id, method: String(method), args: Array.isArray(args) ? args : [] };
}
