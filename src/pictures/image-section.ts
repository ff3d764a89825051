import { selectedImages } from '../live/trace/trace-object';
import { tracePresetField } from '../live/trace/trace-preset-field';
import { savedTraceSettings, saveTraceSettings } from '../live/trace/trace-presets';
import { effectivePpi, embeddedPixelSize } from '../raster/effective-resolution';
import type { App } from '../shell/app/app';
import type { SectionContent } from '../shell/panels/properties-section';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { heldStatus } from './links/image-links';
import '../live/live-controls.css';

/** Creates the section of the Properties panel for selected images. */
export function imageSection(app: App): SectionContent {
  const info = buildElement('p.panel-note');
  // The task bar and the menu use the same trace settings.
  const preset = tracePresetField(app.prefs, 'Trace preset', settings =>
    saveTraceSettings(app.prefs, settings),
  );
  const traceLabel = buildElement('span');
  const button = (label: string, iconName: string, command: string) => ({
    command,
    el: buildElement(
      'button.btn',
      { type: 'button', onclick: () => app.commands.run(command) },
      icon(iconName, 16),
      label,
    ),
  });
  const buttons = [
    button('Crop Image', 'image-crop', 'object.cropImage'),
    button('Mosaic', 'image-mosaic', 'object.mosaic'),
    button('Embed', 'image-embed', 'image.embed'),
  ];

  const refresh = (): void => {
    const { editor, prefs } = app;
    const images = selectedImages(editor);
    if (!editor || !images.length) return;
    const { doc } = editor;
    const [image] = images;
    const size = embeddedPixelSize(doc, image.asset);
    const ppi = effectivePpi(image, size);
    const isLinked = doc.assets.get(image.asset)?.external;
    info.textContent = [
      size && `${size.width} × ${size.height} px`,
      ppi && `${Math.round(ppi)} ppi`,
      isLinked ? 'Linked' : heldStatus(image),
    ]
      .filter(Boolean)
      .join(' · ');
    preset.show(savedTraceSettings(prefs).preset);
    traceLabel.textContent = images.length > 1 ? 'Trace Images' : 'Trace Image';
    for (const { command, el } of buttons) el.disabled = !app.commands.isEnabled(command);
    buttons[2].el.hidden = !isLinked;
  };
  return {
    refresh,
    el: buildElement(
      'div.live-controls',
      info,
      preset.el,
      buildElement(
        'button.btn.primary',
        { type: 'button', onclick: () => app.commands.run('trace.make') },
        icon('trace-image', 16),
        traceLabel,
      ),
      buildElement(
        'div.section-buttons',
        buttons.map(({ el }) => el),
      ),
    ),
  };
}
