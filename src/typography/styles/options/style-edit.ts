import { changedMembers } from '../../../base/changed-members';
import type { Document } from '../../../core/document/document';
import { PreviewTransaction } from '../../../core/document/preview-transaction';
import type { StyleAttrs, TextStyle } from '../../../core/document/text-types';
import { valuesEqual } from '../../../engines/type/layout/styled-ranges';
import { oncePerFrame } from '../../../shell/ui/once-per-frame';
import { restyleDocument } from '../style-targets';
import {
  documentStyles,
  findStyle,
  inheritedStyleAttrs,
  type StyleKind,
  type StyleLists,
  storeStyles,
  uniqueStyleName,
} from '../text-styles';
import type { StyleDraft } from './style-fields';

/** Edits a style and previews the changes in the document. */
export class StyleEdit implements StyleDraft {
  readonly kind: StyleKind;
  /** The styles at the time the dialog opened. */
  readonly lists: StyleLists;
  style: TextStyle;
  onChange: (() => void) | null = null;
  private shown = true;
  /** The style at the time the dialog opened. */
  private readonly draft: TextStyle;
  private readonly assign: ((style: TextStyle) => void) | undefined;
  /** Attributes that are now inherited because the new parent has the same values. */
  private alike: StyleAttrs = {};
  private readonly preview: PreviewTransaction;
  private readonly showSoon = oncePerFrame(() => this.show());

  /** `assign` applies a new style to the text that it was created from. */
  constructor(
    doc: Document,
    kind: StyleKind,
    style: TextStyle,
    label: string,
    assign?: (style: TextStyle) => void,
  ) {
    this.kind = kind;
    this.lists = documentStyles(doc);
    this.style = this.draft = style;
    this.assign = assign;
    this.preview = new PreviewTransaction(doc, label);
  }

  get doc(): Document {
    return this.preview.doc;
  }

  get attrs(): StyleAttrs {
    return this.style.attrs;
  }

  get inherited(): StyleAttrs {
    return inheritedStyleAttrs(this.lists, this.kind, this.style);
  }

  change(patch: { [Key in keyof StyleAttrs]?: unknown }): void {
    const entries = Object.entries({ ...this.attrs, ...patch }).filter(([, value]) => value !== undefined);
    this.alike = Object.fromEntries(Object.entries(this.alike).filter(([key]) => !(key in patch)));
    this.update({ attrs: Object.fromEntries(entries) });
  }

  /** Changes the parent. Attributes with the same value in the new parent become inherited. */
  baseOn(basedOn: string | null): void {
    const inherited = inheritedStyleAttrs(this.lists, this.kind, { ...this.style, basedOn });
    const said = Object.entries({ ...this.alike, ...this.attrs });
    const isAlike = ([key, value]: [string, unknown]) =>
      valuesEqual(value, inherited[key as keyof StyleAttrs]);
    this.alike = Object.fromEntries(said.filter(isAlike));
    this.update({ basedOn, attrs: Object.fromEntries(said.filter(entry => !isAlike(entry))) });
  }

  /** Removes all own attributes, so that everything is inherited. */
  reset(): void {
    this.alike = {};
    this.update({ attrs: {} });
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

  /** Writes the style to the document in one undo step and returns all styles. */
  keep(): StyleLists {
    const others = documentStyles(this.doc)[this.kind].filter(({ id }) => id !== this.style.id);
    this.style = { ...this.style, name: uniqueStyleName(others, this.style.name.trim()) };
    const lists = this.apply();
    this.preview.commit();
    return lists;
  }

  /** Reverts the preview if the changes weren't kept. */
  end(): void {
    this.preview.dispose();
  }

  private show(): void {
    if (this.shown && !this.preview.disposed) this.apply();
  }

  private apply(): StyleLists {
    const { doc, draft, assign } = this;
    const shown = this.preview.show(() => {
      // Collaborators may have changed or added styles since the dialog opened.
      const lists = documentStyles(doc);
      let before = lists;
      if (assign) {
        // Applies the unchanged draft first, so that the text then follows all edits.
        before = this.listsWith(lists, draft);
        storeStyles(doc, before);
        assign(draft);
      }
      const now = this.listsWith(lists, this.editOf(findStyle(lists[this.kind], draft.id)));
      storeStyles(doc, now);
      restyleDocument(doc, before, now);
      return now;
    });
    return shown ?? this.lists;
  }

  /** Applies the edits made in the dialog to the current style of the document. */
  private editOf(present: TextStyle | null): TextStyle {
    const { draft, style } = this;
    if (!present) return style;
    const attrs = Object.entries({ ...present.attrs, ...changedMembers(draft.attrs, style.attrs) });
    return {
      ...present,
      ...changedMembers(draft, style),
      attrs: Object.fromEntries(attrs.filter(([, value]) => value !== undefined)),
    };
  }

  private listsWith(lists: StyleLists, style: TextStyle): StyleLists {
    const { kind } = this;
    const list = findStyle(lists[kind], style.id)
      ? lists[kind].map(each => (each.id === style.id ? style : each))
      : [...lists[kind], style];
    return { ...lists, [kind]: list };
  }
}
