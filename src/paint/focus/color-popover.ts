import type { ChosenColor } from '../../engines/paint/chosen-color';
import { swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { followDocument } from '../../shell/panels/follow-document';
import { buildElement } from '../../shell/ui/build-element';
import { colorPickerField } from '../../shell/ui/color-picker-field';
import { openPopover, type PopoverAnchor } from '../../shell/ui/popover';
import { swatchGrid } from '../../shell/ui/swatch-grid';
import '../../shell/panels/paint-popover.css';

export interface ColorPopoverOptions {
  /** Returns the current color, or undefined if the edited part is gone. */
  color(): string | undefined;
  title?: string;
  /** Called with each chosen color. `swatchId` is the global swatch that it came from. */
  onInput(color: ChosenColor, info: { swatchId: string | null }): unknown;
}

/** Opens a popover that picks the color of one part of a paint, from the swatches or freely. */
export function paintPopover(
  app: App,
  anchor: PopoverAnchor,
  { color, title = 'Color', onInput }: ColorPopoverOptions,
): void {
  const picker = colorPickerField({
    value: color(),
    label: title,
    onInput: hex => onInput({ color: hex }, { swatchId: null }),
  });
  const swatches = (app.editor ? swatchesOf(app.editor.doc) : []).flatMap(({ id, name, paint, global }) => {
    if (paint?.type !== 'solid') return [];
    const choose = (): void => {
      picker.set(paint.color);
      onInput(paint, { swatchId: global ? id : null });
    };
    return { name, paint, choose };
  });
  const grid = swatchGrid(`${title} swatches`, swatches, () =>
    swatches.findIndex(({ paint }) => paint.color === color()),
  );
  const showColor = () => {
    picker.set(color() ?? picker.value());
    grid.refresh();
  };
  const stop = app.editor && followDocument(app.editor.doc, showColor);
  openPopover(anchor, buildElement('div.paint-popover', buildElement('h3', title), grid.el, picker.el), {
    label: title,
    onClose: () => stop?.(),
  });
}
