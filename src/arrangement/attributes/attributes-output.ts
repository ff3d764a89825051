import { escapeMarkup } from '../../base/escape-markup';
import { geometricBounds } from '../../core/bounds/node-bounds';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import type { SvgPostProcessor } from '../../io/export-hooks';
import { attributeOf, topSelected } from './attributes';

/**
 * The allowed link targets: web, mail, and paths on the same page or server. Others, such as scripts, aren't
 * exported.
 */
const LINK = /^(?:https?:|mailto:|#|\/)/i;

/** Writes an object's attributes to its SVG element and wraps it in a link. */
export const attributesSvgWriter: SvgPostProcessor = (node, markup, { nl, minify }) => {
  const { notes, url } = node;
  const imageMap = attributeOf(node, 'imageMap');
  const values = Object.entries({
    'data-overprint-fill': node.overprintFill && 'true',
    'data-overprint-stroke': node.overprintStroke && 'true',
    'data-notes': !minify && notes && escapeMarkup(notes),
    'data-image-map': imageMap !== 'none' && url && imageMap,
  }).filter(([, value]) => value);
  const addValues = (_: string, tag: string, others: string) => {
    // The element of a brushed line also represents its artwork, which may have written the same attributes.
    const added = values.filter(([name]) => !others.includes(` ${name}=`));
    return tag + added.map(([name, value]) => ` ${name}="${value}"`).join('') + others;
  };
  const written = values.length ? markup.replace(/(<[a-z][\w:.-]*)([^>]*)/i, addValues) : markup;
  return url && LINK.test(url) ? `${nl}<a href="${escapeMarkup(url)}">${written}${nl}</a>` : written;
};

const COLOR = '#4f80ff';
const ARM = 4;

/** Marks the center of selected objects that have Show Center on. */
export const showCenterPainter: OverlayPainter = (context, editor) => {
  context.save();
  context.strokeStyle = COLOR;
  context.lineWidth = 1;
  context.beginPath();
  for (const node of topSelected(editor)) {
    const bounds = node.showCenter && geometricBounds(editor.doc, node);
    if (!bounds) continue;
    const { x, y } = editor.view.toScreen(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
    context.moveTo(x - ARM, y);
    context.lineTo(x + ARM, y);
    context.moveTo(x, y - ARM);
    context.lineTo(x, y + ARM);
  }
  context.stroke();
  context.restore();
};
