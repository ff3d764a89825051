import type { Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../engines/geometry/results';

/** Edits are made together, so often a second that people see what happens: each one by itself would cost a frame. */
const PAUSE = 100;

/**
 * What a script changes in its document. All of it becomes one undo step while it follows each other closely, and nothing
 * of it joins what the user is in the midst of.
 */
export class ScriptEdits {
  count = 0;
  private readonly editor: Editor;
  private readonly label: string;
  private readonly coalesce = `script:${Date.now()}:${Math.random()}`;
  private waiting: (() => void)[] = [];
  /** Nodes as they will be after the waiting edits; null for those that go. */
  private readonly next = new Map<string, Node | null>();
  /** All that hold something for which an edit waits. */
  private readonly around = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private failure: { error: unknown } | null = null;

  constructor(editor: Editor, label: string) {
    this.editor = editor;
    this.label = label;
  }

  get(id: string): Node | undefined {
    const next = this.next.get(id);
    return next === undefined ? this.editor.doc.get(id) : (next ?? undefined);
  }

  /** Whether something within a node is still to be changed, so that its extent and members aren't known yet. */
  waitsWithin(id: string): boolean {
    return this.around.has(id);
  }

  update(node: Node, patch: NodePatch): void {
    const { doc } = this.editor;
    this.add(() => doc.has(node.id) && doc.update(node.id, patch));
    this.next.set(node.id, { ...node, ...patch } as Node);
    this.markAround(node.parent);
  }

  create(node: Node, parentId: string, index?: number): void {
    const { doc } = this.editor;
    this.add(() => {
      const place = doc.has(parentId) ? parentId : this.editor.targetLayer()?.id;
      if (place) doc.insert(node, place, index);
    });
    this.next.set(node.id, { ...node, parent: parentId } as Node);
    this.markAround(parentId);
  }

  async remove(id: string): Promise<void> {
    const { doc } = this.editor;
    // What was made within it goes, too.
    if (this.waitsWithin(id)) await this.flush();
    const parent = this.get(id)?.parent;
    this.add(() => doc.remove(id));
    this.markAround(parent);
    for (const each of [id, ...doc.descendants(id).map(node => node.id)]) this.next.set(each, null);
  }

  /** Makes all edits that wait, as soon as nobody else is at work in the document. */
  async flush(): Promise<void> {
    const { doc } = this.editor;
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.waiting.length) await transactionsEnded(doc);
    const edits = this.waiting;
    this.waiting = [];
    this.next.clear();
    this.around.clear();
    if (edits.length)
      doc.transact(
        this.label,
        () => {
          for (const edit of edits) edit();
        },
        { coalesce: this.coalesce },
      );
    const { failure } = this;
    this.failure = null;
    if (failure) throw failure.error;
  }

  private markAround(id: string | null | undefined): void {
    for (let each = id; each && !this.around.has(each); each = this.get(each)?.parent) this.around.add(each);
  }

  private add(edit: () => unknown): void {
    // A document that nobody may change says so at once.
    if (this.editor.doc.readOnly) this.editor.doc.transact(this.label, () => {});
    this.waiting.push(edit);
    this.count++;
    const flush = () =>
      this.flush().catch(error => {
        this.failure = { error };
      });
    this.timer ??= setTimeout(flush, PAUSE);
  }
}
