import { clamp } from '../../base/numbers';
import { pointsBounds } from '../../core/bounds/rects';
import { formatLength } from '../../core/document/units';
import { applyMatrix } from '../../core/geometry/matrix';
import { embeddedPixelSize } from '../../raster/effective-resolution';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { cropSides } from './crop-sides';
import './crop-bar.css';

/** Distances in pixels from the bar to the crop box and to the edges of the canvas. */
const GAP = 16;
const EDGE = 8;

/**
 * Shows the size of the crop box below it, with buttons to apply or cancel. Returns an object that removes
 * the bar.
 */
export function cropBar(app: App, { cancel, apply }: { cancel(): void; apply(): void }): { remove(): void } {
  const size = buildElement('span');
  const applyButton = smallButton('Apply', apply);
  applyButton.classList.add('primary');
  const el = buildElement(
    'div.crop-bar',
    { role: 'toolbar', 'aria-label': 'Crop image' },
    size,
    smallButton('Cancel', cancel),
    applyButton,
  );
  app.taskbar.after(el);

  const refresh = (): void => {
    const { editor, cropSession } = app;
    const image = cropSession?.doc.get(cropSession.imageId);
    if (!editor || !cropSession || image?.type !== 'image') return;
    const { rect, doc } = cropSession;
    const { w, h } = cropSides(image, rect);
    const pixels = embeddedPixelSize(doc, image.asset);
    const lengths = [w, h].map(length => formatLength(length, doc.root.units));
    size.textContent = lengths.join(' × ');
    if (pixels) {
      const across = Math.round((rect.w * pixels.width) / image.width);
      const down = Math.round((rect.h * pixels.height) / image.height);
      size.textContent += ` (${across} × ${down} px)`;
    }
    const corners = [rect.x, rect.x + rect.w].flatMap(x =>
      [rect.y, rect.y + rect.h].map(y => {
        const at = applyMatrix(image.transform, x, y);
        return editor.view.toScreen(at.x, at.y);
      }),
    );
    const box = pointsBounds(corners);
    const { offsetWidth, offsetHeight, parentElement } = el;
    const { clientWidth, clientHeight } = parentElement!;
    // Rulers may lie between the canvas and the edges of the bar's parent.
    const room = parentElement!.getBoundingClientRect();
    const canvas = app.views.get(editor)?.host.getBoundingClientRect() ?? room;
    const top = box.y + canvas.top - room.top;
    const below = top + box.h + GAP;
    const y = below + offsetHeight > clientHeight - EDGE ? top - GAP - offsetHeight : below;
    const within = (at: number, own: number, room: number) =>
      `${Math.round(clamp(at, EDGE, Math.max(EDGE, room - own - EDGE)))}px`;
    el.style.left = within(
      box.x + canvas.left - room.left + (box.w - offsetWidth) / 2,
      offsetWidth,
      clientWidth,
    );
    el.style.top = within(y, offsetHeight, clientHeight);
  };
  const forget = [app.on('crop', refresh), app.on('view', refresh)];
  return {
    remove() {
      for (const each of forget) each();
      el.remove();
    },
  };
}
