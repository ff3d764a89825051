import { clamp } from '../../base/numbers';
import type { TextNode } from '../../core/document/node';
import type { PathOptions } from '../../core/document/text-types';
import { layoutText } from '../../engines/type/layout/layout';
import { paragraphRanges, styleParaRange } from '../../engines/type/layout/paragraphs';
import type { App } from '../../shell/app/app';
import { getParaAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession, typeTargets } from '../../type/attributes/type-targets';
import { storyFrames, storyHead } from '../../type/stories/story-frames';
import { pathOptionsOf, pathTypeTargets } from './path-type';

/** Settings of whole text objects, which also apply if only a part of the text is edited. */

export function toggleOpticalMargin(app: App): void {
  const opticalMargin = getParaAttrs(app)?.opticalMargin !== true;
  const heads = new Set(typeTargets(app).map(node => storyHead(app.editor!.doc, node)));
  updateTexts(app, 'Optical Margin Alignment', heads, head =>
    styleParaRange(head, 0, paragraphRanges(head.text).length - 1, { opticalMargin }),
  );
}

/**
 * Changes the orientation of the targeted texts and of all frames in their threads. Vertical frames can only
 * be rectangles.
 */
export function setOrientation(app: App, vertical: boolean): void {
  const { doc } = app.editor!;
  const frames = new Set(typeTargets(app).flatMap(node => storyFrames(doc, node)));
  const turning = [...frames].filter(frame => !!frame.vertical !== vertical);
  if (!turning.length) return;
  updateTexts(app, vertical ? 'Vertical Type' : 'Horizontal Type', turning, () =>
    vertical ? { vertical, areaPath: undefined } : { vertical: undefined },
  );
}

export function setPathEffect(app: App, effect: PathOptions['effect'], label: string): void {
  updateTexts(app, label, pathTypeTargets(app), ({ pathOptions }) => ({
    pathOptions: { ...pathOptions, effect },
  }));
}

/** Stores all path options, with the start moved back onto the path if it was beyond its end. */
export function updatePathType(app: App): void {
  updateTexts(app, 'Update Type on a Path', pathTypeTargets(app), node => {
    const options = pathOptionsOf(node);
    const length = layoutText(node).path?.length ?? 0;
    return { pathOptions: { ...options, start: clamp(options.start, 0, Math.max(0, length - 1)) } };
  });
}

function updateTexts(
  app: App,
  label: string,
  texts: Iterable<TextNode>,
  patchOf: (node: TextNode) => Partial<TextNode>,
): void {
  const { doc } = app.editor!;
  doc.transact(label, () => {
    for (const node of texts) doc.update(node.id, patchOf(node));
  });
  activeTypeSession(app)?.changed();
}
