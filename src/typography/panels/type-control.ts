import type { MixedParaAttrs } from '../../engines/type/layout/paragraphs';
import type { MixedStyle } from '../../engines/type/layout/styled-ranges';

/** A group of controls in a type panel. */
export interface TypeControl<Attrs = MixedStyle> {
  el: HTMLElement;
  /** Updates the controls with the attributes of the targeted text. */
  refresh(attrs: Attrs): void;
}

export type ParagraphControl = TypeControl<MixedParaAttrs>;

/** The controls of a panel or of its section in the Properties panel. */
export interface TypeControls {
  el: HTMLElement;
  refresh(): void;
}
