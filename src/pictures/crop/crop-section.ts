import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { optionElements, propertyRow, selectField } from '../../shell/ui/small-controls';
import { cropResolutionOptions } from './crop-image';
import { cropSides, unitLengths } from './crop-sides';
import type { CropImageTool } from './crop-tool';

const KEEP = [{ value: '', label: 'Keep' }];

/** Creates the panel section with the size and position of the crop box. */
export function croppingSection(app: App): SectionContent {
  const tool = () => app.getTool('crop-image') as CropImageTool;
  const side = (label: string, key: 'w' | 'h', axis: 'x' | 'y') =>
    numberField({
      label,
      min: 0.01,
      width: 84,
      onCommit(length) {
        const image = tool().image();
        if (image && app.cropSession)
          tool().setRect({ ...app.cropSession.rect, [key]: length / unitLengths(image)[axis] });
      },
    });
  const width = side('W', 'w', 'x');
  const height = side('H', 'h', 'y');
  const resolution = selectField('Resolution', KEEP, '', value => {
    if (app.cropSession) app.cropSession.ppi = Number(value) || null;
  });
  const button = (label: string, kind: string, onclick: () => void) =>
    buildElement(`button.btn${kind}`, { type: 'button', onclick }, label);
  let shown = '';

  const refresh = (): void => {
    const { cropSession } = app;
    const image = cropSession && tool().image();
    if (!cropSession || !image) return;
    const { doc, rect } = cropSession;
    const { w, h } = cropSides(image, rect);
    for (const [field, length] of [
      [width, w],
      [height, h],
    ] as const) {
      field.setUnit(doc.root.units);
      field.set(length);
    }
    if (shown === image.asset) return;
    shown = image.asset;
    resolution.el.replaceChildren(...optionElements(KEEP));
    void cropResolutionOptions(doc, image).then(options => {
      if (shown !== image.asset) return;
      resolution.el.replaceChildren(...optionElements(options));
      resolution.set(app.cropSession?.ppi);
    });
  };
  app.on('crop', () => {
    // The chosen resolution doesn't apply to the next image.
    if (!app.cropSession) shown = '';
    refresh();
  });
  return {
    refresh,
    el: buildElement(
      'div.live-controls',
      buildElement('div.field-pair', width.el, height.el),
      propertyRow('Resolution', resolution.el),
      buildElement(
        'div.section-buttons',
        button('Cancel', '', () => tool().cancelCrop()),
        button('Apply', '.primary', () => tool().applyCrop()),
      ),
    ),
  };
}
