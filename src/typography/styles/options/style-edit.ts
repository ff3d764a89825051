import type { Document } from '../../../core/document/document';
import { PreviewTransaction } from '../../../core/document/preview-transaction';
import type { StyleAttrs, TextStyle } from '../../../core/document/text-types';
import { oncePerFrame } from '../../../shell/ui/once-per-frame';
import { uniqueStyleName } from '../style-names';
import { restyleDocument } from '../style-targets';
import { documentStyles, inheritedAttrs, type StyleKind, type StyleLists, storeStyles } from '../text-styles';
import type { StyleDraft } from './style-fields';

/** The style while it is edited, and what the document shows of it. */
export class StyleEdit implements StyleDraft {
  readonly kind: StyleKind;
  /** The styles when the dialog opened. */
  readonly lists: StyleLists;
  style: TextStyle;
  onChange: (() => void) | null = null;
  private shown = true;
  private readonly isNew: boolean;
  private readonly preview: PreviewTransaction;
  private readonly showSoon = oncePerFrame(() => this.show());

  constructor(doc: Document, kind: StyleKind, style: TextStyle, isNew: boolean, label: string) {
    this.kind = kind;
    this.lists = documentStyles(doc);
    this.style = style;
    this.isNew = isNew;
    this.preview = new PreviewTransaction(doc, label);
  }

  get attrs(): StyleAttrs {
    return this.style.attrs;
  }

  get inherited(): StyleAttrs {
    return inheritedAttrs(this.lists, this.kind, this.style);
  }

  change(patch: { [Key in keyof StyleAttrs]?: unknown }): void {
    const entries = Object.entries({ ...this.attrs, ...patch }).filter(([, value]) => value !== undefined);
    this.update({ attrs: Object.fromEntries(entries) });
  }

  /** Changes the name, the parent or all attributes. */
  update(patch: Partial<TextStyle>): void {
    this.style = { ...this.style, ...patch };
    this.onChange?.();
    this.showSoon();
  }

  setPreview(shown: boolean): void {
    this.shown = shown;
    if (shown) this.showSoon();
    else this.preview.clear();
  }

  /** Makes the style part of the document, as one undo step; `assign` may give it to text. Answers all styles. */
  keep(assign?: (style: TextStyle) => void): StyleLists {
    const others = this.lists[this.kind].filter(({ id }) => id !== this.style.id);
    this.style = { ...this.style, name: uniqueStyleName(others, this.style.name.trim()) };
    const lists = this.apply(assign);
    this.preview.commit();
    return lists;
  }

  /** Takes back what wasn't kept. */
  end(): void {
    this.preview.dispose();
  }

  private show(): void {
    if (this.shown && !this.preview.disposed) this.apply();
  }

  private apply(assign?: (style: TextStyle) => void): StyleLists {
    const { kind, lists, style, isNew } = this;
    const list = isNew
      ? [...lists[kind], style]
      : lists[kind].map(each => (each.id === style.id ? style : each));
    const now = { ...lists, [kind]: list };
    const { doc } = this.preview;
    this.preview.show(() => {
      storeStyles(doc, now);
      restyleDocument(doc, lists, now);
      assign?.(style);
    });
    return now;
  }
}
