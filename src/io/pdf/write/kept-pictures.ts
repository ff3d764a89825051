import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { RootRecord } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';

/**
 * Caches flattened artwork for files that are written one after the other. For example, the shared background
 * of a thousand tickets is drawn only once. Results that a file doesn't use are dropped with the next one.
 */
export class KeptPictures {
  private readonly unseen: readonly (keyof RootRecord)[];
  private found = new Map<string, unknown>();
  private before = new Map<string, unknown>();

  /** `unseen` lists fields of the root that differ between files but don't affect how artwork looks. */
  constructor(unseen: readonly (keyof RootRecord)[]) {
    this.unseen = unseen;
  }

  nextFile(): void {
    [this.before, this.found] = [this.found, new Map()];
  }

  async get<T>(key: string, make: () => Promise<T>): Promise<T> {
    const known = (this.found.get(key) ?? this.before.get(key)) as { value: T } | undefined;
    const kept = known ?? { value: await make() };
    this.found.set(key, kept);
    return kept.value;
  }

  /**
   * Describes the look of an area as text: equal texts mean equal pictures. Returns null if the area has
   * texts or generated artwork, which depend on things elsewhere. `isDrawn` excludes objects above the
   * picture. `parts` are the objects that it shows.
   */
  lookOf(
    doc: DocumentView,
    area: Rect,
    {
      ids,
      isDrawn,
      parts,
    }: { ids: readonly string[]; isDrawn(id: string): boolean; parts: readonly string[] },
  ): string | null {
    const seen: unknown[] = [];
    // Pictures extend to whole pixels.
    const reach = inflateRect(area, 1);
    const visit = (id: string, isPart: boolean): boolean => {
      const node = doc.get(id);
      if (!node || node.hidden || !isDrawn(id)) return true;
      // Clipping paths and the parts of a compound path have no painted bounds.
      const bounds = isPart ? reach : sharedBounds(doc, node, 'painted');
      if (!bounds || !rectsIntersect(bounds, reach)) return true;
      if (node.type === 'text' || node.live) return false;
      const { id: _, parent, children = [], ...look } = node;
      seen.push(look, children.length, parts.indexOf(id));
      const haveParts = node.type === 'compound' || (node.type === 'group' && !!node.clip);
      return children.every(child => visit(child, haveParts));
    };
    if (!ids.every(id => visit(id, false))) return null;
    const { children, ...root } = doc.root;
    for (const name of this.unseen) delete (root as Partial<RootRecord>)[name];
    const text = JSON.stringify([area, seen, root]);
    const pictures = [...doc.assets].flatMap(([id, { data }]) => (text.includes(id) ? data : []));
    return [text, ...pictures].join('\n');
  }
}
