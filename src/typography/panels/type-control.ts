import type { MixedParaAttrs } from '../../engines/type/layout/paragraphs';
import type { MixedStyle } from '../../engines/type/layout/styled-ranges';

/** One or more controls of a type panel. */
export interface TypeControl<Attrs = MixedStyle> {
  el: HTMLElement;
  /** Shows the attributes of the targeted text. */
  refresh(attrs: Attrs): void;
}

export type ParagraphControl = TypeControl<MixedParaAttrs>;

/** The controls of a panel or of its short form in the Properties panel. */
export interface TypeControls {
  el: HTMLElement;
  refresh(): void;
}
